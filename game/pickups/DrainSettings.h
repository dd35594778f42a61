// How loose pieces are driven out of the holes they were dug from. Speeds are in metres a second.
#pragma once

#include "engine/objects/References.h"

struct DrainSettings {
    float driveAccel = 14; // along the way out; 0 switches all of this off
    float targetSpeed = 3.5f;
    float accelJitter = 0.3f; // pieces differ by up to this share,
    float yawJitter = 20;     // and in direction by up to this many degrees
    float rollTorque = 12;

    // A piece that gets no nearer to the exit is pushed harder, upward, and from side to side.
    float stallBoost = 2.5f;
    float stallLift = 0.35f; // share of the turn toward the contact's normal
    float stallWander = 45;  // degrees
    float wanderPeriod = 1.2f;
    float stallRampTime = 0.4f;

    float climbAccel = 16, climbSpeed = 2.5f;
    float giveUpAfter = 2.5f; // seconds without progress until it can settle
    float directionRefresh = 0.25f;
    float contactMemory = 0.25f; // for how many seconds a contact counts
    RECORD(DrainSettings);
};
