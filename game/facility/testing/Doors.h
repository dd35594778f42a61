// For tests that are about other things than doors.
#pragma once

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Collider.h"

// Takes away all that is closed on this peer, so that players can walk everywhere.
inline void TakeDoorsOut() {
    for (Collider* collider : GameObject::FindAll<Collider>())
        if (collider->gameObject.Layer() == Layers::Number("Doors")) collider->gameObject.SetActive(false);
}
