#include "game/player/motor/PlayerCharacter.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/items/HeldItem.h"
#include "game/player/motor/PlayerLadder.h"
#include "game/player/motor/TetherRope.h"

#include <algorithm>

COMPONENT_CLASS(PlayerCharacter) {
    FIELDS(walkSpeed, sprintSpeed, crouchSpeed, walkResponse, crouchResponse, strafeSpeedMultiplier,
           backwardsSpeedMultiplier, airSpeed, airAcceleration, jumpSpeed, airJumpSpeed, numAirJumpsAllowed,
           coyoteTime, gravity, jumpSustainGravity, terminalVelocity, standHeight, crouchHeight,
           ladderJumpAwayForce, ladderTopExitForwardForce, ladderTopExitUpForce, ladderStandoffDistance,
           ladderSnapSpeed, stationSnapDuration, stationSnapEase);
    type.Requires<CharacterMotor>();
}

constexpr float FlySpeed = 12, FlySprintMultiplier = 2.5f;

PlayerCharacter::PlayerCharacter() : motor(*gameObject.Get<CharacterMotor>()) {}

void PlayerCharacter::Awake() {
    motor.controller = this;
    motor.SetEnabled(false); // until its owner is known
    _model = gameObject.GetInChildren<PlayerCharacterModel>(true);
    _ladder = gameObject.Get<PlayerLadder>();
}

void PlayerCharacter::Init(bool isOwned) {
    _isOwner = isOwned;
    gameObject.SetActive(true);
    _state.stance = Stance::Stand;
    _lastState = _state;
    SetCapsuleHeight(standHeight);
    motor.SetEnabled(isOwned);
    if (_model) _model->Init(isOwned);
}

// Input

void PlayerCharacter::UpdateInput(const CharacterInput& input) {
    _requestedRotation = input.rotation;
    _rawMoveInput = input.move;
    _requestedMovement = Heading() * ClampLength(Vector3(input.move.x, 0, input.move.y), 1);

    // A press waits for the next step. Limp or seated players don't jump when they get up.
    bool canJump = _state.stance != Stance::Ragdoll && _state.stance != Stance::Station;
    if (input.jump && !_requestedJump) _timeSinceJumpRequest = 0;
    _requestedJump = (_requestedJump || input.jump) && canJump;
    _requestedSustainedJump = input.jumpSustain;
    _requestedSprint = input.sprint;
    _requestedCrouch = input.crouch;
    if (_ladder) _ladder->UpdateInput(input.move, input.rotation);
}

// The view direction without the tilt, as looking up or down doesn't change which way players walk.
Quaternion PlayerCharacter::Heading() const {
    return Quaternion::LookRotation(Cross(_requestedRotation.Right(), motor.Up()), motor.Up());
}

bool PlayerCharacter::IsSprinting() const {
    return (_requestedSprint || _pillForceSprint) && _state.stance == Stance::Stand && _rawMoveInput.y >= 0 &&
           _rawMoveInput.SqrLength() > 0.01f && _state.grounded;
}

void PlayerCharacter::SetPillModifiers(float jumpMultiplier, float sprintMultiplier, bool forceSprint) {
    _pillJumpMultiplier = jumpMultiplier;
    _pillSprintMultiplier = sprintMultiplier;
    _pillForceSprint = forceSprint;
}

// The physics step, in the motor's order

void PlayerCharacter::BeforeCharacterUpdate(float) { _tempState = _state; }

void PlayerCharacter::PostGroundingUpdate(float) {
    if (motor.Ground().isStable) _numAirJumpsTaken = 0;
}

void PlayerCharacter::UpdateRotation(Quaternion& rotation, float deltaTime) {
    if (_rotationLocked) return;
    if (_state.stance == Stance::Ladder && _ladder && _ladder->IsOnLadder()) {
        Quaternion facing = _ladder->GetLadderRotation();
        rotation =
            _isSnappingToLadder ? Slerp(rotation, facing, Approach(ladderSnapSpeed, deltaTime)) : facing;
    } else if (_state.stance == Stance::Station) {
        rotation = _isSnappingToStation
                       ? SlerpUnclamped(_stationSnapStartRotation, _stationSnapRotation, _stationSnapShare)
                       : _stationSnapRotation;
    } else {
        Vector3 forward = ProjectOnPlane(_requestedRotation.Forward(), motor.Up());
        if (forward.SqrLength() >= 1e-10f) rotation = Quaternion::LookRotation(forward, motor.Up());
    }
}

