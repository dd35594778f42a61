// Moves an idle arm's target over a dome around the arm, so that the arm sways and searches
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"

class TentacleTargetWander : public Component {
    COMPONENT(TentacleTargetWander, Component);

public:
    void MultiplyRadius(float factor) { radius *= factor; }
    void AimCone(Vector3 worldAxis); // the dome's middle

protected:
    void Start() override;
    void Update() override;

private:
    // Set by the template
    Ref<GameObject> center; // if null, this object's initial place
    float radius = 5;
    Vector3 coneAxis{0, 1, 0};
    float coneAngle = 110;                            // degrees from the axis
    float speed = 0.6f;                               // radians a second
    float motionVariation = 1, speedVariation = 0.2f; // from target to target

    Vector3 _firstPlace;
    float _turned = 0, _speedFactor = 1;
    float _paceSeed = 3.3f, _tiltSeed = 0.7f;
};
