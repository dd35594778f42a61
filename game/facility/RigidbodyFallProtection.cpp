/*
 * Watches a loose body in each physics step on the peer that moves it. FixedUpdate first sorts out
 * bodies that are held or kinematic, then lets the terrain checks act, and looks for a floor only
 * if those didn't move the body. CheckGround remembers the last place over ground, and PutBack
 * returns the body there, or to the KillBox's respawn point if it was never over ground.
 */
#include "game/facility/RigidbodyFallProtection.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/facility/KillBox.h"
#include "game/pickups/RobotCargo.h"
#include "game/player/items/HeldItem.h"

COMPONENT_CLASS(RigidbodyFallProtection) {
    PRIVATE_FIELDS(snapshotInterval, groundCheckDistance, invalidDuration, insideCheckInterval,
                   insideCheckIntervalMoving, insideGraceSeconds);
}

void RigidbodyFallProtection::Awake() {
    _rb = gameObject.Get<Rigidbody>();
    _identity = gameObject.GetInParents<NetworkIdentity>();
    _item = gameObject.GetInParents<HeldItem>();
    // The spawn position serves as the first valid place, although _lastValidTime stays negative
    // until ground has really been found.
    _lastValidPosition = _looseFrom = transform.Position();
    _looseSince = Time::Now();
}

void RigidbodyFallProtection::OnEnable() {
    if (_rb && MovesHere()) _rb->continuous = true;
}

bool RigidbodyFallProtection::MovesHere() const {
    // With a network identity, the owner moves the body, and the server does so while there is no
    // owner. Without one, each peer looks after its own.
    return !_identity || _identity->IsOwner() || (_identity->IsServer() && !_identity->Owner());
}

bool RigidbodyFallProtection::IsSeized() const {
    return _item && (!_item->IsFree() || RobotCargo::IsCarried(*_item));
}

void RigidbodyFallProtection::FixedUpdate() {
    if (!_rb || !MovesHere()) return;
    // Follows the body while it is held or kinematic, so once it is loose this still tells where
    // that happened. FindPlaceOutsideEgg picks its side by it.
    if (IsSeized() || _rb->IsKinematic()) _looseFrom = _rb->CenterOfMass();
    if (IsSeized()) {
        _snapshotTimer = _invalidTimer = 0;
        // The place from before it was taken no longer counts. Until ground is found below it
        // again, CheckGround doesn't count misses.
        _hasValidPosition = false;
        return ResetInside();
    }
    if (_rb->IsKinematic()) {
        _invalidTimer = 0;
        return ResetInside();
    }
    // A sleeping body already found outside terrain skips the terrain rays, but its floor can
    // still vanish, so the ground check goes on.
    if (_restJudged && _rb->IsSleeping()) return CheckGround();
    _rb->continuous = true;
    if (!CrossSurface() && !LeaveTerrain()) CheckGround();
}

bool RigidbodyFallProtection::IsAboveGround(Vector3 place, float deepest) {
    static const uint32_t ground = Layers::Mask({"Default", "Ground", "Occlusion"});
    return Physics::Raycast(place, -Vector3::Up(), deepest, ground, Physics::Triggers::Ignore);
}

void RigidbodyFallProtection::CheckGround() {
    // Looks once per interval, not in each step. With the defaults, misses at 1, 2 and 3 s after
    // the last hit bring _invalidTimer to 3, and the third puts the body back. A single hit in
    // between starts the count again.
    _snapshotTimer += Time::FixedDelta;
    if (_snapshotTimer < _snapshotInterval) return;
    _snapshotTimer = 0;
    if (IsAboveGround(_rb->CenterOfMass(), _groundCheckDistance)) {
        _lastValidPosition = transform.Position();
        _lastValidTime = Time::Now();
        _hasValidPosition = true;
        _invalidTimer = 0;
    } else if (_hasValidPosition) {
        _invalidTimer += _snapshotInterval;
        if (_invalidTimer >= _invalidDuration) PutBack();
    }
}

void RigidbodyFallProtection::PutBack() {
    _invalidTimer = 0;
    // If the KillBox can't take it either, the code below falls back to _lastValidPosition, which
    // is then still the spawn position.
    if (_lastValidTime < 0 && RecoverToKillBox()) return;
    std::string since = _lastValidTime < 0
                            ? "never over ground since it spawned"
                            : FormatText("last over ground {0:0}s ago", {Time::Now() - _lastValidTime});
    LogInfo("[RigidbodyFallProtection] {}",
            FormatText("'{0}' no ground at {1:F2}, reset to {2:F2} ({3}{4})",
                       {gameObject.name, transform.Position(), _lastValidPosition, since,
                        _item ? "; " + _item->DescribeLastDrop() : ""}));
    PlaceAt(_lastValidPosition, transform.Rotation());
    Recovered.Raise();
}

bool RigidbodyFallProtection::RecoverToKillBox() {
    KillBox* killBox = KillBox::Instance();
    Vector3 position, from = transform.Position();
    Quaternion rotation;
    if (!killBox || !killBox->TryGetItemRespawn(position, rotation)) {
        LogError(
            "[RigidbodyFallProtection] '{}' never over ground and no KillBox respawn point, reset to spawn",
            gameObject.name);
        return false;
    }
    // On the server, an item is moved through the KillBox, other bodies directly. If that fails,
    // false tells the caller that nothing was recovered.
    if (NetworkServer::IsActive() && _item) {
        if (!killBox->RecoverItem(*_item)) return false;
    } else {
        PlaceAt(position, rotation);
    }
    LogInfo("[RigidbodyFallProtection] '{}' no ground at {}, never over ground, sent to KillBox respawn{}",
            gameObject.name, FormatValue(from, "F2"), DropNote());
    Recovered.Raise();
    return true;
}

void RigidbodyFallProtection::PlaceAt(Vector3 position, Quaternion rotation) {
    // Without this, the body would carry its falling speed along to the new place.
    _rb->SetVelocity({});
    _rb->SetAngularVelocity({});
    transform.SetPose(position, rotation);
    _rb->Teleport(position, rotation);
}

std::string RigidbodyFallProtection::DropNote() const {
    return _item ? " (" + _item->DescribeLastDrop() + ")" : "";
}
