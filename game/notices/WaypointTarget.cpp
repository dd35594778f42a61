#include "game/notices/WaypointTarget.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

COMPONENT_CLASS(WaypointTarget) {
    FIELDS(id, labelKey, arriveRadius, tint, stickyUntilDone, clearAfterSeconds);
}

static PeerLocal<OrderedMap<std::string, Ref<WaypointTarget>>> s_byId;

const std::string& WaypointTarget::Key() {
    if (!id.empty()) return id;
    if (_instanceKey.empty()) _instanceKey = fmt::format("wp:{}", InstanceId());
    return _instanceKey;
}

WaypointTarget* WaypointTarget::Find(std::string_view id) {
    const Ref<WaypointTarget>* target = s_byId->Find(std::string(id));
    return target ? target->Get() : nullptr;
}

void WaypointTarget::OnEnable() {
    if (id.empty()) return;
    if (const WaypointTarget* other = Find(id))
        return LogError("[WaypointTarget] duplicate id '{}' on '{}', already registered by '{}'", id,
                        gameObject.name, other->gameObject.name);
    (*s_byId)[id] = this;
}

void WaypointTarget::OnDisable() {
    if (Find(id) == this) s_byId->Erase(id);
}
