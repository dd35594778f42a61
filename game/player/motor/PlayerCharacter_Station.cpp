// The way into and out of a seat, and the search for a spot where the body has room.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/CapsuleCollider.h"
#include "game/player/motor/GroundLayers.h"
#include "game/player/motor/PlayerCharacter.h"

namespace {
constexpr float ExitSearchRadius = 2, ExitSearchStep = 0.25f;
constexpr int ExitSearchDirections = 12;
constexpr float ExitClearanceSlack = 0.08f;
}

void PlayerCharacter::EnterStation(Vector3 seatPosition, Quaternion seatRotation) {
    LetGoOfLadder();
    _state.stance = Stance::Station;
    _requestedJump = false;
    motor.baseVelocity = {};
    SetStationTarget(seatPosition, seatRotation);
    _pendingStationExit = false;
    StartStationSnap();
    motor.ForceUnground();
    SetSolving(false);
}

void PlayerCharacter::SetStationTarget(Vector3 seatPosition, Quaternion seatRotation) {
    _stationSnapTarget = seatPosition;
    _stationSnapRotation = seatRotation;
}

void PlayerCharacter::ExitStation(const Transform* exitTarget) {
    motor.SetEnabled(_isOwner);
    motor.Place(transform.Position(), transform.Rotation());

    Vector3 exit = exitTarget ? exitTarget->Position() : transform.Position();
    Quaternion rotation = FlattenToYaw(exitTarget ? exitTarget->Rotation() : transform.Rotation());
    if (!exitTarget && !FindBlocker(exit, rotation, -ExitClearanceSlack)) return FinalizeStationExit();
    SetStationTarget(FindClearExit("station exit", motor.Position(), exit, rotation), rotation);
    _pendingStationExit = true;
    StartStationSnap();
}

void PlayerCharacter::StartStationSnap() {
    _stationSnapStartPosition = motor.Position();
    _stationSnapStartRotation = motor.Rotation();
    _stationSnapShare = 0;
    _isSnappingToStation = true;
    _stationTween.Cancel();
    _stationTween =
        StartTween(gameObject, stationSnapDuration, [this](float share) { _stationSnapShare = share; },
                   {.ease = stationSnapEase, .done = [this] {
                        _isSnappingToStation = false;
                        if (_pendingStationExit)
                            FinalizeStationExit();
                        else
                            motor.SetEnabled(false); // the seat holds the body from now on
                    }});
}

void PlayerCharacter::FinalizeStationExit() {
    _state.stance = Stance::Stand;
    _isSnappingToStation = _pendingStationExit = false;
    _stationTween.Cancel();
    SetSolving(true);
}

Quaternion PlayerCharacter::FlattenToYaw(Quaternion rotation) {
    for (Vector3 axis : {rotation.Forward(), rotation.Up()}) {
        axis.y = 0;
        if (axis.SqrLength() >= 1e-4f) return Quaternion::LookRotation(axis.Normalized());
    }
    return {};
}

// Between the two places, at head height, which is above any furniture.
static const Collider* FindWall(Vector3 from, Vector3 to) {
    static const uint32_t walls = Layers::Mask({"Default", "Ground", "Doors"});
    constexpr Vector3 head{0, 1.4f, 0};
    RaycastHit hit;
    bool isThere = Physics::Raycast(from + head, (to - from).Normalized(), hit, Distance(from, to), walls,
                                    Physics::Triggers::Ignore);
    return isThere ? hit.collider : nullptr;
}

// The place itself, or the first clear one with a floor on rings around it. Never behind a wall.
Vector3 PlayerCharacter::FindClearExit(const char* what, Vector3 from, Vector3 position,
                                       Quaternion rotation) {
    const Collider* blocker = FindBlocker(position, rotation, -ExitClearanceSlack);
    if (!blocker) blocker = FindWall(from, position);
    if (!blocker) return position;
    std::string place = fmt::format("[PlayerCharacter] {} at ({:.2f}, {:.2f}, {:.2f}) blocked by '{}', ",
                                    what, position.x, position.y, position.z, blocker->gameObject.name);

    for (float radius = ExitSearchStep; radius <= ExitSearchRadius + 0.001f; radius += ExitSearchStep)
        for (int i = 0; i < ExitSearchDirections; ++i) {
            float angle = float(i) * 2 * Pi / ExitSearchDirections;
            Vector3 spot = position + Vector3(Cos(angle), 0, Sin(angle)) * radius;
            if (FindBlocker(spot, rotation, -ExitClearanceSlack) || FindWall(from, spot)) continue;
            if (!Physics::Raycast(spot + Vector3(0, 0.5f, 0), {0, -1, 0}, 2,
                                  motor.collidableLayers & GroundLayers(), Physics::Triggers::Ignore))
                continue;
            LogInfo("{}moved {:.2f}m to a clear spot", place, radius);
            return spot;
        }
    bool isBehindWall = FindWall(from, position);
    LogWarning("{}nothing clear within {:.0f}m, {} anyway", place, ExitSearchRadius,
               isBehindWall ? "getting up" : "using it");
    return isBehindWall ? from : position;
}

// A body can get up wherever there is room to crouch.
Vector3 PlayerCharacter::FindClearRecoverySpot(Vector3 position, Quaternion rotation) {
    float height = motor.Capsule().Height();
    SetCapsuleHeight(crouchHeight);
    Vector3 lift = rotation.Up() * 0.01f;
    Vector3 spot = FindClearExit("ragdoll recovery", position + lift, position + lift, rotation) - lift;
    SetCapsuleHeight(height);
    return spot;
}
