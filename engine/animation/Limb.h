// Bends an arm or a leg so that its end gets where it should be.
#pragma once

#include "engine/math/Quaternion.h"

// Turns in the world, put before the rotation that each bone has.
struct LimbBend {
    Quaternion upper, lower;
};

// From the hip or shoulder at `root` over the knee or elbow at `joint` to the `end`. `hinge` is the axis in
// the world around which the lower bone turns when the limb bends. It stays the joint's axis, so that nothing
// twists. A goal out of reach is pointed at.
LimbBend BendLimb(Vector3 root, Vector3 joint, Vector3 end, Vector3 hinge, Vector3 goal);
