// One player's room in the quarters, with the point where the player appears.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/session/SpawnRoom.h"

class QuartersRoom : public Component, public SpawnRoom {
    COMPONENT(QuartersRoom, Component);

public:
    int index = 0; // of the player
    Ref<GameObject> spawnPoint;

    int PlayerIndex() const override { return index; }
    const Transform* SpawnPoint() const override;
};
