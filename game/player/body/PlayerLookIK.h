// Turns body, head and eyes towards what the player is looking at.
#pragma once

#include "engine/animation/Animator.h"

class PlayerLookIK : public Component, public AnimationListener {
    COMPONENT(PlayerLookIK, Component);

public:
    struct Weights {
        float body = 0.3f, head = 0.6f, eyes = 0.2f, clamp = 0.5f;
        RECORD(Weights);
    };
    float ikSmoothing = 5; // 1/s

    void SetWeights(const Weights& weights) { _targetWeights = weights; }
    void SetLookTarget(Vector3 position, float weight) { _lookTarget = position, _targetWeight = weight; }
    void SetLookDirection(Vector3 direction, float weight);
    void ClearLookTarget() { _targetWeight = 0; }

protected:
    void Awake() override;
    void OnAnimatorIK() override;

private:
    Ref<Animator> _animator;
    Vector3 _lookTarget;
    float _weight = 0, _targetWeight = 0;
    Weights _weights, _targetWeights;
};
