// Dust or mist in all of a scene's air: far things fade into it, and lamps glow in it. Only the first one in
// the scenes counts. Quality::Settings decide how finely it is drawn.
#pragma once

#include "engine/objects/Component.h"

class SceneFog : public Component {
    COMPONENT(SceneFog, Component);

public:
    float density = 0.02f;   // the share of light lost per metre
    float unevenness = 0.5f; // 0..1: how much thinner it is in some places than in others
    float patchSize = 6;     // metres
    float distance = 60;     // it gets no thicker beyond that
    Color color;             // of the light that it scatters

    static const SceneFog* Current(); // can be null

protected:
    void OnEnable() override;
    void OnDisable() override;
};
