// Bends an arm or a leg so that its end reaches its goal.
#pragma once

#include "engine/math/Quaternion.h"

// Rotations in world space, applied after each bone's own rotation.
struct LimbBend {
    Quaternion upper, lower;
};

// From the hip or shoulder at `root` through the knee or elbow at `joint` to the `end`. `hinge` is the world
// axis around which the lower bone turns when the limb bends. It remains the joint's axis, so that nothing
// twists. The limb points at a goal out of reach.
LimbBend BendLimb(Vector3 root, Vector3 joint, Vector3 end, Vector3 hinge, Vector3 goal);
