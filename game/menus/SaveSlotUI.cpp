#include "game/menus/SaveSlotUI.h"

#include "engine/objects/GameObject.h"
#include "game/save/RunRecord.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(SaveSlotUI) {
    PRIVATE_FIELDS(emptyPanel, takenPanel, incompatibleLabel, unrankedLabel, finishedLabel, header, dayText,
                   balanceText, incompatibleColor);
    OPERATION(Play);
    OPERATION(Delete);
}

void SaveSlotUI::Bind(int index, bool taken, const std::optional<SlotSaveMeta>& meta, Choice onPlay,
                      Choice onDelete) {
    _index = index;
    _onPlay = std::move(onPlay), _onDelete = std::move(onDelete);
    _header->text = LocalizationManager::Get("Slot_Header", {index + 1});
    _emptyPanel->SetActive(!taken);
    _takenPanel->SetActive(taken);

    bool fits = !taken || SaveSlots::IsCompatible(meta);
    std::string whyUnranked;
    _incompatibleLabel->SetActive(!fits);
    _unrankedLabel->SetActive(taken && fits && !RunRecord::IsSlotRanked(index, whyUnranked));
    _finishedLabel->SetActive(taken && fits && RunRecord::IsSlotFinished(index));
    _header->SetTint(fits ? Color() : _incompatibleColor);
    if (!taken) return;
    _dayText->text = meta ? LocalizationManager::Get("Slot_Day", {meta->day})
                          : LocalizationManager::Get("Slot_DayUnknown");
    _balanceText->text = meta ? Money::Rounded(meta->balanceCents) : "—";
}

std::string SaveSlotUI::Contents() const {
    return LocalizationManager::Get("Format_List", {*_dayText->text, *_balanceText->text});
}
