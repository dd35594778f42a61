// Where a stick of dynamite is stuck.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Quaternion.h"

#include <string>

struct DynamiteStick {
    bool stuck = false;
    uint32_t targetNetId = 0; // the object that it is stuck to; 0: the world
    int boneIndex = -1;       // of a player
    std::string followPath;   // from the object to the part that was hit
    Vector3 localPosition;    // the pose, relative to that part
    Quaternion localRotation;
    Vector3 localContact;

    RECORD(DynamiteStick);
};
