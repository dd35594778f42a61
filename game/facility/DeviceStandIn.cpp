#include "game/facility/DeviceStandIn.h"

#include "engine/objects/GameObject.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/IdBadge.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"

#include <algorithm>

COMPONENT_CLASS(DeviceStandIn) { FIELDS(devices, tip); }

// Doors have one on each side, and players mean the one on their own. Of two side by side, they mean the one that they
// aim at, or else the one that has their badge.
Interactable& DeviceStandIn::Meant() const {
    const Player* player = Player::Local();
    if (!player) return *devices.front();
    PlayerItemHolder& hands = *player->GetItemHolder();
    const bool isBetween = Dot(devices.front()->transform.Forward(), devices.back()->transform.Forward()) < 0;
    Vector3 place = isBetween ? player->WorldPosition() : hands.Aim().LookedAt();
    Interactable& nearest = **std::ranges::min_element(devices, {}, [&](const Ref<Interactable>& device) {
        return Distance(device->transform.Position(), place);
    });
    if (isBetween || nearest.CanInteract(hands)) return nearest;
    const IdBadge* badge = IdBadge::Of(hands);
    const BadgeReader* reader = badge ? badge->CurrentReader() : nullptr;
    for (const Ref<Interactable>& device : devices)
        if (reader && &device->gameObject == &reader->gameObject) return *device;
    return nearest;
}

void DeviceStandIn::Interact(PlayerItemHolder& holder) {
    Interactable& device = Meant();
    device.Interact(holder);
    holder.Reach(device);
}
