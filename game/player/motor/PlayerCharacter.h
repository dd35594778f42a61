// Moves a player's body: walking, crouching, jumping, falling, ladders, and the way into and out of seats.
//
// It is the controller of a CharacterMotor on the same object. Only the owner's motor runs; elsewhere the capsule
// follows the object and has the same height as the owner's.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Tween.h"
#include "engine/physics/character/CharacterMotor.h"
#include "game/player/motor/CharacterState.h"

#include <string_view>

class PlayerCharacterModel;
class PlayerLadder;
class TetherRope;

class PlayerCharacter : public Component, public MotorController {
    COMPONENT(PlayerCharacter, Component);

public:
    // On the ground. Responses are how fast the speed follows, in 1/s.
    float walkSpeed = 3.5f, sprintSpeed = 6, crouchSpeed = 1.8f;
    float walkResponse = 12, crouchResponse = 10;
    float strafeSpeedMultiplier = 0.9f, backwardsSpeedMultiplier = 0.75f;
    // In the air.
    float airSpeed = 4, airAcceleration = 20;
    float jumpSpeed = 5.5f, airJumpSpeed = 5.5f;
    int numAirJumpsAllowed = 0;
    float coyoteTime = 0.15f; // how long after the edge, or before landing, a jump still counts
    float gravity = -15;
    float jumpSustainGravity = 0.85f; // the fraction of gravity while rising with the button held
    float terminalVelocity = 40;

    float standHeight = 1.8f, crouchHeight = 1.1f;

    float ladderJumpAwayForce = 3, ladderTopExitForwardForce = 3, ladderTopExitUpForce = 3;
    float ladderStandoffDistance = 0.45f, ladderSnapSpeed = 10;

    float stationSnapDuration = 0.35f;
    Ease stationSnapEase = Ease::OutCubic;

    Event<> Jumped;

    void Init(bool isOwned);
    void UpdateInput(const CharacterInput& input);
    void ApplyRemoteStance(Stance stance);

    const CharacterState& GetState() const { return _state; }
    const CharacterState& GetLastState() const { return _lastState; }
    bool IsCrouching() const; // on every peer
    bool IsSprinting() const;
    bool IsOwner() const { return _isOwner; }
    Vector3 GetVelocity() const { return motor.Velocity(); }
    PlayerCharacterModel* GetModel() const { return _model.Get(); }
    PlayerLadder* GetLadder() const { return _ladder.Get(); }
    Transform& GetCameraTarget() const; // the head
    uint32_t CollidableLayers() const { return motor.collidableLayers; }
    Collider* GroundedCollider() const; // what it is standing on, or null
    // The point on the capsule's axis nearest to this one. Empty while the capsule doesn't stop anything.
    std::optional<Vector3> GetCapsuleAxisPoint(Vector3 point) const;

    bool IsMotorEnabled() const { return motor.IsEnabled(); }
    void SetMotorEnabled(bool enabled) { motor.SetEnabled(enabled); }
    void SetPosition(Vector3 position, bool killVelocity);
    void SetPositionAndRotation(Vector3 position, Quaternion rotation, bool killVelocity);
    void LockRotation() { _rotationLocked = true; }
    void UnlockRotation() { _rotationLocked = false; }

    void RequestForce(Vector3 force) { _requestedForce = force; } // a change of velocity, in the next step
    void SetPillModifiers(float jumpMultiplier, float sprintMultiplier, bool forceSprint);
    void IgnoreCollider(Collider* collider, bool ignore);
    void SetCapsuleLayer(std::string_view layerName); // empty: back to its own

    void SetRagdoll();   // the ragdoll takes over
    void ClearRagdoll(); // on its feet again, or crouching if there isn't enough room
    void SetRagdollPhysics(bool ragdolled);

    // Held back by an elastic cord: `origin` (null: the character) stays within the radius around the anchor.
    void SetTether(Vector3 anchor, float radius, const Transform* origin, float spring, float damping,
                   const TetherRope* rope);
    void ClearTether() { _tether.reset(); }
    bool IsTetherTaut() const { return _tether && _tether->isTaut; }

    bool FlyMode() const { return _flyMode; }
    void SetFlyMode(bool on);

