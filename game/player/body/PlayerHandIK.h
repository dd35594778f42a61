// Puts the hands where something wants them: an item's grips, rungs, the desk of a station. What the arms
// came to is kept, so that the limp-or-powered body can hold them so.
#pragma once

#include "engine/animation/Animator.h"

class PlayerHandIK : public Component, public AnimationListener {
    COMPONENT(PlayerHandIK, Component);

public:
    float blendInSpeed = 12, blendOutSpeed = 8; // 1/s

    // A rotation scale of 0 leaves the animation's rotation.
    void SetLeftHand(Vector3 position, Quaternion rotation, float rotationScale = 1);
    void SetRightHand(Vector3 position, Quaternion rotation, float rotationScale = 1);
    void ReleaseLeftHand() { _left.active = false; }
    void ReleaseRightHand() { _right.active = false; }
    bool LeftHandActive() const { return _left.active; }
    bool RightHandActive() const { return _right.active; }
    // How far the fingers close: 0 open, 1 as around a rung.
    void SetLeftGrip(float closed) { _left.wantedGrip = closed; }
    void SetRightGrip(float closed) { _right.wantedGrip = closed; }
    void SetMaxWeight(float weight) { _maxWeight = Clamp01(weight); }

    // As the last frame's animation left them.
    Vector3 LeftResolvedPosition() const { return _left.arm[3].position; }
    Quaternion LeftResolvedRotation() const { return _left.arm[3].rotation; }
    Vector3 RightResolvedPosition() const { return _right.arm[3].position; }
    Quaternion RightResolvedRotation() const { return _right.arm[3].rotation; }
    Vector3 HeadResolvedPosition() const { return _head.position; }
    Quaternion HeadResolvedRotation() const { return _head.rotation; }
    void RestoreLeftArmChain() const { Restore(_left); }
    void RestoreRightArmChain() const { Restore(_right); }

protected:
    void Awake() override;
    void OnAnimatorIK() override;
    void OnAnimated() override;

private:
    struct BonePose {
        Vector3 position;
        Quaternion rotation;
    };
    struct Hand {
        const HumanBone chain[4]; // from the shoulder to the hand
        const char* const fingers;
        float wantedGrip = 0, grip = 0;
        bool active = false;
        float weight = 0, rotationScale = 1;
        Vector3 position;
        Quaternion rotation;
        BonePose arm[4];
    };
    void Follow(Hand& hand, LimbGoal& goal) const;
    void CloseFingers(Hand& hand) const;
    void Record(Hand& hand) const;
    void Restore(const Hand& hand) const;

    Ref<Animator> _animator;
    Hand _left{
        {HumanBone::LeftShoulder, HumanBone::LeftUpperArm, HumanBone::LeftLowerArm, HumanBone::LeftHand},
        "LeftFingers"};
    Hand _right{
        {HumanBone::RightShoulder, HumanBone::RightUpperArm, HumanBone::RightLowerArm, HumanBone::RightHand},
        "RightFingers"};
    float _maxWeight = 1;
    BonePose _head;
};
