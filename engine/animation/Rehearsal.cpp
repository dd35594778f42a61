/*
 * Plays a body's part without a player: parameters are set once at the start, then every frame
 * moves the body on and, if asked, lets its ragdoll fall and rise again. Aiming is separate, in
 * OnAnimatorIK, which hands the targets' places to the animator.
 */
#include "engine/animation/Rehearsal.h"

#include "engine/animation/ragdoll/RagdollAnimator.h"
#include "engine/animation/ragdoll/RagdollSettings.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

DESCRIBE_RECORD(RehearsedParameter, name, value)

COMPONENT_CLASS(Rehearsal) {
    FIELDS(parameters, velocity, distance, looksAt, leftHand, rightHand, leftFoot, rightFoot, ragdoll, limp,
           awake, limpAt, upAt);
    type.Requires<Animator>();
}

void Rehearsal::Start() {
    _start = transform.Position();
    for (const RehearsedParameter& parameter : parameters)
        gameObject.Get<Animator>()->SetFloat(parameter.name, parameter.value);
}

void Rehearsal::Update() {
    Vector3 next = transform.Position() + transform.Rotation() * velocity * Time::Delta();
    // The distance is measured in a straight line from the start, and the body jumps back there in
    // one frame.
    transform.SetPosition(Distance(next, _start) > distance ? _start : next);

    double time = Time::SinceScene();
    if (!ragdoll || limpAt == upAt || time < double(limpAt)) return;
    bool isLimp = time < double(upAt);
    // True only in the first limp frame, because the blend set at the end of this method then
    // drops to 0. The snap comes before the velocities, since it clears them. A bone 1.5 m up gets
    // 1.5 m/s forward and one on the ground none, so the body topples over its feet.
    if (isLimp && ragdoll->masterBlend == 1) { // collapse with the weight a little forward
        ragdoll->SnapToTargetPose();
        for (const RagdollBone& bone : ragdoll->Bones())
            bone.body->SetVelocity(transform.Rotation() * Vector3(0.3f, 0, bone.body->Position().y));
    }
    RagdollSettings& muscles = *ragdoll->gameObject.Get<RagdollSettings>();
    muscles.powerProfile = isLimp ? limp : awake;
    muscles.Apply();
    // Negative while limp, which gives 0. At 0.4 seconds after upAt the blend is half, at 0.8 it
    // is 1.
    ragdoll->masterBlend = SmoothStep(0, 1, float(time - double(upAt)) / 0.8f);
}

void Rehearsal::OnAnimatorIK() {
    Animator& animator = *gameObject.Get<Animator>();
    if (looksAt) animator.look = {looksAt->transform.Position(), 1, 0.3f, 0.7f, 0.3f, 0.5f};
    auto reach = [](const Ref<GameObject>& target, LimbGoal& goal) {
        if (target) goal = {target->transform.Position(), target->transform.Rotation(), 1, 1};
    };
    reach(leftHand, animator.leftHand), reach(rightHand, animator.rightHand);
    reach(leftFoot, animator.leftFoot), reach(rightFoot, animator.rightFoot);
}
