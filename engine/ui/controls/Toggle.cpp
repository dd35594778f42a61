#include "engine/ui/controls/Toggle.h"

COMPONENT_CLASS(Toggle) {
    FIELDS(mark);
    PRIVATE_FIELDS(isOn);
}

void Toggle::OnEnable() {
    Selectable::OnEnable();
    SetOnSilently(_isOn);
}

void Toggle::SetOnSilently(bool on) {
    _isOn = on;
    if (mark) mark->SetActive(on);
}

void Toggle::SetOn(bool on) {
    if (on == _isOn) return;
    SetOnSilently(on);
    changed.Raise(on);
}

void Toggle::OnPointerClick(PointerEvent& event) {
    if (event.button == PointerButton::Left && IsUsable()) SetOn(!_isOn);
}

void Toggle::OnSubmit(SubmitEvent&) {
    if (IsUsable()) SetOn(!_isOn);
}
