// Chooses a number between two.
#pragma once

#include "engine/ui/controls/Sliding.h"

class Slider : public Sliding {
    COMPONENT(Slider, Sliding);

public:
    Ref<RectTransform> fill; // from the track's beginning to the handle
    Event<float> changed;
    Event<> released; // the pointer let go of it

    float Value() const { return _value; }
    void SetValue(float value);
    void SetValueSilently(float value);                             // tells nobody
    void SetRange(float min, float max, bool wholeNumbers = false); // tells when the value changes with it

    void OnPointerUp(PointerEvent& event) override;

protected:
    void OnEnable() override;
    float Share() const override;
    void SetShare(float share) override { SetValue(_min + (_max - _min) * share); }
    float Step() const override;

private:
    float Fit(float value) const;

    float _value = 0, _min = 0, _max = 1;
    bool _wholeNumbers = false;
};
