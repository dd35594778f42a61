// What lies round the egg's flesh and shuts it in, but for its holes: the shell.
#pragma once

#include "engine/math/Vector.h"

#include <vector>

class EggCover {
public:
    virtual ~EggCover() = default;
    virtual std::vector<Vector3> HoleDirections() const = 0; // each of a small piece of them
    virtual int OpeningsVersion() const = 0;                 // counts changes of these
};
