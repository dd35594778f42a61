// In flight, a stick looks ahead for players, so that it hits their actual bodies. It sticks to anything else when
// the physics reports a hit. Every peer then holds it there by itself.
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/facility/KillBox.h"
#include "game/facility/RigidbodyFallProtection.h"
#include "game/player/Player.h"
#include "game/player/items/ThrownAttach.h"
#include "game/tools/Dynamite.h"

DESCRIBE_RECORD(DynamiteStick, stuck, targetNetId, boneIndex, followPath, localPosition, localRotation,
                localContact)

namespace {
constexpr float Radius = 0.05f; // the stick's
constexpr float BodyProbeDistance = 0.7f, BodyProbeRadius = 0.03f;
constexpr float ThrowerGrace = 0.25f, ArmDelay = 0.15f, PendingTimeout = 1; // seconds
constexpr float SupportInterval = 0.25f, SupportRadius = 0.08f, LoadGrace = 10;
constexpr float FarthestOff = 2;                       // from what it sticks to, in metres
constexpr float ArrivalSpeed = 12, LongestArrival = 3; // m/s, m

uint32_t Sticks() {
    static const uint32_t layers =
        Layers::Mask({"Default", "Ground", "Doors", "OpenDoors", "Player", "Ragdoll", "Robot", "Vehicle"});
    return layers;
}
uint32_t Bodies() {
    static const uint32_t layers = Layers::Mask({"Ragdoll", "RagdollCollision"});
    return layers;
}

std::optional<Vector3> ReadPoint(std::string_view text) {
    Vector3 point;
    for (int axis = 0; axis < 3; ++axis) {
        size_t end = axis < 2 ? text.find(',') : text.size();
        auto number = end <= text.size() ? Parse<float>(text.substr(0, end)) : std::nullopt;
        if (!number) return {};
        point[axis] = *number;
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return point;
}
}

const DynamiteStick& Dynamite::ActiveStick() const {
    bool isPending = !_stick->stuck && Time::Unscaled() < _pendingUntil;
    return isPending ? _pendingStick : _stick.Get();
}

bool Dynamite::CanStickNow() const {
    return _inFlight && IsOwner() && !holder && !itemRigidbody->IsKinematic() && !_hasExploded &&
           !ActiveStick().stuck;
}

const Player* Dynamite::PlayerToPass() const {
    return Time::Now() - _throwTime < ThrowerGrace ? _thrower.Get() : nullptr;
}

// In flight

void Dynamite::FixedUpdate() {
    if (CanStickNow()) StickToPlayerAhead();
    _lastPosition = transform.Position();
    _lastVelocity = itemRigidbody->Velocity();
    Hold();
}

void Dynamite::StickToPlayerAhead() {
    Vector3 now = itemRigidbody->Velocity(), way = transform.Position() - _lastPosition;
    Vector3 velocity = _lastVelocity.SqrLength() > now.SqrLength() ? _lastVelocity : now;
    if (velocity.Length() < minStickSpeed) return;
    Vector3 direction = way.SqrLength() > 1e-8f ? way.Normalized() : velocity.Normalized();
    RaycastHit hit;
    bool hits = ThrownAttach::Sweep(*this, PlayerToPass(), _lastPosition, direction, way.Length() + Radius,
                                    Radius, Sticks(), hit);
    if (!hits || !hit.collider->gameObject.GetInParents<Player>()) return;
    StickTo(
        ThrownAttach::Resolve(hit, _lastPosition, direction, Bodies(), BodyProbeDistance, BodyProbeRadius));
}

void Dynamite::OnContactBegin(const Contact& contact) {
    if (!IsOwner() || holder || _hasExploded) return;
    if (_mayGoOff && Time::Now() - _throwTime >= ArmDelay) {
        _mayGoOff = IsServer(); // the server's own flag is cleared by the command
        Send<&Dynamite::CmdLand>();
    }

    const Player* player = contact.other.gameObject.GetInParents<Player>();
    bool sticks = CanStickNow() && (Sticks() >> contact.other.gameObject.Layer() & 1) &&
                  contact.relativeVelocity.Length() >= minStickSpeed && !(player && player == PlayerToPass());
    if (!sticks) return;
    const ContactPoint& first = contact.points[0];
    Vector3 direction = _lastVelocity.SqrLength() > 1e-6f ? _lastVelocity.Normalized() : -first.normal;
    RaycastHit hit{
        .collider = &contact.other, .point = first.point, .normal = first.normal, .distance = 0.5f};
    if (Dot(hit.normal, direction) > 0) hit.normal = -hit.normal;
    StickTo(ThrownAttach::Resolve(hit, first.point - direction * hit.distance, direction, Bodies(),
                                  BodyProbeDistance, BodyProbeRadius));
}

void Dynamite::StickTo(const SurfaceAttachment& place) {
    bool isOnBody = place.boneIndex >= 0;
    Vector3 position = isOnBody ? place.point + place.normal * Radius : transform.Position();
    ItemPose frame;
    if (place.follow) frame = {place.follow->Position(), place.follow->Rotation()};
    Quaternion back = frame.rotation.Inverse();
    _pendingStick = {.stuck = true,
                     .targetNetId = place.follow ? place.targetNetId : 0,
                     .boneIndex = place.boneIndex,
                     .followPath = place.followPath,
                     .localPosition = back * (position - frame.position),
                     .localRotation = back * transform.Rotation(),
                     .localContact = back * (place.point - frame.position)};
    _pendingUntil = Time::Unscaled() + PendingTimeout;
    _inFlight = false;
    Hold();
    Send<&Dynamite::CmdStick>(_pendingStick);
}

void Dynamite::CmdStick(Connection& sender, DynamiteStick stick) {
    bool isPlace =
        IsFinite(stick.localPosition) && IsFinite(stick.localRotation) && IsFinite(stick.localContact);
    if (&sender != Owner() || !stick.stuck || !isPlace || _hasExploded || holder || _stick->stuck) return;
    stick.localRotation = stick.localRotation.Normalized();
    _stick = std::move(stick);
    _nextSupportCheck = Time::Now() + double(SupportInterval);
    ServerGiveToHost();
    Hold();
}

// Stuck

bool Dynamite::FindFrame(ItemPose& frame) {
    const DynamiteStick& stick = ActiveStick();
    frame = {};
    if (stick.targetNetId == 0) return true;
    if (!_followed)
        if (Transform* part =
                ThrownAttach::ResolveFollow(stick.targetNetId, stick.boneIndex, stick.followPath))
            _followed = part->gameObject;
    if (!_followed) return false;
    frame = {_followed->transform.Position(), _followed->transform.Rotation()};
    return true;
}

void Dynamite::Hold() {
    const DynamiteStick& stick = ActiveStick();
    if (!stick.stuck || holder || _hasExploded) return LetGo();
    if (_stick->stuck) _pendingUntil = 0;
    ItemPose frame;
    if (!FindFrame(frame)) {
        if (IsServer()) ServerUnstick("what it was stuck to is gone");
        return;
    }
    Vector3 place = frame.position + frame.rotation * stick.localPosition;
    if (!std::exchange(_isHeld, true)) {
        _heldSince = Time::Now();
        _wayBack = transform.Position() - place;
        if (_wayBack.Length() > LongestArrival) _wayBack = {}; // it was put there
        SuspendInterpolation();
        itemRigidbody->SetVelocity({});
        itemRigidbody->SetAngularVelocity({});
        itemRigidbody->SetKinematic(true);
        if (stick.targetNetId != 0) // otherwise it would push whoever is carrying it
            for (const auto& solid : _solids) solid->SetTrigger(true);
    }
    transform.SetPose(place, frame.rotation * stick.localRotation);
    // Others hear that it sticks before they have seen it arrive, so what they see still flies there.
    float flown = ArrivalSpeed * float(Time::Now() - _heldSince);
    if (visualMesh) visualMesh->transform.SetPosition(place + MoveTowards(_wayBack, {}, flown));
}

void Dynamite::LetGo() {
    if (!std::exchange(_isHeld, false)) return;
    _followed = nullptr;
    if (visualMesh) visualMesh->transform.SetLocalPosition({});
    for (const auto& solid : _solids) solid->SetTrigger(false);
    if (holder || _hasExploded) return;
    RestoreInterpolation();
    itemRigidbody->SetKinematic(false);
    itemRigidbody->WakeUp();
}

void Dynamite::LateUpdate() {
    Hold();
    if (IsServer() && _stick->stuck && Time::Now() >= _nextSupportCheck) ServerCheckSupport();
}

void Dynamite::ServerCheckSupport() {
    _nextSupportCheck = Time::Now() + double(SupportInterval);
    bool isOnBody = _stick->boneIndex >= 0;
    if (Distance(_stick->localPosition, isOnBody ? Vector3() : _stick->localContact) > FarthestOff)
        return ServerUnstick("it doesn't touch anything");
    ItemPose frame;
    if (isOnBody || !FindFrame(frame)) return;
    Collider* found[16];
    size_t count = Physics::OverlapSphere(frame.position + frame.rotation * _stick->localContact,
                                          SupportRadius, found, Sticks(), Physics::Triggers::Ignore);
    bool holds = std::any_of(found, found + count, [&](const Collider* collider) {
        return collider->gameObject.GetInParents<HeldItem>() != this;
    });
    if (!holds) ServerUnstick("the surface it was on is gone");
}

void Dynamite::ServerUnstick(const char* why) {
    if (!_stick->stuck) return;
    _stick = {};
    LogInfo("[Dynamite] '{}' came unstuck: {}", gameObject.name, why);
    LetGo();
    // A modified program can make it stick anywhere, even where it would fall forever.
    KillBox* killBox = KillBox::Instance();
    if (killBox && !RigidbodyFallProtection::IsAboveGround(transform.Position())) killBox->RecoverItem(*this);
}

// Saving: the pose is the item's own. Players who carry it on their back lose it.

HeldItem::SaveData Dynamite::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    if (!_stick->stuck || _stick->boneIndex >= 0) return data;
    const Transform* part = _followed ? &_followed->transform : nullptr;
    Vector3 contact = part                       ? part->Position() + part->Rotation() * _stick->localContact
                      : _stick->targetNetId == 0 ? _stick->localContact
                                                 : transform.Position();
    data["stuck"] = "1";
    data["stuckContact"] = fmt::format("{},{},{}", contact.x, contact.y, contact.z);
    return data;
}

void Dynamite::ApplyItemSaveData(const SaveData& data) {
    Super::ApplyItemSaveData(data);
    auto stuck = data.find("stuck"), contact = data.find("stuckContact");
    if (stuck == data.end() || stuck->second != "1") return;
    DynamiteStick stick{.stuck = true,
                        .localPosition = transform.Position(),
                        .localRotation = transform.Rotation(),
                        .localContact = transform.Position()};
    if (auto place = contact != data.end() ? ReadPoint(contact->second) : std::nullopt)
        stick.localContact = *place;
    else
        LogError("[Dynamite] '{}' was saved stuck, contact point missing or unreadable", gameObject.name);
    _stick = stick;
    _nextSupportCheck = Time::Now() + double(LoadGrace); // until the walls have loaded
}
