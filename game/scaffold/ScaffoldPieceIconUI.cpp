/*
 * Looks up, once per frame, the icon of the piece chosen in the local player's toolbox, and fades
 * the canvas group in or out with it. LateUpdate passes the result of SelectedIcon to SetVisible,
 * which does something only when the wanted state changes.
 */
#include "game/scaffold/ScaffoldPieceIconUI.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/scaffold/ScaffoldPieceDefinition.h"
#include "game/scaffold/Toolbox.h"

#include <algorithm>

COMPONENT_CLASS(ScaffoldPieceIconUI) { PRIVATE_FIELDS(group, image, fadeDuration); }

void ScaffoldPieceIconUI::Awake() {
    if (!_group) LogError("[ScaffoldPieceIconUI] '{}' has no Canvas Group assigned", gameObject.name);
    if (!_image) LogError("[ScaffoldPieceIconUI] '{}' has no Image assigned", gameObject.name);
}

void ScaffoldPieceIconUI::LateUpdate() {
    std::shared_ptr<Sprite> icon = SelectedIcon();
    // Without an icon the old sprite stays, so that it can still be seen while it fades out.
    if (icon && _image && _image->sprite != icon) _image->sprite = icon;
    SetVisible(bool(icon));
}

std::shared_ptr<Sprite> ScaffoldPieceIconUI::SelectedIcon() {
    const Player* player = Player::Local();
    const PlayerItemHolder* hands = player ? player->GetItemHolder() : nullptr;
    // The cast gives null for an item that isn't a toolbox, which hides the icon.
    const auto* box = hands ? dynamic_cast<const Toolbox*>(hands->CurrentItem()) : nullptr;
    const ScaffoldPieceDefinition* piece = box ? box->CurrentDefinition() : nullptr;
    if (!piece) return nullptr;
    // This runs each frame, so a missing icon is logged once per piece type.
    if (!piece->icon && std::ranges::find(_missingLogged, piece->type) == _missingLogged.end()) {
        _missingLogged.push_back(piece->type);
        LogError("[ScaffoldPieceIconUI] scaffold piece '{}' ({}) has no icon", piece->name,
                 TypeOf<PieceType>().Names()[size_t(piece->type)]);
    }
    return piece->icon;
}

void ScaffoldPieceIconUI::SetVisible(bool visible) {
    if (_visible == visible || !_group) return;
    // Tests whether a state was ever set, not which one: the first call sets the alpha at once.
    bool jumps = !_visible || _fadeDuration <= 0;
    _visible = visible;
    _group->interactable = _group->blocksRaycasts = false;
    // Two running fades would both write the alpha. The new one starts from the current value, so
    // turning round at 0.4 goes on from 0.4.
    _fade.Cancel();
    float alpha = visible ? 1 : 0;
    if (jumps)
        _group->alpha = alpha;
    else
        _fade = StartTween(gameObject, _group->alpha, alpha, _fadeDuration,
                           [this](float now) { _group->alpha = now; }, {.ease = Ease::OutQuad});
}
