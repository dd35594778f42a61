// What a character's motor is told, and what it tells.
#pragma once

#include "engine/math/Quaternion.h"

enum class Stance : int32_t { Stand, Climb, Ladder, Ragdoll, Station, Crouch }; // nobody enters Climb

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
    Vector3 velocity;
    Vector3 acceleration; // that walking asked for
    bool jumped = false;
};
