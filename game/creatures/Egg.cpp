#include "game/creatures/Egg.h"

#include "engine/animation/HumanBone.h"
#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Renderer.h"
#include "game/creatures/YolkSplat.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/items/ThrownAttach.h"
#include "game/services/Achievements.h"

DESCRIBE_RECORD(EggImpact, velocity, point, normal, targetNetId, boneIndex, followPath, localPosition,
                localRotation)

COMPONENT_CLASS(Egg) {
    PRIVATE_FIELDS(minBreakSpeed, sweepRadius, bodyLayers, throwerGraceDuration, bodyProbeDistance,
                   bodyProbeRadius, shellHalfA, shellHalfB, yolk, splatEffect, vazirSound,
                   shellVelocityInherit, shellSplitSpeed, shellBounceSpeed, shellSpin, shellLifetime);
    COMMAND(CmdBreak, AnyClient);
    RPC(RpcBreak);
}

void Egg::Awake() {
    Super::Awake();
    if (!_shellHalfA || !_shellHalfB) LogError("[Egg] '{}' is missing a shell half prefab", gameObject.name);
    if (!_yolk) LogError("[Egg] '{}' has no Yolk child", gameObject.name);
    _lastPlace = transform.Position();
}

void Egg::OnDrop() {
    _thrower = holder ? holder->GetPlayer() : nullptr;
    _throwTime = Time::Now();
    _lastPlace = transform.Position();
    _lastVelocity = {};
    _inFlight = true;
}

// On the peer that threw it

void Egg::FixedUpdate() {
    if (IsOwner() && _inFlight && !_broken && !holder) return CheckFlight();
    _lastPlace = transform.Position();
    _lastVelocity = itemRigidbody ? itemRigidbody->Velocity() : Vector3();
}

void Egg::CheckFlight() {
    Vector3 from = std::exchange(_lastPlace, transform.Position());
    Vector3 now = itemRigidbody->Velocity(), before = std::exchange(_lastVelocity, now);
    Vector3 velocity =
        before.SqrLength() > now.SqrLength() ? before : now; // it may already have been stopped
    if (velocity.Length() < _minBreakSpeed) return;
    Vector3 way = _lastPlace - from, direction = (way.SqrLength() > 1e-8f ? way : velocity).Normalized();
    bool sparesThrower = Time::Now() - _throwTime < double(_throwerGraceDuration);
    RaycastHit hit;
    if (!ThrownAttach::Sweep(*this, sparesThrower ? _thrower.Get() : nullptr, from, direction,
                             way.Length() + _sweepRadius, _sweepRadius, ~0u, hit))
        return;

    SurfaceAttachment place = ThrownAttach::Resolve(hit, from, direction, Layers::Mask(_bodyLayers),
                                                    _bodyProbeDistance, _bodyProbeRadius);
    Quaternion turn = ThrownAttach::SurfaceRotation(place.normal, Dice().Float(0, 360));
    EggImpact impact{.velocity = velocity,
                     .point = hit.point,
                     .normal = hit.normal,
                     .targetNetId = place.targetNetId,
                     .boneIndex = place.boneIndex,
                     .followPath = place.followPath,
                     .localPosition = place.point,
                     .localRotation = turn};
    if (place.follow) {
        Quaternion back = place.follow->Rotation().Inverse();
        impact.localPosition = back * (place.point - place.follow->Position());
        impact.localRotation = back * turn;
    }
    ApplyBreak(impact);
    Send<&Egg::CmdBreak>(impact);
}

// On the server

// Over a slow connection, somebody might have caught it after its thrower saw it break.
void Egg::CmdBreak(Connection& sender, EggImpact impact) {
    constexpr double LongestFlight = 5; // seconds
    bool threwIt = _thrower && _thrower->Owner() == &sender && Time::Now() < _throwTime + LongestFlight;
    if (Owner() != &sender && !threwIt) return;
    if (PickupLocked) return; // it has already been reported
    PickupLocked = true;
    ServerCreditHeadshot(impact, sender);
    Send<&Egg::RpcBreak>(impact);
    if (IsClient()) ApplyBreak(impact); // the call would come too late for a destroyed object
    ServerTakeFromHolder();
    Destroy(gameObject);
}

void Egg::ServerCreditHeadshot(const EggImpact& impact, const Connection& thrower) const {
    if (impact.boneIndex != int(HumanBone::Head)) return;
    auto target = NetworkServer::Spawned().find(impact.targetNetId);
    const Player* victim =
        target != NetworkServer::Spawned().end() ? target->second->gameObject.Get<Player>() : nullptr;
    if (victim && victim->Owner() != &thrower)
        Achievements::ServerGrant(const_cast<Connection*>(&thrower), "EGG_ON_YOUR_FACE");
}

// On every peer

void Egg::ApplyBreak(const EggImpact& impact) {
    if (std::exchange(_broken, true)) return;
    _inFlight = false;
    SoundFX::PlayAt(_vazirSound, impact.point);
    ReleaseShells(impact);
    ReleaseYolk(impact);
    if (GameObject* splat = Release(_splatEffect))
        splat->transform.SetPose(impact.point, ThrownAttach::SurfaceRotation(impact.normal, 0));
    HideIntactEgg();
}

GameObject* Egg::Release(const Ref<GameObject>& part) const {
    if (!part) return nullptr;
    part->transform.SetParent(nullptr, true);
    part->SetActive(true);
    return part.Get();
}

void Egg::ReleaseShells(const EggImpact& impact) {
    Vector3 normal = impact.normal.SqrLength() > 1e-6f ? impact.normal.Normalized() : Vector3::Up();
    Vector3 reference = Abs(normal.y) > 0.95f ? Vector3::Forward() : Vector3::Up();
    Vector3 side = Cross(reference, normal).Normalized() * _shellSplitSpeed;
    Vector3 both = impact.velocity * _shellVelocityInherit + normal * _shellBounceSpeed;
    for (auto [half, velocity] : {std::pair(&_shellHalfA, both + side), {&_shellHalfB, both - side}}) {
        GameObject* shell = Release(*half);
        if (!shell) continue;
        if (auto* body = shell->Get<Rigidbody>()) {
            body->SetKinematic(false);
            body->SetVelocity(velocity);
            body->SetAngularVelocity(Dice().OnSphere() * (_shellSpin * DegToRad));
        }
        CallLater(*shell, _shellLifetime, [shell] { Destroy(*shell); });
    }
}

void Egg::ReleaseYolk(const EggImpact& impact) {
    GameObject* yolk = Release(_yolk);
    auto* splat = yolk ? yolk->Get<YolkSplat>() : nullptr;
    if (!splat) return LogError("[Egg] '{}': the Yolk child has no YolkSplat", gameObject.name);
    splat->StickTo(ThrownAttach::ResolveFollow(impact.targetNetId, impact.boneIndex, impact.followPath),
                   impact.localPosition, impact.localRotation, impact.boneIndex >= 0);
}

void Egg::HideIntactEgg() {
    for (Renderer* renderer : gameObject.GetAllInChildren<Renderer>()) renderer->SetEnabled(false);
    for (Collider* collider : gameObject.GetAllInChildren<Collider>()) collider->SetEnabled(false);
    if (itemRigidbody) itemRigidbody->SetKinematic(true);
}
