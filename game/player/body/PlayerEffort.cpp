#include "game/player/body/PlayerEffort.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(PlayerEffort) {
    FIELDS(smoothing);
    type.Requires<Animator>();
}

void PlayerEffort::Awake() { _animator = gameObject.Get<Animator>(); }

void PlayerEffort::OnAnimatorIK() {
    float share = 1 - Exp(-smoothing * Time::Delta());
    auto follow = [&](float Posture::*part) {
        float wanted = lifted.*part * _lift + struck.*part * _blow;
        return _posture.*part = Lerp(_posture.*part, wanted, share);
    };
    float lean = follow(&Posture::lean), twist = follow(&Posture::twist), knees = follow(&Posture::knees);
    _lift = _blow = 0;

    Quaternion body = transform.Rotation();
    auto turn = [&](HumanBone bone, float part) {
        if (Transform* joint = _animator->Bone(bone))
            joint->SetRotation(body * Quaternion::Euler(lean * part, -twist * part, 0) * body.Inverse() *
                               joint->Rotation());
    };
    turn(HumanBone::Spine, 0.5f);
    turn(HumanBone::Chest, 0.5f);
    // The feet stay where they are: the knees give way.
    float standing = Min(_animator->leftFoot.positionWeight, _animator->rightFoot.positionWeight);
    if (Transform* hips = _animator->Bone(HumanBone::Hips))
        hips->SetPosition(hips->Position() - Vector3::Up() * (knees * standing));
}
