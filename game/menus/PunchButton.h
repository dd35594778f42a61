// A control that gives way for a moment when it is pressed.
#pragma once

#include "engine/objects/Tween.h"
#include "engine/ui/events/Handlers.h"

class PunchButton : public Component, public PointerDownHandler {
    COMPONENT(PunchButton, Component);

public:
    float punchScale = 0.2f, duration = 0.3f; // seconds

    void OnPointerDown(PointerEvent& event) override;

protected:
    void OnDisable() override;

private:
    Tween _punch;
};
