#include "game/pickups/DrainSettings.h"

DESCRIBE_RECORD(DrainSettings, driveAccel, targetSpeed, accelJitter, yawJitter, rollTorque, stallBoost,
                stallLift, stallWander, wanderPeriod, stallRampTime, climbAccel, climbSpeed, giveUpAfter,
                directionRefresh, contactMemory)
