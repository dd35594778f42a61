// Puts the hands where they are needed: on an item's grips, rungs, or a station's desk. The resulting arm pose is
// kept, so that the ragdoll can hold it.
//
// Whatever is held or touched determines how the hand lies: z along the fingers, y out of the back of the hand. A
// handle runs along the hand's x.
#pragma once

#include "engine/animation/Animator.h"
#include "game/player/items/HoldHand.h"

class PlayerHandIK : public Component, public AnimationListener {
    COMPONENT(PlayerHandIK, Component);

public:
    float blendInSpeed = 12, blendOutSpeed = 8; // 1/s

    static constexpr float HandleRadius = 0.019f; // most handles

    // A rotation scale of 0 keeps the animation's rotation.
    void Hold(HoldHand hand, Vector3 handle, Quaternion rotation, float radius = HandleRadius,
              float rotationScale = 1);
    void Touch(HoldHand hand, Vector3 place, Quaternion rotation, float rotationScale = 1); // by fingertips
    // The same from any position: the fingers point halfway between along the arm and straight at the place.
    void Press(HoldHand hand, Vector3 place, Quaternion rotation, float rotationScale = 1);
    // From the wrist to the middle of what the fingers close around.
    static Vector3 ToHandle(float radius) { return {0, -0.015f - radius, Max(0.076f - radius, 0.045f)}; }

    // The wrist itself
    void SetLeftHand(Vector3 position, Quaternion rotation, float rotationScale = 1) {
        SetHand(_left, position, rotation, rotationScale);
    }
    void SetRightHand(Vector3 position, Quaternion rotation, float rotationScale = 1) {
        SetHand(_right, position, rotation, rotationScale);
    }
    void ReleaseLeftHand() { _left.active = false; }
    void ReleaseRightHand() { _right.active = false; }
    bool LeftHandActive() const { return _left.active; }
    bool RightHandActive() const { return _right.active; }
    // How far the fingers close: 0 is open, 1 is closed around a rung.
    void SetLeftGrip(float closed) { _left.wantedGrip = closed; }
    void SetRightGrip(float closed) { _right.wantedGrip = closed; }
    void SetMaxWeight(float weight) { _maxWeight = Clamp01(weight); }

    // As of the last frame's animation.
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
        const char *const fingers, *const fingertips, *const thumb;
        const float thumbSide; // along the hand's x
        float wantedGrip = 0, grip = 0;
        bool active = false;
        float weight = 0, rotationScale = 1;
        Vector3 position;
        Quaternion rotation;
        BonePose arm[4];
    };
    Hand& Get(HoldHand hand) { return hand == HoldHand::Left ? _left : _right; }
    static void SetHand(Hand& hand, Vector3 position, Quaternion rotation, float rotationScale);
    void Follow(Hand& hand, LimbGoal& goal) const;
    void StretchShoulder(const Hand& hand) const;
    void CloseFingers(Hand& hand) const;
    void Record(Hand& hand) const;
    void Restore(const Hand& hand) const;

    Ref<Animator> _animator;
    Hand _left{
        {HumanBone::LeftShoulder, HumanBone::LeftUpperArm, HumanBone::LeftLowerArm, HumanBone::LeftHand},
        "LeftFingers",
        "LeftFingers/LeftFingertips",
        "LeftThumb",
        1};
    Hand _right{
        {HumanBone::RightShoulder, HumanBone::RightUpperArm, HumanBone::RightLowerArm, HumanBone::RightHand},
        "RightFingers",
        "RightFingers/RightFingertips",
        "RightThumb",
        -1};
    float _maxWeight = 1;
    BonePose _head;
};
