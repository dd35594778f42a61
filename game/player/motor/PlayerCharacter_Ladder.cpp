// Climbing: grabbing a ladder, hanging in front of its middle, and the ways off it.
#include "engine/objects/GameObject.h"
#include "game/player/motor/Ladder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/motor/PlayerLadder.h"

// Players who jump off while climbing up would otherwise grab the ladder again at once.
constexpr float LadderJumpTime = 0.3f;

// Returns true while the character is on a ladder; nothing else moves it then.
bool PlayerCharacter::UpdateLadder(Vector3& velocity, float deltaTime) {
    _ladder->DetectLadder(motor.Position(), motor.Rotation());
    _timeSinceLadderJump += deltaTime;
    if (!_ladder->IsOnLadder() && _state.stance == Stance::Stand && _timeSinceLadderJump > LadderJumpTime &&
        _ladder->ShouldEnter(_requestedSprint || _pillForceSprint, deltaTime)) // even in the air
        EnterLadder(velocity);
    if (!_ladder->IsOnLadder() || _state.stance != Stance::Ladder) return false;

    Vector3 up = Vector3::Up(), normal = _ladder->LadderNormal();
    if (_requestedJump) {
        _requestedJump = false;
        ExitLadder(velocity);
        velocity = up * jumpSpeed + normal * ladderJumpAwayForce;
        _ungroundedDueToJump = true;
        _timeSinceLadderJump = 0;
    } else if (_ladder->ShouldExit()) {
        bool atTop = _ladder->ExitedFromTop();
        ExitLadder(velocity);
        if (atTop) velocity = up * ladderTopExitUpForce - normal * ladderTopExitForwardForce;
    } else {
        velocity = _ladder->UpdateLadderVelocity(motor.Position(), velocity, deltaTime);
        SnapToLadder(velocity, deltaTime);
        return true;
    }
    motor.ForceUnground();
    return true;
}

void PlayerCharacter::EnterLadder(Vector3& velocity) {
    _ladder->EnterLadder();
    _state.stance = Stance::Ladder;
    motor.ForceUnground();
    motor.solvesGround = false;
    velocity = {};
    _isSnappingToLadder = true;
    _numAirJumpsTaken = 0;
    _timeSinceUngrounded = 0;
    _ungroundedDueToJump = false;
    _state.jumped = false;
}

void PlayerCharacter::ExitLadder(Vector3& velocity) {
    _ladder->ExitLadder();
    _state.stance = Stance::Stand;
    motor.solvesGround = true;
    velocity = {};
}

// When something else takes control of the body: a seat, a fall, flying.
void PlayerCharacter::LetGoOfLadder() {
    if (_ladder && _ladder->IsOnLadder()) ExitLadder(motor.baseVelocity);
    _isSnappingToLadder = false;
}

// Glides to the ladder's middle, a fixed distance in front of its face.
void PlayerCharacter::SnapToLadder(Vector3& velocity, float deltaTime) {
    const Ladder* ladder = _ladder->CurrentLadder();
    if (!ladder) _isSnappingToLadder = false;
    if (!_isSnappingToLadder) return;
    Vector3 body = motor.Position();
    float height = ladder->transform.ToLocalPoint(body).y;
    Vector3 way = ladder->transform.ToWorldPoint({0, height, ladderStandoffDistance}) - body;
    way.y = 0;
    if (way.SqrLength() < 1e-4f)
        _isSnappingToLadder = false;
    else
        velocity += way * (Approach(ladderSnapSpeed, deltaTime) / deltaTime);
}
