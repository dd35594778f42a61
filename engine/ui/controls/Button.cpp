#include "engine/ui/controls/Button.h"

COMPONENT_CLASS(Button) { FIELDS(onClick); }

void Button::OnPointerClick(PointerEvent& event) {
    if (event.button != PointerButton::Left) return;
    IsUsable() ? Click() : refused.Raise();
}

void Button::OnSubmit(SubmitEvent&) {
    if (!IsUsable()) return;
    ShowPress();
    Click();
}

void Button::Click() {
    if (!IsUsable()) return;
    onClick.Raise();
    clicked.Raise();
}
