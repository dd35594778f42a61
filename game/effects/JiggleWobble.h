// Squashes and stretches an object for a moment after a blow.
#pragma once

#include "engine/objects/Component.h"
#include "game/effects/Spring.h"

class JiggleWobble : public Component {
    COMPONENT(JiggleWobble, Component);

public:
    Ref<GameObject> target; // whose scale wobbles; null: its own object's
    float stiffness = 260, damping = 7;
    float impactAmount = 0.3f;
    float maxDeform = 0.6f; // the largest change of an axis, as a share of it

    void Impulse(Vector3 worldDirection, float strength);
    Transform& Target() const;

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    Vector3 _restScale;
    Spring _x, _y, _z;
};
