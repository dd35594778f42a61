// What comes out of the yolk. It finds its way out of the egg, runs around the facility in panic, and flees from
// players until one catches it. Put down near the oven or the exit, it walks in, and the story ends.
//
// Only the server runs its mind. The other peers receive its pose and gait, and animate it themselves.
//
//     Chicken.cpp            caught, carried, dropped; squawks and feathers
//     Chicken_Escape.cpp     out of the egg, and down to the floor
//     Chicken_Floor.cpp      wandering, fleeing, and walking into a place it is put down at
//     Chicken_Presence.cpp   how every peer shows it
//     Chicken_Scripted.cpp   what it does in the last scene
#pragma once

#include "engine/navigation/Navigation.h"
#include "game/creatures/chicken/ChickenDestination.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/INotForHands.h"

class Animator;
class NavigationAgent;
class WaypointTarget;

class Chicken : public HeldItem, public INotForHands {
    COMPONENT(Chicken, HeldItem);

public:
    enum class ChickenState : int32_t { Escaping, Wandering, SeekingCoop, Held, Landing, Scripted };
    ChickenState State() const { return _state; } // on the server

    bool DropsWithPhysics() const override { return false; } // it flies its own arc
    bool SavePersisted() const override { return false; }    // in the last save, the yolk is still whole
    bool CanPocket() const override { return false; }
    bool CanPlayerDrop() const override;
    bool RunsAway() const override { return _isRunning && _gait == Gait::Run; }
    void GetItemAttributes(std::vector<ItemAttribute>&) const override {}
    void OnPocketRefused() override;
    Tips::Tip WhyNot(const PlayerItemHolder&) const override {
        return {IsSlippery() ? "Tip_SpecimenPanics" : ""};
    }
    void OnPickUp() override;
    void OnDrop() override;

    // The last scene, on the server. Once the first of these is called, it does nothing on its own.
    void ServerHoldStill(Vector3 lookAt);
    void ServerRunTo(Vector3 target, float speed, std::function<void()> onArrived);
    void ServerCharge(Vector3 target, float speed, std::function<void()> onArrived);
    void ServerLeapTo(Vector3 target, float speed, float height, std::function<void()> onArrived);
    void PlayImpact(); // on this peer

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerReload() override;
    void OnClientStop() override;
    void OnDisable() override { _runSound.Stop(); }
    void Update() override;

private:
    enum class Gait : uint8_t { Stand, Walk, Run };
    enum class ChargeBeat : uint8_t { None, Charge, Impact, Leap };

    // The brain
    void Think();
    void Publish(); // what other peers must know about it
    bool IsPanicking() const;
    bool IsSlippery() const { return _isRunning && PickupLocked; } // on every peer: in its first panic
    void BecomeHostKinematic();
    void StopAgent();

    // Out of the egg
    void BeginEscape();
    std::vector<Vector3> PastWhoeverIsNear() const;
    void OnEscapePathReady(std::vector<Vector3> path);
    void TickEscape();
    void EnterDrop();
    std::optional<Vector3> FindFloor(Vector3 from) const;
    std::optional<Vector3> FindLandingPoint(Vector3 release, Vector3 aim) const;
    void BeginLanding(Vector3 target);
    void TickLanding();
    void FailsafeToFloor();

    // On the floor
    void EnterWander(Vector3 origin);
    void TickWander();
    void PickNewDestination();
    bool TrySetDestination(Vector3 point);
    bool HasReachedDestination() const;
    bool HasLostPath() const;
    bool IsStuck();
    std::optional<Vector3> NearestPlayer(float radius) const;
    void BeginFlee(Vector3 threat);
    IChickenDestination* FindCoopInRange() const;
    bool BeginSeekCoop(IChickenDestination& destination);
    void TickSeekCoop();
    void EnterCoop();
    void ReturnToWander();
    void Steer();

    // The last scene
    void EnterScripted();
    void TickScripted();
    void SetChargeBeat(ChargeBeat beat);
    void FaceTowards(Vector3 point);

    // What players see and hear
    void UpdateSquawks();
    void ServerSquawk();
    void SpawnFeathers(bool escape);
    void UpdateAnimator();
    void MarkLoose();
    void LeadHunters();
    void UpdateRunLoop();
    void UpdatePose();
    void UpdateChargePose();
    void RpcFeathers(bool escape) { SpawnFeathers(escape); }
    void RpcChargeBeat(ChargeBeat beat) { SetChargeBeat(beat); }