void PlayerCharacter::UpdateVelocity(Vector3& velocity, float deltaTime) {
    _state.acceleration = {};
    if (_state.stance == Stance::Station) {
        Vector3 place = Lerp(_stationSnapStartPosition, _stationSnapTarget, _stationSnapShare);
        velocity = _isSnappingToStation ? (place - motor.Position()) / deltaTime : Vector3();
        return;
    }
    if (_state.stance == Stance::Ragdoll) {
        velocity = {};
        return;
    }
    if (_flyMode) return Fly(velocity);

    velocity += _requestedForce;
    _requestedForce = {};
    if (_ladder && UpdateLadder(velocity, deltaTime)) return;
    if (motor.Ground().isStable)
        MoveOnGround(velocity, deltaTime);
    else
        MoveInAir(velocity, deltaTime);
    Jump(velocity, deltaTime);
    if (_tether) PullBack(velocity, deltaTime);
}

void PlayerCharacter::MoveOnGround(Vector3& velocity, float deltaTime) {
    _timeSinceUngrounded = 0;
    _ungroundedDueToJump = false;
    _stoodAt = motor.Position().y;
    bool crouches = _state.stance == Stance::Crouch;
    if (_state.stance != Stance::Stand && !crouches) return;

    float speed = IsSprinting() ? sprintSpeed * _pillSprintMultiplier : crouches ? crouchSpeed : walkSpeed;
    Vector3 move = motor.DirectionTangentToSurface(_requestedMovement, motor.Ground().normal) *
                   _requestedMovement.Length();
    if (move.SqrLength() > 0.001f) {
        // Slower sideways, and even slower backwards.
        float ahead = Dot(move.Normalized(), Heading().Forward());
        speed *= Lerp(strafeSpeedMultiplier, ahead >= 0 ? 1 : backwardsSpeedMultiplier, Abs(ahead));
    }
    Vector3 before = velocity;
    velocity = Lerp(velocity, move * speed, Approach(crouches ? crouchResponse : walkResponse, deltaTime));
    _state.acceleration = (velocity - before) / deltaTime;
}

void PlayerCharacter::MoveInAir(Vector3& velocity, float deltaTime) {
    _timeSinceUngrounded += deltaTime;
    Vector3 up = motor.Up();
    if (_requestedMovement != Vector3()) {
        Vector3 planar = ProjectOnPlane(velocity, up);
        Vector3 add = ProjectOnPlane(_requestedMovement, up) * _requestedMovement.Length() * airAcceleration *
                      deltaTime;
        // Faster movement can be steered, but not sped up.
        if (planar.Length() < airSpeed)
            add = ClampLength(planar + add, airSpeed) - planar;
        else if (Dot(planar, add) > 0)
            add = ProjectOnPlane(add, planar.Normalized());
        // Players can't push themselves up a slope that is too steep to stand on.
        if (motor.Ground().foundAny && Dot(velocity + add, add) > 0)
            add = ProjectOnPlane(add, Cross(up, Cross(up, motor.Ground().normal)).Normalized());
        velocity += add;
    }
    float rise = Dot(velocity, up);
    float pull = _requestedSustainedJump && rise > 0 ? gravity * jumpSustainGravity : gravity;
    if (rise > -terminalVelocity) velocity += up * pull * deltaTime;
}

void PlayerCharacter::Jump(Vector3& velocity, float deltaTime) {
    if (!_requestedJump) {
        _state.jumped = false;
        return;
    }
    bool grounded = motor.Ground().isStable || (_timeSinceUngrounded < coyoteTime && !_ungroundedDueToJump);
    if (!grounded && _numAirJumpsTaken >= numAirJumpsAllowed) {
        // It can still count if the character lands soon.
        _timeSinceJumpRequest += deltaTime;
        _requestedJump = _timeSinceJumpRequest < coyoteTime;
        return;
    }
    _requestedJump = false;
    if (grounded)
        _state.jumped = true;
    else
        ++_numAirJumpsTaken;
    motor.ForceUnground();
    _ungroundedDueToJump = true;
    Vector3 up = motor.Up();
    float rise = Dot(velocity, up);
    velocity += up * (Max(rise, _pillJumpMultiplier * (grounded ? jumpSpeed : airJumpSpeed)) - rise);
    Jumped.Raise();
}

// A stretched cord pulls back, and removes speed that leads farther away.
void PlayerCharacter::PullBack(Vector3& velocity, float deltaTime) {
    Vector3 end = _tether->origin ? _tether->origin->transform.Position() : motor.Position();
    bool bends = _tether->rope && _tether->rope->WrapCount() > 0;
    Vector3 way = end - (bends ? _tether->rope->GetSwingPivot() : _tether->anchor);
    float length = bends ? _tether->rope->GetRopeLength() : way.Length();
    float stretch = length - _tether->radius;
    _tether->isTaut = stretch > 0 && length > 0;
    if (!_tether->isTaut) return;
    Vector3 outward = way.Normalized();
    velocity -= outward * stretch * _tether->spring * deltaTime;
    float speed = Max(Dot(outward, velocity), 0);
    velocity -= outward * Min(speed, stretch * _tether->damping * deltaTime);
}

