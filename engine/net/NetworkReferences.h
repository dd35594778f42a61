// How references to networked objects travel: the object's net id, 0 for none, and for a component its number
// on the object. An id that is not spawned here reads as none.
#pragma once

#include "engine/data/Wire.h"

#include <functional>

class NetworkIdentity;

ReferenceCodec& NetworkReferences();

// Gives the objects that are named in what is written meanwhile and that are not spawned yet. They travel as
// none, and nothing is logged.
std::vector<NetworkIdentity*> FindUnspawned(WireWriter& writer, const std::function<void()>& write);
