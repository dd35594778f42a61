#include "game/player/body/PlayerLookIK.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

DESCRIBE_RECORD(PlayerLookIK::Weights, body, head, eyes, clamp)

COMPONENT_CLASS(PlayerLookIK) {
    FIELDS(ikSmoothing);
    type.Requires<Animator>();
}

void PlayerLookIK::Awake() { _animator = gameObject.Get<Animator>(); }

void PlayerLookIK::SetLookDirection(Vector3 direction, float weight) {
    const Transform* head = _animator->Bone(HumanBone::Head);
    SetLookTarget((head ? head->Position() : transform.Position()) + direction * 10, weight);
}

void PlayerLookIK::OnAnimatorIK() {
    float share = Approach(ikSmoothing, Time::Delta());
    auto follow = [&](float& value, float target) { value = Lerp(value, target, share); };
    follow(_weight, _targetWeight);
    follow(_weights.body, _targetWeights.body);
    follow(_weights.head, _targetWeights.head);
    follow(_weights.eyes, _targetWeights.eyes);
    follow(_weights.clamp, _targetWeights.clamp);

    LookGoal& look = _animator->look;
    if (_weight > 0.01f) look.position = _lookTarget;
    look.weight = _weight;
    look.body = _weights.body;
    look.head = _weights.head;
    look.eyes = _weights.eyes;
    look.clamp = _weights.clamp;
}
