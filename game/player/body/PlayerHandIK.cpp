/*
 * Blends the arms towards wrist poses that callers set, and bends the fingers. Hold, Touch and
 * Press turn a handle or a fingertip's place into a wrist pose, which stays active until the hand
 * is released. OnAnimatorIK eases the weights and passes the poses to the animator's goals;
 * OnAnimated then sets the fingers and records the resulting arms. These calls and the grip
 * setters write the same wanted grip, so the last one before OnAnimated wins.
 */
#include "game/player/body/PlayerHandIK.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(PlayerHandIK) {
    FIELDS(blendInSpeed, blendOutSpeed);
    type.Requires<Animator>();
}

void PlayerHandIK::Awake() { _animator = gameObject.Get<Animator>(); }

void PlayerHandIK::Hold(HoldHand hand, Vector3 handle, Quaternion rotation, float radius,
                        float rotationScale) {
    SetHand(Get(hand), handle - rotation * ToHandle(radius), rotation, rotationScale);
    // The default radius of 0.019 gives 1.003, cut to a full grip of 1; a radius of 0.05 gives
    // 0.6.
    Get(hand).wantedGrip = Clamp(1.25f - 13 * radius, 0.1f, 1.0f); // hands stay flat on thick handles
}

void PlayerHandIK::Touch(HoldHand hand, Vector3 place, Quaternion rotation, float rotationScale) {
    constexpr Vector3 toFingertips{0, -0.04f, 0.165f};
    SetHand(Get(hand), place - rotation * toFingertips, rotation, rotationScale);
    Get(hand).wantedGrip = 0.15f;
}

void PlayerHandIK::Press(HoldHand hand, Vector3 place, Quaternion rotation, float rotationScale) {
    if (const Transform* arm = _animator->Bone(Get(hand).chain[1])) {
        // The sum of two unit vectors points halfway between them. Without an arm bone, the
        // rotation is used as given.
        Vector3 fingers = rotation.Forward() + (place - arm->Position()).Normalized();
        rotation = Quaternion::LookRotation(fingers, rotation.Up());
    }
    Touch(hand, place, rotation, rotationScale);
}

void PlayerHandIK::SetHand(Hand& hand, Vector3 position, Quaternion rotation, float rotationScale) {
    hand.position = position;
    hand.rotation = rotation;
    hand.rotationScale = rotationScale;
    hand.active = true;
}

void PlayerHandIK::OnAnimatorIK() {
    Follow(_left, _animator->leftHand);
    Follow(_right, _animator->rightHand);
    // Follow has to run first, since the shoulders use the weights that it has just eased.
    StretchShoulder(_left);
    StretchShoulder(_right);
}

// Follows a hand that wants to be farther away than the arm is long.
void PlayerHandIK::StretchShoulder(const Hand& hand) const {
    constexpr float farthest = 55; // degrees
    Transform *shoulder = _animator->Bone(hand.chain[0]), *upper = _animator->Bone(hand.chain[1]);
    const Transform *lower = _animator->Bone(hand.chain[2]), *wrist = _animator->Bone(hand.chain[3]);
    if (!shoulder || !upper || !lower || !wrist) return;
    float arm =
        Distance(upper->Position(), lower->Position()) + Distance(lower->Position(), wrist->Position());
    // The shoulder starts to help at 90% of the arm's length and helps fully at 110%. With an arm
    // of 0.6 m and a hand wanted 0.6 m away, 0.06 m is missing and the share is 0.5 at full
    // weight, which allows a turn of up to 27.5 degrees.
    float missing = Distance(upper->Position(), hand.position) - 0.9f * arm;
    float share = Min(hand.weight, _maxWeight) * Clamp01(missing / (0.2f * arm));
    if (share <= 0) return;
    Quaternion turn = Quaternion::FromToRotation(upper->Position() - shoulder->Position(),
                                                 hand.position - shoulder->Position());
    shoulder->SetRotation(RotateTowards({}, turn, farthest * share) * shoulder->Rotation());
}

void PlayerHandIK::Follow(Hand& hand, LimbGoal& goal) const {
    float rate = hand.active ? blendInSpeed : blendOutSpeed;
    hand.weight = Lerp(hand.weight, hand.active ? 1 : 0, Approach(rate, Time::Delta()));
    goal.positionWeight = Min(hand.weight, _maxWeight);
    goal.rotationWeight = goal.positionWeight * hand.rotationScale;
    // A released hand keeps its last pose while its weight fades, so the arm leaves from there
    // without a jump.
    if (goal.positionWeight > 0.01f) goal.position = hand.position, goal.rotation = hand.rotation;
}

void PlayerHandIK::CloseFingers(Hand& hand) const {
    hand.grip = Lerp(hand.grip, hand.wantedGrip, Approach(blendInSpeed, Time::Delta()));
    Transform* bone = _animator->Bone(hand.chain[3]);
    if (!bone) return;
    auto turn = [&](const char* part, Quaternion rotation) {
        if (Transform* joint = bone->FindChild(part)) joint->SetLocalRotation(rotation);
    };
    turn(hand.fingers, Quaternion::Euler(78 * hand.grip, 0, 0));
    turn(hand.fingertips, Quaternion::Euler(95 * hand.grip, 0, 0));
    turn(hand.thumb,
         Quaternion::Euler(75 * hand.grip, 0, 0) * Quaternion::Euler(0, -45 * hand.thumbSide * hand.grip, 0));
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
    // Inactive hands are skipped, so the last pose of a released arm remains available to Restore.
    for (int i = 0; i < 4 && hand.active; ++i)
        if (const Transform* bone = _animator->Bone(hand.chain[i]))
            hand.arm[i] = {bone->Position(), bone->Rotation()};
}

void PlayerHandIK::Restore(const Hand& hand) const {
    // Goes from the shoulder outwards, as moving a parent later would carry along the bones
    // already placed.
    for (int i = 0; i < 4; ++i)
        if (Transform* bone = _animator->Bone(hand.chain[i]))
            bone->SetPose(hand.arm[i].position, hand.arm[i].rotation);
}
