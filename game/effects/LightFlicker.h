// Makes a light burn unsteadily.
#pragma once

#include "engine/objects/Component.h"

class Light;

class LightFlicker : public Component {
    COMPONENT(LightFlicker, Component);

public:
    float amount = 0.3f; // how deep it dims; 0: not at all
    float speed = 9;
    float sharpness = 0.4f; // how much of it comes in short dips

    float Factor() const { return _factor; } // of the light's own intensity

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override { Apply(1); }

private:
    void Apply(float factor);

    Ref<Light> _light;
    float _baseIntensity = 0, _seed = 0;
    float _factor = 1;
};
