#include "game/facility/DeviceStandIn.h"

#include "engine/objects/GameObject.h"
#include "game/player/Player.h"

#include <algorithm>

COMPONENT_CLASS(DeviceStandIn) { FIELDS(devices, howItOpens); }

Interactable& DeviceStandIn::Meant() const {
    Vector3 here = Player::Local() ? Player::Local()->WorldPosition() : transform.Position();
    return **std::ranges::min_element(devices, {}, [&](const Ref<Interactable>& device) {
        return Distance(device->transform.Position(), here);
    });
}
