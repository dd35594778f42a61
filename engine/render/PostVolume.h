// Changes how a camera's light turns into a picture: for moods, gas and pills. All active ones are combined,
// each with its weight.
#pragma once

#include "engine/objects/Component.h"

class PostVolume : public Component {
    COMPONENT(PostVolume, Component);

public:
    float weight = 1; // 0 changes nothing

    float exposure = 0; // each step of 1 doubles the light
    float hue = 0;      // degrees by which colours are rotated
    float saturation = 1, contrast = 1;
    Color tint;         // the picture is multiplied by it
    float vignette = 0; // how dark its corners are
    float haze = 0;     // how much it swims in its own glow, 0..1

protected:
    void OnEnable() override;
    void OnDisable() override;
};

// All of them combined, in the form the renderer uses.
struct PictureLook {
    float light = 1;
    Vector4 red{1, 0, 0, 0}, green{0, 1, 0, 0}, blue{0, 0, 1, 0}; // how much each takes of the three colours
    float contrast = 1, vignette = 0, haze = 0;

    static PictureLook Current();
};
