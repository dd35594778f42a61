// The input and output of a character's motor.
#pragma once

#include "engine/math/Quaternion.h"

enum class Stance : int32_t { Stand, Climb, Ladder, Ragdoll, Station, Crouch }; // Climb is unused

struct CharacterInput {
    Quaternion rotation; // the camera's
    Vector3 cameraPosition;
    Vector2 move;      // to the right and forward
    bool jump = false; // pressed in this frame
    bool jumpSustain = false;
    bool sprint = false, crouch = false;
    bool leftHandUse = false, rightHandUse = false;
};

// At the end of a physics step.
struct CharacterState {
    bool grounded = false;
    Stance stance = Stance::Stand;
    Vector3 velocity, ownVelocity; // with and without that of what carries it
    Vector3 acceleration;          // requested by walking
    bool jumped = false;
};
