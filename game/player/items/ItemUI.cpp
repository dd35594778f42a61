#include "game/player/items/ItemUI.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/notices/HudPromptRow.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(ItemUI) {
    FIELDS(canvasGroup, fadeDuration, nameText, attributeContent, promptContent, textRowPrefab,
           meterRowPrefab, promptRowPrefab);
}

void ItemUI::LateUpdate() {
    const Player* player = Player::Local();
    const PlayerItemHolder* holder = player && player->IsInputReady() ? player->GetItemHolder() : nullptr;
    HeldItem* item = holder ? holder->CurrentItem() : nullptr;
    ApplyVisibility(item);
    if (!item) return;
    _shown = item;
    if (nameText) nameText->text = item->GetDisplayName();
    _attributes.clear();
    item->GetItemAttributes(_attributes);
    if (attributeContent)
        _rows.Show(_attributes, *attributeContent, {textRowPrefab.Get(), meterRowPrefab.Get(), nullptr});
    ShowPrompts(*item);
}

void ItemUI::ShowPrompts(const HeldItem& item) {
    _prompts.clear();
    item.GetActionPrompts(_prompts);
    HudPromptRow::ShowAll(_promptRows, _prompts, promptRowPrefab.Get(), promptContent.Get());
}

void ItemUI::ApplyVisibility(bool visible) {
    if (!canvasGroup || _visible == visible) return;
    bool isAtOnce = !_visible || (!visible && !_shown); // a broken tool has nothing more to show
    _visible = visible;
    canvasGroup->interactable = canvasGroup->blocksRaycasts = visible;
    _fade.Cancel();
    if (isAtOnce)
        canvasGroup->alpha = visible;
    else
        _fade = StartTween(gameObject, canvasGroup->alpha, float(visible), fadeDuration,
                           [this](float alpha) { canvasGroup->alpha = alpha; }, {.ease = Ease::OutQuad});
}
