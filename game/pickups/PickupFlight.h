// How a piece goes to whoever has claimed it: in an arc, and ever smaller.
#pragma once

#include "engine/objects/Object.h"

#include <functional>

class GameObject;
class ResourcePickup;

// It flies by itself, also when the target is gone meanwhile. `arrive` runs once, just before it vanishes.
void FlyPickup(ResourcePickup& pickup, GameObject* target, float seconds, float arcHeight,
               std::function<void()> arrive);
