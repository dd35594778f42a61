// How an item is held: a little behind the hand's movements, and never inside a wall.
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/items/HeldItem.h"

void HeldItem::CacheGrips() {
    auto onItem = [&](const Ref<GameObject>& point) -> ItemPose {
        if (!point) return {};
        return {transform.ToLocalPoint(point->transform.Position()),
                transform.Rotation().Inverse() * point->transform.Rotation()};
    };
    _primaryGrip = onItem(primaryGrip);
    _secondaryGrip = onItem(secondaryGrip);
    for (const auto& point : wallCheckPoints) _checkOffsets.push_back(onItem(point).position);
}

static ItemPose Under(const ItemPose& item, const ItemPose& point) {
    return {item.position + item.rotation * point.position, item.rotation * point.rotation};
}

ItemPose HeldItem::GetPrimaryGripPose(ItemPose item) const {
    return primaryGrip ? Under(item, _primaryGrip) : item;
}

std::optional<ItemPose> HeldItem::GetSecondaryGripPose(ItemPose item) const {
    return secondaryGrip ? std::optional(Under(item, _secondaryGrip)) : std::nullopt;
}

ItemPose HeldItem::GetRackPose(ItemPose slot) const {
    if (!rackPoint) return slot;
    Quaternion back = transform.Rotation().Inverse();
    Quaternion rotation = slot.rotation * (back * rackPoint->transform.Rotation()).Inverse();
    Vector3 offset = back * (rackPoint->transform.Position() - transform.Position());
    return {slot.position - rotation * offset, rotation};
}

ItemPose HeldItem::ComputeHold(const HoldContext& context) {
    Quaternion frame = Slerp(context.bodyRotation, context.aimRotation, lookInfluence);
    return {context.anchorPosition + frame * holdOffset, frame * Quaternion::Euler(holdRotation)};
}

// A rotation as its axis times its angle in radians, by the shorter way, and back.
static Vector3 AsVector(Quaternion rotation) {
    float degrees;
    Vector3 axis;
    rotation.ToAngleAxis(degrees, axis);
    return axis * ((degrees > 180 ? degrees - 360 : degrees) * DegToRad);
}
static Quaternion AsRotation(Vector3 vector) {
    float length = vector.Length();
    return length > 1e-6f ? Quaternion::AngleAxis(length * RadToDeg, vector / length) : Quaternion();
}

// The lag is relative to the holder's feet: walking doesn't make items lag behind, turning does.

ItemPose HeldItem::ApplySpring(Vector3 motorPosition, ItemPose target, float time) {
    UpdateLag(motorPosition, target, time);
    Vector3 lag{_springs[0].value, _springs[1].value, _springs[2].value};
    return {target.position + lag * _springInfluence,
            target.rotation * Slerp(Quaternion(), _rotationLag, _springInfluence)};
}

void HeldItem::UpdateLag(Vector3 motorPosition, ItemPose target, float time) {
    Vector3 localTarget = target.position - motorPosition;
    if (!std::exchange(_lags, true)) {
        for (Spring& spring : _springs) spring.Reset();
        _rotationLag = {};
        _rotationLagVelocity = {};
        _lastLocalTarget = localTarget;
        _lastTargetRotation = target.rotation;
        return;
    }
    constexpr float FirmStrength = 600, FirmDamper = 25;
    auto firm = [this](float rest, float held) { return Lerp(rest, held, _firmness); };
    Vector3 moved = localTarget - std::exchange(_lastLocalTarget, localTarget);
    for (int axis = 0; axis < 3; ++axis) {
        Spring& spring = _springs[axis];
        spring.value -= moved[axis];
        spring.strength = firm(springStrength, FirmStrength);
        spring.damper = firm(springDamper, FirmDamper);
        spring.Update(time);
    }

    Quaternion turned = target.rotation * std::exchange(_lastTargetRotation, target.rotation).Inverse();
    _rotationLag = turned.Inverse() * _rotationLag;
    constexpr float LongestStep = 1.0f / 60;
    float strength = firm(rotationSpringStrength, FirmStrength),
          damper = firm(rotationSpringDamper, FirmDamper);
    for (; time > 0; time -= LongestStep) {
        float step = Min(time, LongestStep);
        Vector3 back = AsVector(_rotationLag.Inverse());
        _rotationLagVelocity += (back * strength - _rotationLagVelocity * damper) * step;
        _rotationLag = AsRotation(_rotationLagVelocity * step) * _rotationLag;
    }
}

