#include "game/player/body/CoatColors.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

static PeerLocal<Event<uint64_t>> s_anyChanged;
Event<uint64_t>& CoatColors::AnyChanged() { return *s_anyChanged; }

Color CoatColors::Of(uint64_t player) {
    const auto* keeper = player ? GameObject::Find<CoatColors>() : nullptr;
    return keeper ? keeper->GetEquippedColor(player) : Color(1, 1, 1);
}

void CoatColors::DressNewcomers() {
    if (auto* keeper = GameObject::Find<CoatColors>()) keeper->ServerDressNewcomers();
}
