// How references to networked objects are sent: as the object's net id, 0 for null, and for a component also
// its number on the object. An id that isn't spawned here reads as null.
#pragma once

#include "engine/data/Wire.h"

#include <functional>

class NetworkIdentity;

ReferenceCodec& NetworkReferences();

// Returns the objects that `write` refers to and that aren't spawned yet. They are sent as null, and nothing
// is logged.
std::vector<NetworkIdentity*> FindUnspawned(WireWriter& writer, const std::function<void()>& write);
