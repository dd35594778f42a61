// Makes a physical skeleton follow an animated one, and shows the result: a body that gives way when it is
// pushed, goes limp and gets up again.
//
// Before each physics step, every bone's body is pulled to its last animated pose, as hard as its profile
// says, and its joint to the animated angle, with the power from RagdollSettings. After each frame's
// animation, the animator's bones are turned as the bodies are.
#pragma once

#include "engine/animation/Animator.h"
#include "engine/animation/ragdoll/RagdollBindings.h"
#include "engine/animation/ragdoll/RagdollProfiles.h"

struct RagdollBone {
    HumanBone bone;
    Ref<GameObject> animated; // the visible bone
    Ref<Rigidbody> body;
    Ref<ConfigurableJoint> joint;
    int parent = -1; // the bone that its joint is attached to

    struct Pose {
        Vector3 position;
        Quaternion rotation;
    };
    Pose animatedPose;    // relative to the animator's object
    Pose target;          // the same in the world, in the last physics step
    Pose before, now;     // of the body around that step, relative to the animator's object
    Pose left;            // where the body then was in the world
    BoneProfile from, to; // of the previous profile and the current one
};

// For components on the ragdoll's object that change how a bone follows, in each physics step.
class BoneProfileModifier {
public:
    virtual ~BoneProfileModifier() = default;
    virtual void Initialize(std::span<const RagdollBone> /*bones*/) {}
    virtual void Modify(BoneProfile& profile, const RagdollBone& bone, float deltaTime) = 0;
};

class RagdollAnimator : public Component {
    COMPONENT(RagdollAnimator, Component);

public:
    Ref<Animator> animator;
    float masterBlend = 1;        // 0: limp; 1: fully driven
    float transitionTime = 0.25f; // seconds from one profile to the next
    bool forceTargetPose = false; // bodies are forced into their animated poses, whatever pushes them

    const std::shared_ptr<AnimationProfile>& Profile() const { return _profile; }
    void SetProfile(std::shared_ptr<AnimationProfile> profile);

    // Puts all bodies where the animation has them now, at rest.
    void SnapToTargetPose();

    // Where the animation has a bone, before physics. False for bones without a body.
    bool AnimatedPose(HumanBone bone, Vector3& position, Quaternion& rotation);

    const std::vector<RagdollBone>& Bones();

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    friend struct Ragdolls;

    RagdollBone::Pose InWorld(const RagdollBone::Pose& pose) const;
    RagdollBone::Pose FromBody(Vector3 position, Quaternion rotation) const;

    void BeforeStep();
    void AfterStep();
    void TakeAnimation();
    void ShowBodies();

    std::shared_ptr<AnimationProfile> _profile;
    float _transition = 1; // progress towards the current profile, 0..1
    std::vector<RagdollBone> _bones;
};
