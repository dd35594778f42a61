// The crew's flying robot. It takes full buckets to the deposit machine, and holds collectors over pieces that they
// can't drive to. Between jobs it waits on its pad and charges.
//
// The server does the thinking and flying. Clients receive its phase and its pose; DroneBody shows them.
//
//     DeliveryDrone.cpp         its life cycle and commands
//     DeliveryDrone_Work.cpp    what it does in each phase
//     DeliveryDrone_Lift.cpp    the same with a collector
//     DeliveryDrone_Jobs.cpp    which job it takes, and where it may drop a bucket
//     DeliveryDrone_Flight.cpp  how it flies
#pragma once

#include "engine/objects/Listed.h"
#include "game/fleet/robots/CarryBlend.h"
#include "game/fleet/robots/FleetBot.h"
#include "game/fleet/robots/ProgressWatch.h"
#include "game/fleet/robots/TargetMemory.h"
#include "game/flight/FlightRoute.h"

#include <optional>

class Bucket;
class CollectorBot;
class DepositDropPoint;

class DeliveryDrone : public FleetBot, public Listed<DeliveryDrone> { // listed on the server
    COMPONENT(DeliveryDrone, FleetBot);

public:
    enum class DroneState : uint8_t {
        Landed,
        ToBucket,
        Grabbing,
        ToDeposit,
        Releasing,
        ToCollector,
        Airlifting,
        LandingCollector,
        ToHome,
        Charging,
        Broken
    };

    // For collectors, on the server.
    static bool AnyCanAnswerLift();
    static bool CanAirliftTo(Vector3 pickupPosition, float collectRange);
    static void ServerDropPassenger(const CollectorBot& robot); // it has been taken home

    // On every peer
    DroneState Phase() const { return _phase; }
    bool IsAirborne() const { return _airborne; }
    bool HasOpenGrippers() const { return _grippersOpen; }
    float TopSpeed() const { return maxSpeed * SpeedFactor(); } // m/s

    bool IsOperational() const override;
    bool IsActivelyWorking() const override;
    bool AtPad() const override;
    void ServerAbandonJobAndReturn() override;
    void ServerAbandonJobAndHalt() override;
    void ServerRecallHome(const std::string& reason) override;

protected:
    const char* PhaseKey() const override;
    const char* WhyIdleKey() const override;
    void OnServerStart() override;
    void OnServerStop() override;
    void OnServerReload() override { ServerRecallHome("another world was loaded"); }
    void Update() override;
    void LateUpdate() override;

private:
    // What happens after it has set a collector down
    enum class AfterLanding { ResumeWork, Charge, Halt };

    // Its work
    void SetState(DroneState state);
    void Think();
    void Land();
    void FlyToBucket();
    void Grab();
    void FlyToDeposit();
    void Release();
    void GoHome();
    void Charge();
    void StayBroken();
    void RestAtPad();
    void AbortJob(std::string_view reason);
    static bool IsHaulable(const Bucket& bucket);
    bool IsGone(const Bucket& bucket) const; // or has become somebody else's
    void PickUp(Bucket& bucket);
    void ReleaseCarried();
    void ReleaseEverything();
    bool StepIsOver(); // of taking or letting go
    RobotStatusLight::Status Status() const;

    // With a collector
    void FlyToCollector();
    void Airlift();
    void LandCollector();
    void BeginSetDown(AfterLanding then);
    void AbortLift(std::string_view reason);
    void DropCollector();
    Vector3 SetDownPoint() const;

    // Jobs
    bool TryTakeJob();
    bool TryTakeLiftJob();
    bool HasRoomAtMachine() const;
    Bucket* FindFullBucket() const;
    void TellWhyIdle();
    bool CanAnswerLift() const;
    bool TryClaimDropPoint();
    DepositDropPoint* PickDropPoint() const;
    int LoadAt(const DepositDropPoint& point) const;
    bool IsDropPointFree(const DepositDropPoint& point) const;
    void ReleaseDropPoint();
    Vector3 HoldingPoint() const;

    // Flight
    bool Fly(Vector3 destination); // one frame of flight; true on arrival
    void Plan(Vector3 destination);
    void Hover(Vector3 place);
    void TrackPoint(Vector3 place);
    void WatchProgress(float remaining);
    Vector3 Separation() const;
    Vector3 WayOut(Vector3 destination) const;
    void TurnTo(float yaw);
    void FaceTravel(float runAhead);
    Vector3 LiftOffset() const;   // from a collector it carries to the drone
    Vector3 BucketOffset() const; // the same for a bucket
    float ClearanceNeeded() const;

    // Set by the template
    Ref<GameObject> carryPoint, botCarryPoint;
    float maxSpeed = 5, acceleration = 8, botCarrySpeedScale = 0.6f;
    float arriveDistance = 0.25f, settleSnapRange = 1.5f;
    float followSmoothing = 0.35f, leaderLeash = 2.5f;
    float repathSafetyInterval = 8, repathMoveTolerance = 1;
    float yawSpeed = 220, yawSmoothing = 0.25f, yawMinSpeed = 0.15f, faceMinRun = 2;
    float separationRadius = 3, separationPush = 1.5f, separationMax = 2.5f;
    float stuckTimeout = 12, unreachableRetryDelay = 60, jobScanInterval = 2;
    float grabHoverHeight = 1.2f, gripperDuration = 0.35f, attachDuration = 0.25f;
    float carriedBotClearance = 0.6f, carriedBucketClearance = 0.35f;
    float botApproachHeight = 2.5f, botDescentTimeout = 6, botSetDownSpacing = 1.5f, navSampleDistance = 12;
    float airliftReachFraction = 0.5f, airliftHoldTimeout = 12, airliftScanInterval = 0.5f;
    float dropQueueRadius = 6, dropQueueHeight = 2, dropPointClaimTimeout = 30, depositExclusionRadius = 4;
    Ref<GameObject> homePad; // if null, where it starts

    Sync<DroneState> _phase{this};
    Sync<bool> _airborne{this};
    Sync<bool> _grippersOpen{this};
    Sync<bool> _lacksRoom{this}; // at the machine, for another bucket

    // On the server
    float _homeYaw = 0;
    bool _isHome = false; // since it went there to charge or because it broke
    AfterLanding _afterLanding = AfterLanding::ResumeWork;
    Ref<Bucket> _target, _carried; // the one it is going for, and the one it has
    Ref<CollectorBot> _liftTarget, _carriedBot;
    TargetMemory _memory; // buckets that it couldn't deliver
    CarryBlend _blend;
    Ref<DepositDropPoint> _dropPoint; // reserved, or waited for
    Vector3 _holdPoint, _workPoint;
    float _scanTimer = 0, _stepTimer = 0;
    int _step = 0;
    double _holdStarted = 0;
    std::string _lastIdleReason;

    FlightRoute _route;
    std::optional<Vector3> _destination, _lastOpenPlace;
    int _pathVersion = -1;
    float _repathTimer = 0, _noRouteSeconds = 0;
    ProgressWatch _progress;
    Vector3 _velocity;
    float _yawVelocity = 0;
    std::optional<Vector3> _facePoint;
};
ENUM(DeliveryDrone::DroneState);
