// What surrounds the egg's flesh and encloses it, except for its holes: the shell
#pragma once

#include "engine/math/Vector.h"

#include <vector>

class EggCover {
public:
    virtual ~EggCover() = default;
    virtual std::vector<Vector3> HoleDirections() const = 0; // each to a small piece of a hole
    virtual int OpeningsVersion() const = 0;                 // counts changes to the holes
};
