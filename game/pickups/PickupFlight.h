// How a piece flies to whoever has claimed it: in an arc, and shrinking.
#pragma once

#include "engine/objects/Object.h"

#include <functional>

class GameObject;
class ResourcePickup;

// It flies by itself, even if the target disappears on the way. `arrive` runs once, just before the piece vanishes.
void FlyPickup(ResourcePickup& pickup, GameObject* target, float seconds, float arcHeight,
               std::function<void()> arrive);
