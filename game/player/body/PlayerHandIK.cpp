#include "game/player/body/PlayerHandIK.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(PlayerHandIK) {
    FIELDS(blendInSpeed, blendOutSpeed);
    type.Requires<Animator>();
}

void PlayerHandIK::Awake() { _animator = gameObject.Get<Animator>(); }

void PlayerHandIK::SetLeftHand(Vector3 position, Quaternion rotation, float rotationScale) {
    _left.position = position;
    _left.rotation = rotation;
    _left.rotationScale = rotationScale;
    _left.active = true;
}

void PlayerHandIK::SetRightHand(Vector3 position, Quaternion rotation, float rotationScale) {
    _right.position = position;
    _right.rotation = rotation;
    _right.rotationScale = rotationScale;
    _right.active = true;
}

void PlayerHandIK::OnAnimatorIK() {
    Follow(_left, _animator->leftHand);
    Follow(_right, _animator->rightHand);
}

void PlayerHandIK::Follow(Hand& hand, LimbGoal& goal) const {
    float rate = hand.active ? blendInSpeed : blendOutSpeed;
    hand.weight = Lerp(hand.weight, hand.active ? 1 : 0, 1 - Exp(-rate * Time::Delta()));
    goal.positionWeight = Min(hand.weight, _maxWeight);
    goal.rotationWeight = goal.positionWeight * hand.rotationScale;
    if (goal.positionWeight > 0.01f) goal.position = hand.position, goal.rotation = hand.rotation;
}

void PlayerHandIK::CloseFingers(Hand& hand) const {
    hand.grip = Lerp(hand.grip, hand.wantedGrip, 1 - Exp(-blendInSpeed * Time::Delta()));
    Transform* bone = _animator->Bone(hand.chain[3]);
    if (Transform* fingers = bone ? bone->FindChild(hand.fingers) : nullptr)
        fingers->SetLocalRotation(Quaternion::Euler(100 * hand.grip, 0, 0));
}

void PlayerHandIK::OnAnimated() {
    CloseFingers(_left);
    CloseFingers(_right);
    if (const Transform* head = _animator->Bone(HumanBone::Head))
        _head = {head->Position(), head->Rotation()};
    Record(_left);
    Record(_right);
}

void PlayerHandIK::Record(Hand& hand) const {
    for (int i = 0; i < 4 && hand.active; ++i)
        if (const Transform* bone = _animator->Bone(hand.chain[i]))
            hand.arm[i] = {bone->Position(), bone->Rotation()};
}

void PlayerHandIK::Restore(const Hand& hand) const {
    for (int i = 0; i < 4; ++i)
        if (Transform* bone = _animator->Bone(hand.chain[i]))
            bone->SetPose(hand.arm[i].position, hand.arm[i].rotation);
}
