// A flat ring from which treats fall.
#pragma once

#include "engine/objects/Component.h"

class CandySpawnRing : public Component {
    COMPONENT(CandySpawnRing, Component);

public:
    float innerRadius = 4, outerRadius = 7;

    Vector3 SamplePoint() const; // anywhere on it, evenly distributed
};
