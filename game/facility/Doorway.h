// Keeps doors from closing on players, and pushes things on the threshold aside.
#pragma once

#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

class Collider;

// On the server: whether a player is inside the collider's bounding box. False without a collider.
bool AnyPlayerInDoorway(const Collider* doorway);

// Called on each peer when a door starts closing. Things that this peer moves slide out on the side where most of
// them is.
Routine ClearThreshold(Ref<Collider> doorway);
