#include "game/player/ragdoll/GettingUp.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(GettingUp) { type.Requires<Animator>(); }

void GettingUp::Awake() { _animator = gameObject.Get<Animator>(); }

void GettingUp::Begin(float seconds) {
    _seconds = seconds;
    _time = 0;
    for (int number = 0; number < int(HumanBone::Count); ++number)
        if (const Transform* bone = _animator->Bone(HumanBone(number)))
            _turns[number] = bone->LocalRotation();
    if (const Transform* hips = _animator->Bone(HumanBone::Hips))
        _hipsPosition = hips->Position(), _hipsRotation = hips->Rotation();
}

void GettingUp::OnAnimated() {
    if (!IsUnderWay()) return;
    _time += Time::Delta();
    float share = Clamp01(_time / _seconds), way = share * share * (3 - 2 * share);
    for (int number = 0; number < int(HumanBone::Count); ++number)
        if (Transform* bone = _animator->Bone(HumanBone(number));
            bone && HumanBone(number) != HumanBone::Hips)
            bone->SetLocalRotation(Slerp(_turns[number], bone->LocalRotation(), way));
    if (Transform* hips = _animator->Bone(HumanBone::Hips))
        hips->SetPose(Lerp(_hipsPosition, hips->Position(), way),
                      Slerp(_hipsRotation, hips->Rotation(), way));
}
