// Shows what else only code would set off, again and again, so that a scene can have it looked at. Acts on what
// stands on its own object.
#pragma once

#include "engine/objects/Component.h"

class EffectsShow : public Component {
    COMPONENT(EffectsShow, Component);

public:
    float every = 2;           // seconds
    Ref<GameObject> effect;    // a template that plays here
    Color outline{0, 0, 0, 0}; // round its renderer; transparent: none
    float shake = 0;           // the magnitude, for a CameraShaker

    // Its light flickers and turns, its PostVolume comes and goes after the first 4 seconds.

protected:
    void Start() override;
    void Update() override;

private:
    float _intensity = 0, _next = 0;
};
