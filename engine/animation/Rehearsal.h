// Makes a body act out what a scene describes, so that its motion can be looked at. Sets parameters, walks,
// and gives eyes, hands and feet something to aim for.
#pragma once

#include "engine/animation/Animator.h"

struct RehearsedParameter {
    std::string name;
    float value = 0;
    RECORD(RehearsedParameter);
};

class RagdollAnimator;
struct PowerProfile;

class Rehearsal : public Component, public AnimationListener {
    COMPONENT(Rehearsal, Component);

public:
    std::vector<RehearsedParameter> parameters;
    Vector3 velocity;    // along the body's axes
    float distance = 20; // after which it starts over
    Ref<GameObject> looksAt, leftHand, rightHand, leftFoot, rightFoot;
    Ref<RagdollAnimator> ragdoll;
    std::shared_ptr<PowerProfile> limp, awake;
    float limpAt = 0, upAt = 0; // seconds from the start; if equal, it never goes limp

protected:
    void Start() override;
    void Update() override;
    void OnAnimatorIK() override;

private:
    Vector3 _start;
};
