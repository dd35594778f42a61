// One player's room in the quarters, with the point where the player appears.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class QuartersRoom : public Component {
    COMPONENT(QuartersRoom, Component);

public:
    int index = 0; // of the player
    Ref<GameObject> spawnPoint;

    // None without a room of that index, or when the room has no such point.
    static const Transform* SpawnPoint(int index);
};
