#include "game/facility/DeviceStandIn.h"

#include "engine/objects/GameObject.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"

#include <algorithm>

COMPONENT_CLASS(DeviceStandIn) { FIELDS(devices, tip); }

Interactable& DeviceStandIn::Meant() const {
    Vector3 here = Player::Local() ? Player::Local()->WorldPosition() : transform.Position();
    return **std::ranges::min_element(devices, {}, [&](const Ref<Interactable>& device) {
        return Distance(device->transform.Position(), here);
    });
}

void DeviceStandIn::Interact(PlayerItemHolder& holder) {
    Interactable& device = Meant();
    device.Interact(holder);
    holder.Reach(device);
}
