#include "game/items/ItemUI.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/hud/HudPromptRow.h"
#include "game/items/HeldItem.h"
#include "game/items/ItemAttributeRows.h"
#include "game/items/PlayerItemHolder.h"
#include "game/player/Player.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(ItemUI) {
    FIELDS(canvasGroup, fadeDuration, nameText, attributeContent, promptContent, textRowPrefab,
           meterRowPrefab, promptRowPrefab);
}

void ItemUI::LateUpdate() {
    const Player* player = Player::Local();
    const PlayerItemHolder* holder = player && player->IsInputReady() ? player->GetItemHolder() : nullptr;
    const HeldItem* item = holder ? holder->CurrentItem() : nullptr;
    ApplyVisibility(item);
    if (!item) return;
    if (nameText) nameText->text = item->GetDisplayName();
    ShowAttributes(*item);
    ShowPrompts(*item);
}

template <class Row>
Row* ItemUI::NextRow(std::vector<Ref<Row>>& rows, size_t& used, const Ref<GameObject>& original) {
    if (used == rows.size()) {
        if (!original || !attributeContent) return nullptr;
        rows.emplace_back(Instantiate(*original, &attributeContent->transform).template Get<Row>());
    }
    Row* row = rows[used++].Get();
    if (row && !row->gameObject.IsActiveSelf()) row->gameObject.SetActive(true);
    return row;
}

template <class Row>
static void HideFrom(std::vector<Ref<Row>>& rows, size_t first) {
    for (size_t i = first; i < rows.size(); ++i)
        if (rows[i] && rows[i]->gameObject.IsActiveSelf()) rows[i]->gameObject.SetActive(false);
}

void ItemUI::ShowAttributes(const HeldItem& item) {
    _attributes.clear();
    item.GetItemAttributes(_attributes);
    size_t texts = 0, meters = 0, placed = 0;
    auto place = [&](Component* row) {
        size_t index = placed++;
        if (row && row->transform.SiblingIndex() != index) row->transform.SetSiblingIndex(index);
    };
    for (const ItemAttribute& attribute : _attributes) {
        std::string label = LocalizationManager::Get(attribute.labelKey);
        if (attribute.kind == ItemAttributeKind::Meter) {
            auto* row = NextRow(_meterRows, meters, meterRowPrefab);
            place(row);
            if (row) row->Set(label, attribute.fill, attribute.valueText);
        } else if (attribute.kind == ItemAttributeKind::Text) {
            auto* row = NextRow(_textRows, texts, textRowPrefab);
            place(row);
            if (row) row->Set(label, attribute.valueText);
        }
    }
    HideFrom(_textRows, texts);
    HideFrom(_meterRows, meters);
}

void ItemUI::ShowPrompts(const HeldItem& item) {
    _prompts.clear();
    item.GetActionPrompts(_prompts);
    HudPromptRow::ShowAll(_promptRows, _prompts, promptRowPrefab.Get(), promptContent.Get());
}

void ItemUI::ApplyVisibility(bool visible) {
    if (!canvasGroup || _visible == visible) return;
    bool isFirst = !_visible;
    _visible = visible;
    canvasGroup->interactable = canvasGroup->blocksRaycasts = visible;
    _fade.Cancel();
    if (isFirst)
        canvasGroup->alpha = visible;
    else
        _fade = StartTween(gameObject, canvasGroup->alpha, float(visible), fadeDuration,
                           [this](float alpha) { canvasGroup->alpha = alpha; }, {.ease = Ease::OutQuad});
}
