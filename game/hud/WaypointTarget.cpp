#include "game/hud/WaypointTarget.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(WaypointTarget) { FIELDS(id, arriveRadius, tint, stickyUntilDone, clearAfterSeconds); }

WaypointTarget* WaypointTarget::Find(std::string_view id) {
    for (WaypointTarget* target : GameObject::FindAll<WaypointTarget>())
        if (target->id == id) return target;
    return nullptr;
}
