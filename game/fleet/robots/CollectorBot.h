// The crew's robot on the ground. It fetches a loose bucket, drives from piece to piece until the bucket is full, sets
// it down for the drones or anyone who passes, and starts again. With nothing to do, it strolls around the egg, then
// goes to its pad and sleeps.
//
// The server does the thinking and steering. Clients receive its phase and its pose; CollectorBody shows them.
//
//     CollectorBot.cpp         its life cycle and commands
//     CollectorBot_Work.cpp    what it does in each phase
//     CollectorBot_Search.cpp  buckets and pieces within its reach
//     CollectorBot_Bucket.cpp  taking, holding and setting down a bucket
//     CollectorBot_Drive.cpp   steering, and the way home
//     CollectorBot_Lift.cpp    waiting for a drone, and hanging under it
#pragma once

#include "engine/objects/Listed.h"
#include "game/fleet/robots/CarryBlend.h"
#include "game/fleet/robots/FleetBot.h"
#include "game/fleet/robots/ProgressWatch.h"
#include "game/fleet/robots/TargetMemory.h"
#include "game/words/ResourceType.h"

#include <functional>
#include <optional>

class Bucket;
class Collider;
class NavigationAgent;
class ResourcePickup;

class CollectorBot : public FleetBot, public Listed<CollectorBot> { // listed on the server
    COMPONENT(CollectorBot, FleetBot);

public:
    enum class BotState : uint8_t {
        NeedBucket,
        GrabBucket,
        Collecting,
        DropBucket,
        AwaitingLift,
        Airlifted,
        Idle,
        Charging,
        Broken
    };

    static bool IsCarrying(uint32_t bucketNetId); // any of them, on any peer
    static void ServerShowWater(float surfaceY);  // they leave what is below it, and keep away from it
    static uint32_t DryGround();                  // the navigation areas that aren't flooded

    // On every peer
    bool IsAsleep() const { return _asleep || !IsPurchased(); }
    bool HasBucket() const { return _carriedBucketNetId != 0u; }
    bool HangsInTheAir() const { return _airlifted; }
    float TopSpeed() const { return _baseSpeed * SpeedFactor(); } // m/s

    // For drones, on the server: pieces that it can't drive to are collected from the air.
    bool WantsLift() const { return _phase == BotState::AwaitingLift; }
    bool IsSettledForLift() const;
    bool AirliftDone() const;
    bool TryGetLiftTarget(Vector3& point) const;
    float CollectRange() const { return collectRange; }
    bool ServerBeginAirlift();                                  // if false, it stays
    void ServerEndAirlift(Vector3 groundPoint, bool judgeLift); // judgeLift: a fruitless lift is a stall
    void ServerAbortAirlift();                                  // it falls to the ground below

    bool IsOperational() const override;
    bool IsActivelyWorking() const override;
    bool AtPad() const override;
    void ServerAbandonJobAndReturn() override;
    void ServerAbandonJobAndHalt() override;
    void ServerRecallHome(const std::string& reason) override;

protected:
    const char* PhaseKey() const override;
    const char* WhyIdleKey() const override;
    void Awake() override;
    void OnDestroy() override;
    void OnServerStart() override;
    void OnServerStop() override;
    void OnServerReload() override { ServerRecallHome("another world was loaded"); }
    void OnClientStart() override;
    void Update() override;
    void LateUpdate() override;

private:
    // Its work
    void SetState(BotState state);
    void Think();
    void NeedBucket();
    void GrabBucket();
    void Collect();
    void DropBucket();
    void Idle();
    void Charge();
    void LeaveWater();
    void GoIdle(std::string_view reason);
    void AskForBucket();
    void GoOn(); // after a pause
    bool ScanIsDue();
    bool PauseIsOver(); // before a bucket is taken or set down
    void UpdateSleep();
    RobotStatusLight::Status Status() const;

    // What there is to do
    Bucket* FindLooseBucket();
    bool IsTakeable(const Bucket& bucket) const;
    bool CanMakeUseOf(const Bucket& bucket) const;
    bool IsOffLimits(const ResourcePickup& pickup) const;
    bool IsInsideEgg(Vector3 position) const;
    static bool IsFlooded(Vector3 position);
    void KeepDry();
    void LeaveWhatIsBeyondWater();
    bool IsFreeFor(const Component& target) const; // not somebody else's, and not shelved
    bool IsDrivable(const ResourcePickup& pickup) const;
    using Accepts = std::function<bool(const ResourcePickup&)>;
    ResourcePickup* FindPickup(std::optional<ResourceType> type, const Accepts& accepts) const;
    ResourcePickup* FindReachablePickup() const;
    bool AnyPickupWaiting() const;
    bool IsInReach(const ResourcePickup& pickup) const;
    Vector3 ApproachPoint(const Component& target, float standoff) const;
    Vector3 PickWanderPoint() const;
    void RecordStall(const Component& target, std::string_view how);
    template <class T>
    void Pursue(Ref<T>& goal, T* next);

