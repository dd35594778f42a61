// The capsule: how tall it is, where it has room, and what it hits.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/CapsuleCollider.h"
#include "game/player/motor/PlayerCharacter.h"

#include <algorithm>

void PlayerCharacter::SetCapsuleHeight(float height) {
    const CapsuleCollider& capsule = motor.Capsule();
    if (Abs(capsule.Height() - height) > 0.01f) motor.SetCapsule(capsule.Radius(), height, height * 0.5f);
}

// The first thing that a capsule in this pose would overlap.
Collider* PlayerCharacter::FindBlocker(Vector3 position, Quaternion rotation, float inflation) const {
    Collider* found[16];
    size_t count = motor.CharacterOverlap(position, rotation, found, motor.collidableLayers,
                                          Physics::Triggers::Ignore, inflation);
    auto blocker = std::find_if(found, found + count, [&](Collider* each) { return motor.Minds(*each); });
    return blocker == found + count ? nullptr : *blocker;
}

bool PlayerCharacter::HasRoom(Vector3 position, float height) {
    float usual = motor.Capsule().Height();
    SetCapsuleHeight(height);
    bool hasRoom = !FindBlocker(position + motor.Up() * 0.01f, motor.Rotation(), 0);
    SetCapsuleHeight(usual);
    return hasRoom;
}

std::optional<PlayerCharacter::WayOn> PlayerCharacter::FindWayOn() {
    constexpr float Ahead = 0.45f, Pushing = 0.5f, Standing = 0.5f; // obstacles can be thin
    if (_state.stance != Stance::Stand || _requestedMovement.Length() < Pushing ||
        _state.velocity.Length() > Standing)
        return {};
    const Vector3 ahead = motor.Position() + _requestedMovement.Normalized() * Ahead;
    for (float step : {0.05f, motor.stepHeight}) {
        Vector3 place = ahead + motor.Up() * step;
        if (HasRoom(place, standHeight)) return {};
        if (HasRoom(place, crouchHeight)) return WayOn{place, WayOn::Crouching};
    }
    std::optional<WayOn> narrow;
    for (float rise : {0.6f, 0.8f, 1.0f}) {
        Vector3 place = ahead + motor.Up() * rise;
        if (HasRoom(place, standHeight)) return WayOn{place, WayOn::Jumping};
        if (HasRoom(place, crouchHeight)) narrow = {place, WayOn::Widening};
    }
    return narrow;
}

void PlayerCharacter::ApplyRemoteStance(Stance stance) {
    _remoteStance = stance;
    if (!_isOwner) SetCapsuleHeight(stance == Stance::Crouch ? crouchHeight : standHeight);
}

bool PlayerCharacter::IsCrouching() const {
    return (_isOwner ? _state.stance : _remoteStance) == Stance::Crouch;
}

std::optional<Vector3> PlayerCharacter::GetCapsuleAxisPoint(Vector3 point) const {
    const CapsuleCollider& capsule = motor.Capsule();
    if (!capsule.IsEnabled() || capsule.IsTrigger()) return std::nullopt;
    Vector3 center = transform.ToWorldPoint(capsule.Center()), up = transform.Up();
    float half = Max(0, capsule.Height() * 0.5f - capsule.Radius());
    return center + up * Clamp(Dot(point - center, up), -half, half);
}

void PlayerCharacter::IgnoreCollider(Collider* collider, bool ignore) {
    if (!collider) return;
    std::erase_if(_ignoredColliders, [&](const auto& each) { return !each || each == collider; });
    if (ignore) _ignoredColliders.emplace_back(collider);
}

void PlayerCharacter::SetCapsuleLayer(std::string_view layerName) {
    int layer = _ownLayer;
    if (!layerName.empty()) {
        layer = Layers::Number(layerName);
        if (layer < 0)
            return LogError("PlayerCharacter '{}': no layer named '{}'", gameObject.name, layerName);
        if (_ownLayer < 0) _ownLayer = gameObject.Layer();
    } else if (_ownLayer < 0) {
        return;
    } else {
        _ownLayer = -1;
    }
    gameObject.SetLayer(layer);
    motor.collidableLayers = Layers::TouchedBy(layer);
}
