// Changes what a camera's light becomes as a picture: for moods, gas and pills. All active ones count together,
// each by its weight.
#pragma once

#include "engine/objects/Component.h"

class PostVolume : public Component {
    COMPONENT(PostVolume, Component);

public:
    float weight = 1; // 0 changes nothing

    float exposure = 0; // each 1 doubles the light
    float hue = 0;      // degrees by which colours turn
    float saturation = 1, contrast = 1;
    Color tint;         // by which the picture is multiplied
    float vignette = 0; // how dark its corners are
    float haze = 0;     // how much it swims in its own glow, 0..1

protected:
    void OnEnable() override;
    void OnDisable() override;
};

// All of them together, as the renderer uses it.
struct PictureLook {
    float light = 1;
    Vector4 red{1, 0, 0, 0}, green{0, 1, 0, 0}, blue{0, 0, 1, 0}; // how much each takes of the three colours
    float contrast = 1, vignette = 0, haze = 0;

    static PictureLook Current();
};
