#include "game/player/items/HotbarSlotUI.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/input/ActiveInput.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/ItemIcons.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(HotbarSlotUI) { PRIVATE_FIELDS(slot, group, image, selected, key, fadeDuration); }

void HotbarSlotUI::Awake() {
    if (!_group) LogError("[HotbarSlotUI] '{}' has no Canvas Group assigned", gameObject.name);
    if (!_image) LogError("[HotbarSlotUI] '{}' has no Image assigned", gameObject.name);
    ActiveInput::Changed().Add(this, [this] { RefreshKey(); });
}

void HotbarSlotUI::RefreshKey() {
    if (_key) _key->text = ControlGlyphs::Substitute(fmt::format("{{key:Slot{}}}", _slot + 1), true);
}

void HotbarSlotUI::LateUpdate() {
    const Player* player = Player::Local();
    const PlayerItemHolder* holder = player ? player->GetItemHolder() : nullptr;
    const HeldItem* item = holder ? holder->SlotItem(_slot) : nullptr;
    bool returnsHere = holder && !item && holder->SelectedSlot() == _slot; // after sitting
    if (returnsHere) item = holder->SlotItem(PlayerItemHolder::StationSlot);
    std::shared_ptr<Sprite> icon = SlotIcon(item);
    if (icon && _image) _image->sprite = icon;
    SetVisible(icon != nullptr);
    bool isChosen = holder && holder->HighlightedSlot() == _slot;
    if (_selected && _selected->IsActiveSelf() != isChosen) _selected->SetActive(isChosen);
}

std::shared_ptr<Sprite> HotbarSlotUI::SlotIcon(const HeldItem* item) {
    std::shared_ptr<Sprite> icon = ItemIcons::For(item);
    if (!item || icon) return icon;
    const std::string& kind = item->itemNameKey.empty() ? item->gameObject.name : item->itemNameKey;
    if (_missingLogged.insert(kind).second)
        LogWarning("[HotbarSlotUI] '{}' ({}) has no icon", item->gameObject.name, item->itemNameKey);
    return nullptr;
}

void HotbarSlotUI::SetVisible(bool visible) {
    if (!_group || _visible == visible) return;
    bool fades = _visible && _fadeDuration > 0;
    _visible = visible;
    _group->interactable = _group->blocksRaycasts = false;
    _fade.Cancel();
    if (!fades)
        _group->alpha = visible;
    else
        _fade = StartTween(gameObject, _group->alpha, float(visible), _fadeDuration,
                           [this](float alpha) { _group->alpha = alpha; }, {.ease = Ease::OutQuad});
}
