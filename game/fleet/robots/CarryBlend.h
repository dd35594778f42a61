// Eases an item that a robot has taken to the point where the robot carries it, and holds it there.
#pragma once

#include "engine/math/Quaternion.h"

class Transform;

class CarryBlend {
public:
    void Begin(const Transform& thing, float seconds);
    void Hold(Transform& thing, const Transform& point); // in each frame

private:
    Vector3 _fromPosition;
    Quaternion _fromRotation;
    float _seconds = 0, _share = 1;
};
