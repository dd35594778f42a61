// Doors don't close on players, and push what lies on their threshold aside.
#pragma once

#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

class Collider;

// On the server: whether a player stands in the box round that collider. Never without one.
bool AnyPlayerInDoorway(const Collider* doorway);

// For each peer, when a door begins to shut. What this peer moves slides out, to the side where most of it lies.
Routine ClearThreshold(Ref<Collider> doorway);
