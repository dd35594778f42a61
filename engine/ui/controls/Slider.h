// For choosing a number from a range.
#pragma once

#include "engine/ui/controls/Sliding.h"

class Slider : public Sliding {
    COMPONENT(Slider, Sliding);

public:
    Ref<RectTransform> fill; // from the start of the track to the handle
    Event<float> changed;
    Event<> released; // the pointer has let go of it

    float Value() const { return _value; }
    void SetValue(float value);
    void SetValueSilently(float value);                             // raises no event
    void SetRange(float min, float max, bool wholeNumbers = false); // raises it if the value changes too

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
