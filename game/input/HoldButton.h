// A button on the screen that acts for as long as it is held.
#pragma once

#include "engine/ui/events/Handlers.h"

class HoldButton : public Component,
                   public PointerDownHandler,
                   public PointerUpHandler,
                   public PointerExitHandler {
    COMPONENT(HoldButton, Component);

public:
    bool Held = false;

protected:
    void OnPointerDown(PointerEvent&) override { Held = true; }
    void OnPointerUp(PointerEvent&) override { Held = false; }
    void OnPointerExit(PointerEvent&) override { Held = false; }
    void OnDisable() override { Held = false; }
};
