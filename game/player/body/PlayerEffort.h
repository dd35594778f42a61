// Hard work takes the whole body: it leans back to lift a tool, and puts its back and knees into the blow. Only
// others see it, as the player's own view would sway too.
#pragma once

#include "engine/animation/Animator.h"

class PlayerEffort : public Component, public AnimationListener {
    COMPONENT(PlayerEffort, Component);

public:
    // How far a tool is lifted, and how far the blow has got, from 0 to 1. Applies to one frame.
    void Strike(float lift, float blow) { _lift = lift, _blow = blow; }

protected:
    void Awake() override;
    void OnAnimatorIK() override;

private:
    // Degrees forward and to the left; metres down and forward; degrees between the body and a free arm
    struct Posture {
        float lean = 0, twist = 0, knees = 0, ahead = 0, freeArm = 0;
    };
    Posture _lifted{-34, -36, 0.03f, -0.07f, 35}, _struck{30, 20, 0.12f, 0.13f, 30};
    float smoothing = 30; // 1/s

    Ref<Animator> _animator;
    float _lift = 0, _blow = 0;
    Posture _posture;
};
