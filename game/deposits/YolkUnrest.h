// Signs of the creature in the yolk: on every peer, a shadow moves under its skin, and jerks now and then. Each strike
// that counts leaves a crack, and makes everything brighter and wilder.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class JiggleWobble;
class Light;
class YolkSpecimen;

class YolkUnrest : public Component {
    COMPONENT(YolkUnrest, Component);

public:
    void Crack(Vector3 point); // where it was struck
    void LeaveLight();         // it shines on what has come out, and fades

protected:
    void Awake() override;
    void Start() override;
    void Update() override;

private:
    // Set in the template. Pairs of values start at the first one, and reach the second before the last strike.
    Ref<GameObject> body, crack; // the crack is a template
    Ref<GameObject> shadow;      // it turns about the middle
    Ref<Light> light;
    float radius = 0.37f;
    Vector2 turnSpeed{25, 190};     // degrees per second
    Vector2 startInterval{4, 0.6f}; // seconds
    Vector2 startStrength{0.25f, 1.1f};
    float brightness = 7;

    Ref<YolkSpecimen> _yolk;
    Ref<JiggleWobble> _wobble;
    int _cracks = 0;
    float _untilStart = 1, _flare = 0, _turn = 0;
};
