// A cord between two points that bends around what is in its way.
#pragma once

#include "engine/objects/Component.h"

class TetherRope : public Component {
    COMPONENT(TetherRope, Component);

public:
    int WrapCount() const;         // how many bends
    Vector3 GetSwingPivot() const; // the last bend; without one, the start
    float GetRopeLength() const;
};
