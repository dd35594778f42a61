// Triggers when the pointer that pressed it is released over it, or when it is submitted.
#pragma once

#include "engine/objects/SceneEvent.h"
#include "engine/ui/controls/Selectable.h"

class Button : public Selectable, public PointerClickHandler, public SubmitHandler {
    COMPONENT(Button, Selectable);

public:
    SceneEvent onClick; // what content binds to it
    Event<> clicked;
    Event<> refused; // clicked while it can't be used

    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit(SubmitEvent& event) override;

private:
    void Click();
};