    // The lift
    ResourcePickup* FindUnreachablePickup() const;
    void AwaitLift();
    void CollectFromAir();
    void GiveUpLift(std::string_view why);
    void ChooseLiftStaging();
    std::optional<Vector3> FindLiftStaging(Vector3 near, float radius) const;
    bool HasLiftHeadroom(Vector3 place) const;
    bool IsStagingClear(Vector3 place) const;

    // The bucket
    void ServerTakeBucket(Bucket& bucket);
    void ServerReleaseBucket(bool restorePhysics);
    void HoldBucket();
    void ReleaseEverything();

    // The way
    void GoTo(Vector3 destination);
    void Halt();
    bool HasArrived() const;
    bool IsNearlyStopped() const;
    bool IsParked() const;
    bool CanDriveTo(Vector3 floor) const;
    bool HasStalled(Vector3 destination, float step, float seconds);
    void Steer();
    void Swerve();
    void SettleOnDock();
    void FaceTarget(Vector3 target);
    void DriveHome();
    void WatchOffMesh();
    Vector3 RecallSpot() const;

    void ApplyAirlifted();

    // Set by the template
    Ref<GameObject> bucketCarryPoint;
    float handoffDuration = 0.5f, bucketAttachDuration = 0.25f; // seconds
    float collectRange = 1.6f, collectReachVertical = 1.5f, collectInterval = 1.1f;
    float collectStandoff = 1, bucketStandoff = 0.9f, bucketGrabRange = 1.3f;
    float playerHandsOffSeconds = 45; // for this long, a bucket that a player held stays the player's
    std::vector<ResourceType> neverCollect{ResourceType::Dirt, ResourceType::Gravel, ResourceType::Stone};
    float eggClearance = 0.1f;
    float scanInterval = 0.7f;
    float stuckTimeout = 4, unreachableRetryDelay = 15;
    int maxStallsPerPickup = 3;
    float navSampleDistance = 2;
    float dockAfterIdle = 15, wanderRadius = 8, wanderEggDistance = 10;
    float homeTripStallSeconds = 20, offNavMeshRecallSeconds = 5, recallClearance = 1;
    float liftWaitSeconds = 30, liftStagingRadius = 20, liftHeadroom = 2.5f;
    float liftStagingArrive = 0.6f, liftStagingSpacing = 2.5f, liftSettledSpeed = 0.2f;
    float dockSettleSpeed = 0.4f, dockSettleTolerance = 0.02f;
    float swerveRadius = 1.1f;
    float turnInPlaceAngle = 40, maxTurnRate = 200, turnAcceleration = 500; // degrees and seconds
    float turnResponse = 0.25f;                                             // seconds
    Ref<GameObject> homeOverride; // the pad; if null, where it starts

    Sync<BotState> _phase{this, BotState::Idle};
    Sync<uint32_t> _carriedBucketNetId{this};
    Sync<float> _baseSpeed{this, 3.5f};
    Sync<bool> _asleep{this, true};
    Sync<bool> _lacksBucket{this}; // for the pieces lying around
    Sync<bool> _airlifted{this, &CollectorBot::ApplyAirlifted};

    Ref<NavigationAgent> _agent;
    std::vector<Ref<Collider>> _colliders;

    // On the server
    Vector3 _dockPoint; // in the middle of the pad; its home is the nearest place on the mesh
    float _homeYaw = 0;
    Ref<Bucket> _bucket, _pendingBucket; // the one it carries, and the one it is going for
    Ref<ResourcePickup> _target;
    CarryBlend _bucketBlend;
    TargetMemory _memory;
    ProgressWatch _approach, _way, _passage;
    float _scanTimer = 0, _collectTimer = 0, _pause = 0, _offNavMeshTimer = 0;
    double _idleSince = 0;
    std::string_view _lastIdleReason;
    float _yawRate = 0;                  // degrees a second
    std::optional<Vector3> _liftStaging; // where it waits for a drone
    double _liftWaitStarted = 0;
    Ref<ResourcePickup> _liftPickup; // the piece it was lifted for
    int _liftStartUnits = 0;
};
ENUM(CollectorBot::BotState);
