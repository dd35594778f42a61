#include "game/player/body/PlayerEffort.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(PlayerEffort) {
    FIELDS(smoothing);
    type.Requires<Animator>();
}

void PlayerEffort::Awake() { _animator = gameObject.Get<Animator>(); }

void PlayerEffort::OnAnimatorIK() {
    float share = Approach(smoothing, Time::Delta());
    auto follow = [&](float Posture::*part) {
        float wanted = _lifted.*part * _lift + _struck.*part * _blow;
        return _posture.*part = Lerp(_posture.*part, wanted, share);
    };
    float lean = follow(&Posture::lean), twist = follow(&Posture::twist), knees = follow(&Posture::knees);
    float ahead = follow(&Posture::ahead), freeArm = follow(&Posture::freeArm);
    _lift = _blow = 0;

    Quaternion body = transform.Rotation();
    auto turn = [&](HumanBone bone, Quaternion way) {
        if (Transform* joint = _animator->Bone(bone))
            joint->SetRotation(body * way * body.Inverse() * joint->Rotation());
    };
    turn(HumanBone::Spine, Quaternion::Euler(lean / 2, -twist / 2, 0));
    turn(HumanBone::Chest, Quaternion::Euler(lean / 2, -twist / 2, 0));
    float left = 1 - _animator->leftHand.positionWeight, right = 1 - _animator->rightHand.positionWeight;
    turn(HumanBone::LeftUpperArm, Quaternion::Euler(0, 0, -freeArm * left));
    turn(HumanBone::RightUpperArm, Quaternion::Euler(0, 0, freeArm * right));
    // The feet stay where they are, and the knees bend.
    float standing = Min(_animator->leftFoot.positionWeight, _animator->rightFoot.positionWeight);
    if (Transform* hips = _animator->Bone(HumanBone::Hips))
        hips->SetPosition(hips->Position() + body * Vector3{0, -knees, ahead} * standing);
}
