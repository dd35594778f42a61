// Makes a slider's handle larger while it is held.
#pragma once

#include "engine/objects/Tween.h"
#include "engine/ui/events/Handlers.h"

class Slider;

class SliderHandleScaler : public Component, public PointerDownHandler, public PointerUpHandler {
    COMPONENT(SliderHandleScaler, Component);

public:
    float grabbedScale = 1.25f, tweenDuration = 0.12f; // seconds

    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent&) override { Scale(1, tweenDuration); }

protected:
    void Awake() override;
    void OnDisable() override { Scale(1, 0); }

private:
    void Scale(float scale, float seconds);

    Ref<Slider> _slider;
    Tween _scaling;
};
