// Shows which part of something long is visible, and scrolls it.
#pragma once

#include "engine/ui/controls/Sliding.h"

class Scrollbar : public Sliding {
    COMPONENT(Scrollbar, Sliding);

public:
    Event<float> changed; // by the player

    float Value() const { return _value; } // 0..1
    float Size() const { return _size; }   // the visible part, 0..1
    void Show(float value, float size);

protected:
    void OnEnable() override;
    float Share() const override { return _value; }
    void SetShare(float share) override;
    float Step() const override { return Max(_size, 0.1f) / 2; }
    float HandleSize() const override { return _size; }

private:
    float _value = 0, _size = 1;
};
