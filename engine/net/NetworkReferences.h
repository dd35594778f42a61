// How references to networked objects travel: the object's net id, 0 for none, and for a component its number
// on the object. An id that is not spawned here reads as none.
#pragma once

#include "engine/data/Wire.h"

class NetworkIdentity;
class Type;

ReferenceCodec& NetworkReferences();

// Writes a value, and gives the objects that it names and that are not spawned yet. They travel as none, and
// nothing is logged.
std::vector<NetworkIdentity*> WriteAndFindUnspawned(WireWriter& writer, const Type& type, const void* value);