    // A seat or another place that holds the player. Leaving leads to the exit, or to a clear spot near it.
    void EnterStation(Vector3 seatPosition, Quaternion seatRotation);
    void SetStationTarget(Vector3 seatPosition, Quaternion seatRotation);
    void ExitStation(const Transform* exitTarget);
    bool IsSnappingToStation() const { return _isSnappingToStation; }
    Vector3 FindClearRecoverySpot(Vector3 position, Quaternion rotation);
    struct WayOn {
        Vector3 place;
        enum { Crouching, Jumping, Widening } by;
    };
    // Where the player would get by doing more than walking against an obstacle. Empty if there is none, or it won't
    // help.
    std::optional<WayOn> FindWayOn();
    static Quaternion FlattenToYaw(Quaternion rotation);

    PlayerCharacter();

protected:
    void Awake() override;

    void BeforeCharacterUpdate(float deltaTime) override;
    void PostGroundingUpdate(float deltaTime) override;
    void UpdateRotation(Quaternion& currentRotation, float deltaTime) override;
    void UpdateVelocity(Vector3& currentVelocity, float deltaTime) override;
    void AfterCharacterUpdate(float deltaTime) override;
    bool IsColliderValidForCollisions(Collider& collider) override;
    void OnMovementHit(const CharacterHit& hit) override;

private:
    bool IsMovedByOthers(const Collider& collider) const;
    bool FliesPast(const Collider& collider) const;
    Quaternion Heading() const;
    void MoveOnGround(Vector3& velocity, float deltaTime);
    void MoveInAir(Vector3& velocity, float deltaTime);
    void Jump(Vector3& velocity, float deltaTime);
    void PullBack(Vector3& velocity, float deltaTime);
    void Fly(Vector3& velocity);

    bool UpdateLadder(Vector3& velocity, float deltaTime);
    void EnterLadder(Vector3& velocity);
    void ExitLadder(Vector3& velocity);
    void LetGoOfLadder();
    void SnapToLadder(Vector3& velocity, float deltaTime);

    void SetSolving(bool on);
    void StartStationSnap();
    void FinalizeStationExit();
    Vector3 FindClearExit(const char* what, Vector3 from, Vector3 position, Quaternion rotation);

    void SetCapsuleHeight(float height);
    bool HasRoom(Vector3 position, float height);
    bool HasStandingRoom() { return HasRoom(motor.Position(), standHeight); }
    Collider* FindBlocker(Vector3 position, Quaternion rotation, float inflation) const;

    CharacterMotor& motor;
    Ref<PlayerCharacterModel> _model;
    Ref<PlayerLadder> _ladder;
    bool _isOwner = false;

    Stance _remoteStance = Stance::Stand; // as sent by the owner
    CharacterState _state;
    CharacterState _tempState; // at the start of this step
    CharacterState _lastState; // at the start of the previous one

    // Input, kept until a step uses it.
    Quaternion _requestedRotation;
    Vector3 _requestedMovement; // in world space
    Vector2 _rawMoveInput;
    bool _requestedJump = false, _requestedSustainedJump = false;
    bool _requestedSprint = false, _requestedCrouch = false;
    Vector3 _requestedForce;

    float _timeSinceUngrounded = 0, _timeSinceJumpRequest = 0;
    bool _ungroundedDueToJump = false;
    float _stoodAt = 0; // height
    int _numAirJumpsTaken = 0;

    float _pillJumpMultiplier = 1, _pillSprintMultiplier = 1;
    bool _pillForceSprint = false;

    struct Tether {
        Vector3 anchor;
        float radius, spring, damping;
        Ref<GameObject> origin;
        Ref<const TetherRope> rope;
        bool isTaut = false;
    };
    std::optional<Tether> _tether;

    bool _rotationLocked = false;
    bool _flyMode = false;
    std::vector<Ref<Collider>> _ignoredColliders;
    int _ownLayer = -1; // while the capsule is on another one

    bool _isSnappingToLadder = false;
    float _timeSinceLadderJump = 1;

    bool _isSnappingToStation = false, _pendingStationExit = false;
    Vector3 _stationSnapStartPosition, _stationSnapTarget;
    Quaternion _stationSnapStartRotation, _stationSnapRotation;
    float _stationSnapShare = 0; // of the way
    Tween _stationTween;
};
