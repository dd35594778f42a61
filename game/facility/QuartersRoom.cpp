#include "game/facility/QuartersRoom.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(QuartersRoom) { FIELDS(index, spawnPoint); }

const Transform* QuartersRoom::SpawnPoint(int index) {
    for (QuartersRoom* room : GameObject::FindAll<QuartersRoom>())
        if (room->index == index && room->spawnPoint) return &room->spawnPoint->transform;
    return nullptr;
}