void PlayerCharacter::SetTether(Vector3 anchor, float radius, const Transform* origin, float spring,
                                float damping, const TetherRope* rope) {
    _tether = Tether{anchor, radius, spring, damping, origin ? &origin->gameObject : nullptr, rope};
}

void PlayerCharacter::Fly(Vector3& velocity) {
    Vector3 way = _requestedRotation * Vector3(_rawMoveInput.x, 0, _rawMoveInput.y);
    Vector3 move = ClampLength(way, 1) + Vector3(0, _requestedSustainedJump ? 1 : 0, 0);
    velocity = ClampLength(move, 1) * FlySpeed * (_requestedSprint ? FlySprintMultiplier : 1);
}

void PlayerCharacter::AfterCharacterUpdate(float deltaTime) {
    // Stands up as soon as there is room.
    if (!_flyMode && (_state.stance == Stance::Stand || _state.stance == Stance::Crouch)) {
        if (_requestedCrouch)
            _state.stance = Stance::Crouch;
        else if (_state.stance == Stance::Crouch && HasStandingRoom())
            _state.stance = Stance::Stand;
        SetCapsuleHeight(_state.stance == Stance::Crouch ? crouchHeight : standHeight);
    }
    // Limits the requested acceleration to what the previous step actually achieved.
    float change = Distance(_state.velocity, _lastState.velocity) / deltaTime;
    _state.acceleration = ClampLength(_state.acceleration, change);
    _state.grounded = motor.Ground().isStable;
    _state.velocity = motor.Velocity();
    _state.ownVelocity = motor.baseVelocity;
    _lastState = _tempState;
}

bool PlayerCharacter::IsColliderValidForCollisions(Collider& collider) {
    if (std::ranges::find(_ignoredColliders, &collider) != _ignoredColliders.end()) return false;
    if (!IsMovedByOthers(collider) && !FliesPast(collider)) return true;
    constexpr float Underfoot = 0.02f; // players can stand on all of it
    return collider.GetBounds().max.y <= motor.Position().y + Underfoot;
}

// Players push loose things only on the peer that moves them. Elsewhere they walk through them, and see them give way
// a moment later. On every peer, they walk through what a robot carries.
bool PlayerCharacter::IsMovedByOthers(const Collider& collider) const {
    const Rigidbody* body = collider.Body();
    const auto* item = body ? body->gameObject.Get<HeldItem>() : nullptr;
    return item && item->IsFree() && item->DropsWithPhysics() && !item->HeldInPlace() &&
           body->IsKinematic() && body->mass < motor.mass / 2;
}

// Robots in the air would push aside whoever stands or jumps where they work.
bool PlayerCharacter::FliesPast(const Collider& collider) const {
    constexpr float Knees = 0.5f;
    static const int robots = Layers::Number("Robot");
    return collider.gameObject.Layer() == robots && collider.GetBounds().min.y > _stoodAt + Knees;
}

void PlayerCharacter::OnMovementHit(const CharacterHit& hit) {
    _state.acceleration = ProjectOnPlane(_state.acceleration, hit.normal);
    if (_ladder) _ladder->OnMovementHit(hit);
}

// Position, and who controls it

Transform& PlayerCharacter::GetCameraTarget() const { return _model->GetHeadBone(); }

Collider* PlayerCharacter::GroundedCollider() const {
    return motor.Ground().isStable ? motor.Ground().collider.Get() : nullptr;
}

void PlayerCharacter::SetPosition(Vector3 position, bool killVelocity) {
    motor.Place(position);
    if (killVelocity) motor.baseVelocity = {};
}

void PlayerCharacter::SetPositionAndRotation(Vector3 position, Quaternion rotation, bool killVelocity) {
    LetGoOfLadder();
    motor.Place(position, rotation);
    _requestedRotation = rotation;
    _isSnappingToStation = false;
    if (killVelocity) motor.baseVelocity = {};
}

void PlayerCharacter::SetSolving(bool on) {
    motor.SetCapsuleCollisions(on);
    motor.solvesMovement = motor.solvesGround = on;
}

void PlayerCharacter::SetFlyMode(bool on) {
    if (_flyMode == on) return;
    _flyMode = on;
    if (on) {
        LetGoOfLadder();
        _state.stance = Stance::Stand;
        motor.ForceUnground();
    }
    SetSolving(!on);
}

void PlayerCharacter::SetRagdoll() {
    LetGoOfLadder();
    if (_state.stance == Stance::Station) FinalizeStationExit(); // it falls on its way out of the seat
    _state.stance = Stance::Ragdoll;
    _requestedJump = false;
    motor.baseVelocity = {};
}

void PlayerCharacter::ClearRagdoll() { _state.stance = HasStandingRoom() ? Stance::Stand : Stance::Crouch; }

void PlayerCharacter::SetRagdollPhysics(bool ragdolled) {
    motor.Capsule().SetEnabled(!ragdolled);
    motor.SetEnabled(!ragdolled && _isOwner);
}
