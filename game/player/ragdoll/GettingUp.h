// Leads a body from its visible pose to its animation, such as from the floor onto its feet.
#pragma once

#include "engine/animation/Animator.h"

class GettingUp : public Component, public AnimationListener {
    COMPONENT(GettingUp, Component);

public:
    void Begin(float seconds);
    void Stop() { _time = _seconds; }
    bool IsUnderWay() const { return _time < _seconds; }

protected:
    void Awake() override;
    void OnAnimated() override;

private:
    Ref<Animator> _animator;
    float _seconds = 0, _time = 0;
    Vector3 _hipsPosition; // in world space
    Quaternion _hipsRotation;
    Quaternion _turns[size_t(HumanBone::Count)]; // of the other bones, relative to their parents
};
