// For tests that aren't about doors.
#pragma once

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Collider.h"

// Removes everything closed on this peer, so that players can walk everywhere.
inline void TakeDoorsOut() {
    for (Collider* collider : GameObject::FindAll<Collider>())
        if (collider->gameObject.Layer() == Layers::Number("Doors")) collider->gameObject.SetActive(false);
}
