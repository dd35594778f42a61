#include "game/player/PlayerKeys.h"

#include "engine/input/Input.h"
#include "engine/objects/Peer.h"
#include "game/player/Player.h"

namespace {
struct Held {
    unsigned keys = 0, cursor = 0; // one bit for each holder
};
PeerLocal<Held> s_held;

void Set(unsigned& holders, PlayerKeys::Holder holder, bool holds) {
    holders = holds ? holders | 1u << holder : holders & ~(1u << holder);
    PlayerKeys::Refresh();
}
}

void PlayerKeys::Hold(Holder holder, bool holds) { Set(s_held->keys, holder, holds); }
void PlayerKeys::HoldCursor(Holder holder, bool holds) { Set(s_held->cursor, holder, holds); }
bool PlayerKeys::OnlyHeldBy(Holder holder) { return (s_held->keys | s_held->cursor) == 1u << holder; }

void PlayerKeys::Refresh() {
    Player* player = Player::Local();
    auto* keys = player ? player->GameplayInput() : nullptr;
    bool isCursorFree = !keys || s_held->cursor;
    Input::Current().cursorLock = isCursorFree ? CursorLock::None : CursorLock::Locked;
    Input::Current().cursorVisible = isCursorFree;
    if (!keys) return;
    if (s_held->keys)
        keys->Disable();
    else
        keys->Enable();
}
