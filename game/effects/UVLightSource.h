// A spot light that brings out writing in ultraviolet ink: materials with the shader "UVInk". Up to four can shine at
// once.
#pragma once

#include "engine/objects/Component.h"

class Light;
class LightFlicker;

class UVLightSource : public Component {
    COMPONENT(UVLightSource, Component);

public:
    static constexpr size_t MaxLights = 4;

    float strength = 1, rangeScale = 1;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    static void Push();
    friend struct UVLights;

    Ref<Light> _light;
    Ref<LightFlicker> _flicker;
};
