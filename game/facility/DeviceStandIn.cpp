#include "game/facility/DeviceStandIn.h"

#include "engine/objects/GameObject.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/IdBadge.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"

#include <algorithm>

COMPONENT_CLASS(DeviceStandIn) { FIELDS(devices, tip); }

// Doors have one on each side, and players mean the one on their own. Of two side by side, they mean the one that has
// their badge, or else the one that they aim at.
Interactable& DeviceStandIn::Meant() const {
    const Player* player = Player::Local();
    if (!player) return *devices.front();
    const PlayerItemHolder& hands = *player->GetItemHolder();
    const bool isBetween = Dot(devices.front()->transform.Forward(), devices.back()->transform.Forward()) < 0;
    const Vector3 place = isBetween ? player->WorldPosition() : hands.Aim().LookedAt();
    const IdBadge* badge = IdBadge::Of(hands);
    const BadgeReader* reader = badge && !isBetween ? badge->CurrentReader() : nullptr;
    return **std::ranges::min_element(devices, {}, [&](const Ref<Interactable>& device) {
        // An empty reader would take the badge again, though nobody aims at it.
        const bool hasTheirBadge = reader && reader->HasBadge() && &reader->gameObject == &device->gameObject;
        return hasTheirBadge ? 0 : Distance(device->transform.Position(), place);
    });
}

void DeviceStandIn::Interact(PlayerItemHolder& holder) {
    Interactable& device = Meant();
    device.Interact(holder);
    holder.Reach(device);
}
