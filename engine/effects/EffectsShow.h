// Triggers effects that otherwise only code would, again and again, so that they can be looked at in a scene.
// Acts on the components of its own object.
#pragma once

#include "engine/objects/Component.h"

class EffectsShow : public Component {
    COMPONENT(EffectsShow, Component);

public:
    float every = 2;           // seconds
    Ref<GameObject> effect;    // a template to play here
    Color outline{0, 0, 0, 0}; // round its renderer; none if transparent
    float shake = 0;           // the magnitude, for a CameraShaker

    // Its light flickers and turns, and its PostVolume comes and goes after the first 4 seconds.

protected:
    void Start() override;
    void Update() override;

private:
    float _intensity = 0, _next = 0;
};
