#include "engine/ui/controls/Scrollbar.h"

COMPONENT_CLASS(Scrollbar) {}

void Scrollbar::OnEnable() {
    Selectable::OnEnable();
    Show(_value, _size);
}

void Scrollbar::Show(float value, float size) {
    _value = Clamp01(value), _size = Clamp(size, 0.05f, 1.0f);
    float from = _value * (1 - _size);
    Span(handle.Get(), from, from + _size);
}

void Scrollbar::SetShare(float share) {
    if (share == _value) return;
    Show(share, _size);
    changed.Raise(_value);
}
