#include "game/facility/QuartersRoom.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(QuartersRoom) { FIELDS(index, spawnPoint); }

const Transform* QuartersRoom::SpawnPoint() const { return spawnPoint ? &spawnPoint->transform : nullptr; }
