// How loose pieces are driven out of the holes that they were dug from. Speeds are metres a second.
#pragma once

#include "engine/objects/References.h"

struct DrainSettings {
    float driveAccel = 14; // along the way out; 0 switches it all off
    float targetSpeed = 3.5f;
    float accelJitter = 0.3f; // pieces differ by up to this share,
    float yawJitter = 20;     // and in direction by so many degrees
    float rollTorque = 12;

    // A piece that gets no nearer to the exit is pushed harder, upward, and from side to side.
    float stallBoost = 2.5f;
    float stallLift = 0.35f; // share of the turn toward the contact's normal
    float stallWander = 45;  // degrees
    float wanderPeriod = 1.2f;
    float stallRampTime = 0.4f;

    float climbAccel = 16, climbSpeed = 2.5f;
    float giveUpAfter = 2.5f; // seconds without progress: then it may settle
    float directionRefresh = 0.25f;
    float contactMemory = 0.25f; // seconds that a contact counts
    RECORD(DrainSettings);
};
