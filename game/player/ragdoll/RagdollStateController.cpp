#include "game/player/ragdoll/RagdollStateController.h"

#include "engine/animation/ragdoll/RagdollAnimator.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/motor/GroundLayers.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/ragdoll/GettingUp.h"

COMPONENT_CLASS(RagdollStateController) {
    FIELDS(recoveryBlendTime, footSettleTime, groundContactProbeDistance);
}

void RagdollStateController::Awake() {
    _character = gameObject.Get<PlayerCharacter>();
    _gettingUp = gameObject.GetInChildren<GettingUp>(true);
}

bool RagdollStateController::IsBlendingFromRagdoll() const {
    return _mode == RagdollMode::Recovering || (_mode == RagdollMode::Powered && _gettingUp->IsUnderWay());
}

float RagdollStateController::RecoveryProgress() const {
    if (_mode != RagdollMode::Recovering) return IsRagdolled() ? 0 : 1;
    return Clamp01(_recoveryTimer / Max(recoveryBlendTime / 2, 0.0001f));
}

Transform* RagdollStateController::BoneOf(HumanBone bone) const {
    for (const auto& body : _bones)
        if (body && body->gameObject.name == NameOf(bone)) return &body->transform;
    return nullptr;
}

// Limp

void RagdollStateController::GoRagdoll(bool fromRest) {
    if (IsRagdolled()) return;
    Vector3 velocity = fromRest || !_character->IsOwner() ? Vector3() : _character->GetVelocity();
    _gettingUp->Stop();
    _mode = RagdollMode::Ragdoll;
    _skeleton = MakeLimpSkeleton(&transform, velocity, _bones).gameObject;
    if (const Transform* hips = Hips()) _bodyFromHips = hips->Rotation().Inverse() * transform.Rotation();
    _character->SetRagdollPhysics(true);
}

RagdollAnimator& RagdollStateController::MakeLimpSkeleton(Transform* parent, Vector3 velocity,
                                                          std::vector<Ref<Rigidbody>>& bones) const {
    GameObject& skeleton = Instantiate(*Assets::LoadTemplate("Prefabs/Crew/Limp"), parent);
    auto& ragdoll = *skeleton.Get<RagdollAnimator>();
    ragdoll.animator = _gettingUp->gameObject.Get<Animator>();
    ragdoll.SnapToTargetPose();
    bones.clear();
    int layer = Layers::Number("RagdollCollision");
    for (const RagdollBone& bone : ragdoll.Bones()) {
        bones.push_back(bone.body);
        bone.body->gameObject.SetLayer(layer);
        bone.body->SetVelocity(velocity);
    }
    return ragdoll;
}

bool RagdollStateController::HasRagdollHitGround() const {
    for (HumanBone number : {HumanBone::Hips, HumanBone::LeftFoot, HumanBone::RightFoot, HumanBone::Head}) {
        const Transform* bone = BoneOf(number);
        if (bone &&
            Physics::Raycast(bone->Position() + Vector3(0, 0.1f, 0), {0, -1, 0},
                             groundContactProbeDistance + 0.1f, GroundLayers(), Physics::Triggers::Ignore))
            return true;
    }
    return false;
}

// Getting up

void RagdollStateController::ForceRecover() {
    if (!IsRagdolled()) return;
    EndHold();
    _gettingUp->Begin(recoveryBlendTime / 2 + footSettleTime);
    _recoveryYaw = ComputeRecoveryYaw();
    Vector3 feet = GetRagdollFootGroundPosition();
    if (_skeleton) _skeleton->SetActive(false), Destroy(*_skeleton);
    _bones.clear();
    _mode = RagdollMode::Recovering;
    _recoveryTimer = 0;
    if (!_character->IsOwner()) return;
    Quaternion rotation = Quaternion::Euler(0, _recoveryYaw, 0);
    _character->SetPositionAndRotation(_character->FindClearRecoverySpot(feet, rotation), rotation, true);
}

void RagdollStateController::Update() {
    if (_mode != RagdollMode::Recovering) return;
    _recoveryTimer += Time::Delta();
    if (RecoveryProgress() < 1) return;
    _mode = RagdollMode::Powered;
    _character->SetRagdollPhysics(false);
}

// Players lying face down get up facing where their head was, those on their back facing where their feet were.
float RagdollStateController::ComputeRecoveryYaw() const {
    const Transform *left = BoneOf(HumanBone::LeftFoot), *right = BoneOf(HumanBone::RightFoot);
    const Transform *head = Head(), *hips = Hips();
    float present = transform.EulerAngles().y;
    if (!left || !right || !head || !hips) return present;
    Vector3 way = head->Position() - (left->Position() + right->Position()) * 0.5f;
    way.y = 0;
    if (way.SqrLength() < 0.001f) return present;
    Vector3 chestNormal = hips->Rotation() * _bodyFromHips * Vector3::Forward();
    if (chestNormal.y > 0) way = -way;
    return Quaternion::LookRotation(way.Normalized()).EulerAngles().y;
}

Vector3 RagdollStateController::GetRagdollFootGroundPosition() const {
    const Transform *left = BoneOf(HumanBone::LeftFoot), *right = BoneOf(HumanBone::RightFoot);
    if (!left || !right || !Hips()) return transform.Position();
    Vector3 foot = left->Position().y < right->Position().y ? left->Position() : right->Position();
    // A foot might have slipped into the floor, but the hips are on top of it.
    Vector3 above(foot.x, Max(foot.y + 0.5f, Hips()->Position().y), foot.z);
    RaycastHit hit;
    bool found = Physics::Raycast(above, {0, -1, 0}, hit, 5, GroundLayers(), Physics::Triggers::Ignore);
    return found ? hit.point : foot;
}
