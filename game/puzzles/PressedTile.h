// Reports when the pointer presses its object, without waiting for the release as a button does.
#pragma once

#include "engine/objects/Event.h"
#include "engine/ui/events/Handlers.h"

class PressedTile : public Component, public PointerDownHandler {
    COMPONENT(PressedTile, Component);

public:
    Event<> pressed;

    void OnPointerDown(PointerEvent&) override { pressed.Raise(); }
};