void HeldItem::AddSpringImpulse(Vector3 positionVelocity, Vector3 rotationVelocityDegrees) {
    for (int axis = 0; axis < 3; ++axis) _springs[axis].velocity += positionVelocity[axis];
    _rotationLagVelocity += rotationVelocityDegrees * DegToRad;
}

// Points on the item stay on the holder's side of walls, and don't pass through one between two frames.

bool HeldItem::ChecksWalls() const { return wallAvoidance && !_checkOffsets.empty(); }

bool HeldItem::MeetsWall(Vector3 from, Vector3 to, RaycastHit& hit) const {
    static const uint32_t walls =
        Layers::Mask({"Ground", "Default", "Occlusion", "Doors", "Vehicle", "VehicleGhost"});
    Vector3 way = to - from;
    float length = way.Length();
    if (length < 1e-3f) return false;
    return wallCheckRadius <= 1e-4f
               ? Physics::Raycast(from, way / length, hit, length, walls, Physics::Triggers::Ignore)
               : Physics::SphereCast(from, wallCheckRadius, way / length, hit,
                                     Max(length - wallCheckRadius, 0), walls, Physics::Triggers::Ignore);
}

std::optional<Vector3> HeldItem::PushOut(Vector3 from, Vector3 to) const {
    RaycastHit hit;
    if (!MeetsWall(from, to, hit)) return {};
    float depth = -Dot(hit.normal, to - hit.point);
    return depth > 0 ? std::optional(hit.normal * depth) : std::nullopt;
}

Vector3 HeldItem::ApplyWallAvoidance(Vector3 sightOrigin, ItemPose item) {
    if (!ChecksWalls()) return item.position;
    auto pointAt = [&](size_t i) { return item.position + item.rotation * _checkOffsets[i]; };
    if (!std::exchange(_checks, true)) {
        _checkedAt.resize(_checkOffsets.size());
        for (size_t i = 0; i < _checkOffsets.size(); ++i) _checkedAt[i] = pointAt(i);
        return item.position;
    }
    Vector3 correction;
    for (size_t i = 0; i < _checkOffsets.size(); ++i) {
        if (auto out = PushOut(_checkedAt[i], pointAt(i)))
            correction += out->Normalized() * Max(out->Length() - Dot(out->Normalized(), correction), 0);
        if (auto out = PushOut(sightOrigin, pointAt(i) + correction)) correction += *out;
    }
    for (int pass = 0; pass < 2; ++pass)
        for (size_t i = 0; i < _checkOffsets.size(); ++i)
            if (auto out = PushOut(sightOrigin, pointAt(i) + correction)) correction += *out;
    float share = wallCorrectionSmoothing > 0 ? Approach(wallCorrectionSmoothing, Time::Delta()) : 1;
    _correction += (correction - _correction) * share;
    return item.position + _correction;
}

float HeldItem::FreeShare(Vector3 eye, ItemPose item) const {
    constexpr float Margin = 1.25f, Least = 0.15f; // it is wider than these points
    float share = 1;
    RaycastHit hit;
    if (ChecksWalls())
        for (Vector3 offset : _checkOffsets)
            if (Vector3 way = (item.position + item.rotation * offset - eye) * Margin;
                MeetsWall(eye, eye + way, hit))
                share = Min(share, hit.distance / way.Length());
    return Max(share, Least);
}

// An item released while most of it is inside a wall would fall down behind the wall.
void HeldItem::ComeOutOfWall(Vector3 sightOrigin) {
    Vector3 centre = itemRigidbody->CenterOfMass();
    auto out = PushOut(sightOrigin, centre);
    if (!out) return;
    Bounds box{centre, centre};
    for (const Collider* collider : gameObject.GetAllInChildren<Collider>())
        if (!collider->IsTrigger()) box.Encapsulate(collider->GetBounds());
    Vector3 normal = out->Normalized(), half = box.Size() / 2;
    float reach = Abs(normal.x) * half.x + Abs(normal.y) * half.y + Abs(normal.z) * half.z;
    itemRigidbody->Teleport(transform.Position() + *out + normal * reach, transform.Rotation());
}

void HeldItem::SnapshotWallCheckPoints() {
    if (!ChecksWalls()) return;
    _checkedAt.resize(_checkOffsets.size());
    for (size_t i = 0; i < _checkOffsets.size(); ++i)
        _checkedAt[i] = transform.Position() + transform.Rotation() * _checkOffsets[i];
    _checks = true;
}

void HeldItem::CarryWallCheckPoints(Vector3 way) {
    for (Vector3& point : _checkedAt) point += way;
}
