// Where a pickup lies on a tower on wheels, seen from the tower.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Quaternion.h"

struct CarriedPickup {
    uint32_t scaffoldNetId = 0;
    Vector3 localPosition;
    Quaternion localRotation;
    RECORD(CarriedPickup);
};
