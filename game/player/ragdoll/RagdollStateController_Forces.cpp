// What throws, holds and pulls a limp body. It only has an effect where the body is simulated.
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/ragdoll/RagdollStateController.h"

namespace {
constexpr float HoldFollow = 14; // 1/s
constexpr float HoldCastRadius = 0.3f;
constexpr float HipPullDuration = 0.6f, HipPullArcHeight = 0.6f;
}

void RagdollStateController::ApplyImpulseAtPoint(Vector3 impulse, Vector3 worldPoint) {
    if (impulse.SqrLength() < 0.0001f) return;
    Rigidbody* nearest = nullptr;
    for (const auto& bone : _bones)
        if (bone && !bone->IsKinematic() &&
            (!nearest || Distance(bone->Position(), worldPoint) < Distance(nearest->Position(), worldPoint)))
            nearest = bone.Get();
    if (nearest) nearest->AddForceAt(impulse, worldPoint, ForceMode::Impulse);
}

void RagdollStateController::LaunchRagdoll(Vector3 velocity, float spin) {
    for (const auto& bone : _bones) {
        if (!bone || bone->IsKinematic()) continue;
        bone->SetVelocity(velocity);
        if (spin > 0) bone->SetAngularVelocity(Dice().InSphere() * spin);
    }
}

void RagdollStateController::MoveRagdoll(Vector3 position) {
    const Transform* hips = Hips();
    if (!hips) return;
    Vector3 way = position - hips->Position();
    std::vector<std::pair<Vector3, Quaternion>> poses;
    for (const auto& bone : _bones) poses.emplace_back(bone->Position() + way, bone->Rotation());
    for (size_t i = 0; i < _bones.size(); ++i) {
        _bones[i]->Teleport(poses[i].first, poses[i].second);
        _bones[i]->SetVelocity({});
        _bones[i]->SetAngularVelocity({});
    }
}

Rigidbody* RagdollStateController::TakeHips(bool passThroughWorld) {
    const Transform* bone = Hips();
    auto* hips = bone ? bone->gameObject.Get<Rigidbody>() : nullptr;
    if (!hips || hips->IsKinematic()) return nullptr;
    hips->SetVelocity({});
    hips->SetAngularVelocity({});
    hips->SetKinematic(true);
    for (const auto& each : _bones) each->detectCollisions = !passThroughWorld;
    return hips;
}

void RagdollStateController::LetGo() {
    for (const auto& bone : _bones) {
        bone->detectCollisions = true;
        if (!bone->IsKinematic()) continue;
        bone->SetKinematic(false);
        bone->SetVelocity({});
        bone->SetAngularVelocity({});
    }
}

// Held

void RagdollStateController::BeginHold(GameObject& target, bool passThroughWorld) {
    if (!IsRagdolled()) return;
    EndHold();
    _holdTarget = target;
    _holdPassThrough = passThroughWorld;
    _moving = StartRoutine(Hold());
}

bool RagdollStateController::RetargetHold(GameObject& target) {
    if (!IsHeld()) return false;
    _holdTarget = target;
    return true;
}

void RagdollStateController::EndHold() {
    _holdTarget = nullptr;
    if (!_moving.IsRunning()) return;
    _moving.Stop();
    LetGo();
}

Routine RagdollStateController::Hold() {
    static const uint32_t world =
        ~Layers::Mask({"Ragdoll", "RagdollCollision", "Player", "IgnorePlayer", "IgnoreRaycast"});
    Rigidbody* hips = TakeHips(_holdPassThrough);
    float share = Approach(HoldFollow, Time::FixedDelta);
    while (hips && _holdTarget) {
        const Transform& target = _holdTarget->transform;
        Vector3 from = hips->Position(), way = (target.Position() - from) * share;
        RaycastHit hit;
        if (!_holdPassThrough && way.Length() > 0.0001f &&
            Physics::SphereCast(from, HoldCastRadius, way.Normalized(), hit, way.Length(), world,
                                Physics::Triggers::Ignore))
            way = way.Normalized() * Max(0, hit.distance - 0.02f);
        hips->MoveTo(from + way, Slerp(hips->Rotation(), target.Rotation(), share));
        co_await PhysicsStep{};
    }
    if (hips) LetGo();
}

// Pulled

void RagdollStateController::PullHips(Vector3 worldTarget, Quaternion rotation) {
    if (!IsRagdolled()) return;
    EndHold();
    _moving = StartRoutine(Pull(worldTarget, rotation));
}

// Nothing is limp on the way, as the legs would sink into the bed and get stuck there. The body sits down first, and
// then lies back.
Routine RagdollStateController::Pull(Vector3 worldTarget, Quaternion rotation) {
    Rigidbody* hips = TakeHips(true);
    if (!hips) co_return;
    Vector3 start = hips->Position();
    Quaternion before = hips->Rotation();
    Quaternion onBack = Quaternion::LookRotation(Vector3::Up(), rotation * Vector3::Forward());
    Quaternion upright = Quaternion::LookRotation(rotation * -Vector3::Forward());
    Quaternion sitting = upright * _bodyFromHips.Inverse(), lying = onBack * _bodyFromHips.Inverse();
    struct Part {
        Vector3 position; // relative to the hips
        Quaternion rotation;
        bool isLeg;
    };
    std::vector<Part> parts;
    auto isOn = [&](const Rigidbody& bone, HumanBone limb) {
        const Transform* top = BoneOf(limb);
        return top && bone.transform.IsUnder(*top);
    };
    for (const auto& bone : _bones) {
        bone->SetKinematic(true);
        parts.push_back({before.Inverse() * (bone->Position() - start), before.Inverse() * bone->Rotation(),
                         isOn(*bone, HumanBone::LeftUpperLeg) || isOn(*bone, HumanBone::RightUpperLeg)});
    }
    for (float time = 0; time < HipPullDuration;) {
        co_await PhysicsStep{};
        time += Time::FixedDelta;
        float share = Clamp01(time / HipPullDuration), way = share * share * (3 - 2 * share);
        Vector3 arc(0, HipPullArcHeight * Sin(Pi * way), 0);
        Vector3 position = Lerp(start, worldTarget, way) + arc;
        Quaternion legs = Slerp(before, lying, Min(1, 1.7f * way));
        Quaternion trunk = Slerp(Slerp(before, sitting, way), Slerp(sitting, lying, way), way);
        for (size_t i = 0; i < _bones.size(); ++i) {
            Quaternion turn = parts[i].isLeg ? legs : trunk;
            _bones[i]->MoveTo(position + turn * parts[i].position, turn * parts[i].rotation);
        }
    }
    LetGo();
}
