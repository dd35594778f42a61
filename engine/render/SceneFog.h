// Dust or mist in all the air of a scene: far things fade into it, and lamps glow in it. The first one in the
// scenes counts. How finely it is drawn is up to Quality::Settings.
#pragma once

#include "engine/objects/Component.h"

class SceneFog : public Component {
    COMPONENT(SceneFog, Component);

public:
    float density = 0.02f;   // the share of light that is lost on a metre
    float unevenness = 0.5f; // 0..1: how much thinner it is in some places than in others
    float patchSize = 6;     // metres
    float distance = 60;     // it grows no thicker beyond
    Color color;             // of what it throws back

    static const SceneFog* Current(); // may be none

protected:
    void OnEnable() override;
    void OnDisable() override;
};
