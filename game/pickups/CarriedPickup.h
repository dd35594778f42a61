// A pickup's place on a wheeled tower, in the tower's space.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Quaternion.h"

struct CarriedPickup {
    uint32_t scaffoldNetId = 0;
    Vector3 localPosition;
    Quaternion localRotation;
    RECORD(CarriedPickup);
};
