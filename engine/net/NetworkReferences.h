// How references to networked objects travel: the object's net id, 0 for none, and for a component its number
// on the object. An id that is not spawned here reads as none.
#pragma once

#include "engine/data/Wire.h"

ReferenceCodec& NetworkReferences();
