#pragma once

#include "engine/math/Quaternion.h"

// Decides where a Mover goes. It is asked once per physics step.
class MoverController {
public:
    virtual ~MoverController() = default;
    virtual void UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float deltaTime) = 0;
};