    // Set by the template. Metres, seconds, degrees.
    Ref<NavigationAgent> agent;
    Ref<Animator> animator; // on a child, which leans by itself
    Ref<WaypointTarget> catchWaypoint;
    float navSampleDistance = 3, initialPanicSeconds = 15;
    float escapeBodyRadius = 0.3f, escapeSpeed = 3.5f, escapeArriveDistance = 0.35f, escapeExitDistance = 2,
          escapeBob = 0.15f, escapeFailsafeTimeout = 12;
    float burstRadius = 3, burstSpeed = 4.5f; // out of the yolk, past anyone this close
    float landingSpeed = 7, landingArc = 0.5f, throwReachSeconds = 0.35f;
    float wanderStep = 10, maxTurnAngle = 70, maxWanderDistance = 20;
    int pathfindAttempts = 8;
    float repathDistance = 1.5f, stuckRepathTime = 1.25f;
    float runSpeed = 10, walkSpeed = 3, turnSpeed = 270, cornerSlowdown = 0.6f, acceleration = 25;
    float tiredSpeed = 3, tiringSeconds = 60; // of running; then people can get as close as to one caught before
    float fleeRadius = 7, calmFleeRadius = 3, fleeDistance = 8; // calm: once it has been caught
    float calmPauseChance = 0.5f;
    Vector2 calmPauseSeconds{1, 3};
    float coopApproachRange = 10, coopArriveDistance = 0.5f, coopSeekWindow = 10;
    float maxBankAngle = 20, turnRateForFullBank = 200, bankResponse = 8;
    float chargePitch = 20, chargeStretch = 1.15f, impactSquash = 0.55f, impactRecover = 0.35f;
    Sound runLoop, squawkSound, escapeScream;
    float runLoopFade = 0.12f, squawkGapMin = 3, squawkGapMax = 9;
    Ref<GameObject> escapeFeathers, squawkFeathers; // templates
    float squawkFeatherChance = 0.35f, featherHeight = 0.25f;

    Sync<bool> _isRunning{this}; // on its feet and free
    Sync<Gait> _gait{this};
    Sync<bool> _silent{this};

    // The server's
    ChickenState _state = ChickenState::Wandering;
    Vector3 _home;
    bool _everCaught = false, _panicStarted = false;
    double _panicUntil = 0, _droppedAt = -1e9;

    struct Escape {
        bool active = false, pathPending = false, screamPending = false;
        float elapsed = 0, bobPhase = 0;
        std::vector<Vector3> burst; // comes first
        std::vector<Vector3> path;
        size_t next = 0;
        Vector3 velocity;
    } _escape;
    struct Landing {
        Vector3 from, to;
        float t = 0, duration = 1;
    } _landing;

    bool _fleeing = false, _hasDestination = false;
    double _nextThreatCheck = 0, _fleeRepickAt = 0, _pauseUntil = 0;
    Vector3 _wanderDirection, _destination;
    float _hasRunFor = 0, _stuckFor = 0, _moveSpeed = 0, _travelSpeed = 0;
    Ref<IChickenDestination> _targetCoop; // no other chicken is heading there

    struct ScriptedRun {
        Vector3 target;
        float speed = 0, leapHeight = 0;
        std::function<void()> onArrived;
        Vector3 from, ground; // of a leap: where it began, and where its shadow is
    };
    std::optional<ScriptedRun> _scripted;
    float _squawkIn = 0;
    double _squawkBusyUntil = 0;

    // Every peer's
    bool _isMarked = false;
    double _nextLead = 0;
    float _shownSpeed = 0, _observedSpeed = 0;
    Vector3 _lastPlace;
    float _lastYaw = 0, _yawRate = 0, _bank = 0;
    Quaternion _modelRest;
    Vector3 _modelScale = Vector3::One(), _poseScale = Vector3::One();
    float _pivotHeight = 0, _posePitch = 0, _poseLastY = 0;
    ChargeBeat _chargeBeat = ChargeBeat::None;
    double _chargeBeatAt = 0;
    SoundHandle _runSound;
};
