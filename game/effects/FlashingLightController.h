// A machine's running lights: a material with the shader "FlashingLights", whose pace and pattern change with what the
// machine is doing.
#pragma once

#include "engine/objects/Component.h"

#include <string>
#include <vector>

class Renderer;

class FlashingLightController : public Component {
    COMPONENT(FlashingLightController, Component);

public:
    struct Preset {
        std::string name;
        float cycleSpeed = 1; // rounds a second
        float step = 0.5f;    // how far apart neighbours are, as a share of a round
        float duration = 0;   // seconds until it idles again; 0: until another preset plays
        RECORD(Preset);
    };

    std::vector<Ref<Renderer>> renderers; // empty: all on the object and its children
    std::string cycleSpeedProperty = "_CycleSpeed", stepProperty = "_Step";
    Preset idle{.name = "Idle"};

    void Play(const Preset& preset);
    void PlayIdle();

protected:
    void Awake() override;
    void Update() override;

private:
    void Apply(const Preset& preset);

    float _untilIdle = 0; // counts down while it is above 0
};
