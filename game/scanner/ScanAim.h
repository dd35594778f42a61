// A place on the egg as the scanner knows it: degrees round the egg's axis, and a height from 0 at the lower pole to 1
// at the upper one.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Vector.h"

struct ScanAim {
    float azimuth = 0, latitude = 0.2f;

    Vector3 Direction() const;            // from the egg's middle, in its own space
    Vector2 WayTo(ScanAim other) const;   // in degrees, the shorter way round
    ScanAim Moved(Vector2 degrees) const; // can be beyond a pole
    ScanAim Towards(ScanAim other, float share) const { return Moved(WayTo(other) * share); }

    RECORD(ScanAim);
};
