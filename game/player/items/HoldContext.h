// What an item needs to know about its holder in each frame, and where it then wants to be.
#pragma once

#include "engine/math/Quaternion.h"

struct HoldContext {
    Vector3 anchorPosition; // in front of the body, where things are held
    Vector3 motorPosition;  // between the feet
    Quaternion aimRotation, bodyRotation;
    Vector3 aimDirection, aimOrigin;
    bool useHeld = false, secondaryUseHeld = false;
    float scroll = 0;
};

struct ItemPose {
    Vector3 position;
    Quaternion rotation;
};
