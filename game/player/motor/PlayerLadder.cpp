/*
 * Ray and sphere queries around the motor's position decide when a character takes hold of a
 * ladder, how fast it climbs and when it lets go. DetectLadder stores what its rays found, and
 * ShouldEnter and ShouldExit judge those results with the latest input, so UpdateInput and
 * DetectLadder have to run before them. The stored ladder normal also sets the climbing rotation
 * and the direction of the look-ahead at the top.
 */
#include "game/player/motor/PlayerLadder.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/character/MotorController.h"
#include "game/notices/Tips.h"
#include "game/player/motor/GroundLayers.h"
#include "game/player/motor/Ladder.h"

COMPONENT_CLASS(PlayerLadder) {
    FIELDS(rayOriginHeight, handRayOriginHeight, rayDistance, groundCheckDistance, climbSpeed, climbResponse);
}

void PlayerLadder::DetectLadder(Vector3 motorPosition, Quaternion motorRotation) {
    Vector3 up = Vector3::Up();
    // On a ladder the rays follow its normal instead of the body, so a turn of the character does
    // not lose it.
    Vector3 direction = _isOnLadder && _currentLadder ? -_ladderNormal : motorRotation.Forward();

    Ladder* ladder = Ladder::Find(motorPosition + up * rayOriginHeight, direction, rayDistance);
    _ladderDetectedThisFrame = ladder;
    if (ladder) {
        _currentLadder = ladder;
        _ladderNormal = ladder->FaceNormal();
    }
    _ladderAtHandHeight = Ladder::Find(motorPosition + up * handRayOriginHeight, direction, rayDistance);

    constexpr float lift = 0.05f;
    _groundDetected = Physics::Raycast(motorPosition + up * lift, -up, groundCheckDistance + lift,
                                       GroundLayers(), Physics::Triggers::Ignore);
}

// Running players must push against it for a moment, as others just slide past or turn away.
bool PlayerLadder::ShouldEnter(bool runs, float deltaTime) {
    constexpr float Pressing = 0.3f; // seconds
    Vector3 way = (_lookRotation * Vector3(_moveInput.x, 0, _moveInput.y)).Normalized();
    // 0.3 accepts movement up to about 72 degrees off straight into the ladder.
    bool headsForIt = _currentLadder && _ladderDetectedThisFrame && Dot(way, -_ladderNormal) > 0.3f;
    _timeBeforeIt = headsForIt ? _timeBeforeIt + deltaTime : 0;
    return headsForIt && (!runs || _timeBeforeIt > Pressing);
}

bool PlayerLadder::ShouldExit() {
    if (_ladderDetectedThisFrame || _ladderAtHandHeight) {
        _exitedFromTop = false;
        return _groundDetected && _moveInput.y < 0; // steps off at the bottom
    }
    // Both rays missed. Without downward input this counts as leaving over the top.
    _exitedFromTop = _moveInput.y >= 0;
    return true;
}

Vector3 PlayerLadder::UpdateLadderVelocity(Vector3 motorPosition, Vector3 velocity, float deltaTime) const {
    float input = Abs(_moveInput.y) > 0.1f ? _moveInput.y : 0;
    // With climbSpeed 3, input 0.5 aims for a speed of 1.5. Sideways velocity is dropped.
    Vector3 climb(0, Lerp(velocity.y, climbSpeed * input, Approach(climbResponse, deltaTime)), 0);
    return climb.y > 0 && EndsInTheAir(motorPosition + climb * deltaTime) ? Vector3() : climb;
}

// Players who walked on there would leave the ladder at its top and fall down behind it. They stay, and can work.
bool PlayerLadder::EndsInTheAir(Vector3 motorPosition) const {
    constexpr float Behind = 1, Wide = 0.4f, Headroom = 1, Drop = 2; // of the floor, in metres
    Vector3 up = Vector3::Up(), inward = -_ladderNormal;
    for (float height : {rayOriginHeight, handRayOriginHeight})
        if (Ladder::Find(motorPosition + up * height, inward, rayDistance)) return false;
    RaycastHit floor;
    // The sphere's centre starts 1 above the position and sinks by 3, so it still finds a floor
    // about 2 below.
    return !Physics::SphereCast(motorPosition + up * Headroom + inward * Behind, Wide, -up, floor,
                                Headroom + Drop, FirmLayers(), Physics::Triggers::Ignore);
}

void PlayerLadder::OnMovementHit(const CharacterHit& hit) const {
    bool isCeiling = hit.normal.y < -0.7f && hit.collider->gameObject.Layer() == Layers::Default;
    if (_isOnLadder && isCeiling) Tips::Explain("Tip_LadderUnderFloor");
}

Quaternion PlayerLadder::GetLadderRotation() const {
    // Without its vertical part, the normal of a leaning ladder does not tilt the character.
    Vector3 inward(-_ladderNormal.x, 0, -_ladderNormal.z);
    return inward.SqrLength() < 0.001f ? Quaternion() : Quaternion::LookRotation(inward);
}
