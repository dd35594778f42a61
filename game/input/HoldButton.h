// A button on the screen that acts for as long as it is held.
#pragma once

#include "engine/ui/events/Handlers.h"

#include <utility>

class HoldButton : public Component,
                   public PointerDownHandler,
                   public PointerUpHandler,
                   public PointerExitHandler {
    COMPONENT(HoldButton, Component);

public:
    bool Held = false;
    // Call once a frame. Even true if it was pressed and released since the last call.
    bool TakeHeld() { return std::exchange(_wasPressed, false) || Held; }

protected:
    void OnPointerDown(PointerEvent&) override { Held = _wasPressed = true; }
    void OnPointerUp(PointerEvent&) override { Held = false; }
    void OnPointerExit(PointerEvent&) override { Held = false; }
    void OnDisable() override { Held = _wasPressed = false; }

private:
    bool _wasPressed = false;
};
