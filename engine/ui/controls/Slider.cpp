#include "engine/ui/controls/Slider.h"

COMPONENT_CLASS(Slider) {
    FIELDS(fill);
    PRIVATE_FIELDS(value, min, max, wholeNumbers);
}

void Slider::OnEnable() {
    Selectable::OnEnable();
    SetValueSilently(_value);
}

float Slider::Fit(float value) const {
    if (!IsFinite(value)) value = _min;
    return Clamp(_wholeNumbers ? Round(value) : value, _min, _max);
}

float Slider::Share() const { return _max > _min ? (_value - _min) / (_max - _min) : 0; }

float Slider::Step() const { return _wholeNumbers && _max > _min ? 1 / (_max - _min) : 0.1f; }

void Slider::SetValueSilently(float value) {
    _value = Fit(value);
    Span(handle.Get(), Share(), Share());
    Span(fill.Get(), 0, Share());
}

void Slider::SetValue(float value) {
    float last = _value;
    SetValueSilently(value);
    if (_value != last) changed.Raise(_value);
}

void Slider::SetRange(float min, float max, bool wholeNumbers) {
    _min = min, _max = max, _wholeNumbers = wholeNumbers;
    SetValue(_value);
}

void Slider::OnPointerUp(PointerEvent& event) {
    Selectable::OnPointerUp(event);
    if (event.button == PointerButton::Left) released.Raise();
}
