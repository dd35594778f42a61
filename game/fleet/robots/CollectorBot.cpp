/*
 * Sets a collector up, gives it its turn in each frame, takes orders to give up a job, and tells
 * others what it is doing. Thinking, steering and holding the bucket happen on the server; a pure
 * client switches its navigation agent off. The status, the phase text and the checks for other
 * code are all read from _phase, together with purchase, breakage and sleep. Both orders to give
 * up release what the robot holds or pursues before they set the new phase.
 */
#include "game/fleet/robots/CollectorBot.h"

#include "engine/base/Log.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "game/fleet/robots/BotBattery.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

DESCRIBE_ENUM(CollectorBot::BotState, NeedBucket, GrabBucket, Collecting, DropBucket, AwaitingLift, Airlifted,
              Idle, Charging, Broken)
COMPONENT_CLASS(CollectorBot) {
    FIELDS(bucketCarryPoint, handoffDuration, bucketAttachDuration, collectRange, collectReachVertical,
           collectInterval, collectStandoff, bucketStandoff, bucketGrabRange, playerHandsOffSeconds,
           neverCollect, eggClearance, scanInterval, stuckTimeout, unreachableRetryDelay, maxStallsPerPickup,
           navSampleDistance, dockAfterIdle, wanderRadius, wanderEggDistance, homeTripStallSeconds,
           offNavMeshRecallSeconds, recallClearance, liftWaitSeconds, liftStagingRadius, liftHeadroom,
           liftStagingArrive, liftStagingSpacing, liftSettledSpeed, dockSettleSpeed, dockSettleTolerance,
           swerveRadius, turnInPlaceAngle, maxTurnRate, turnAcceleration, turnResponse, homeOverride);
}

// Holds collectors from Awake to OnDestroy, on clients too, while s_all has them only between
// OnServerStart and OnServerStop.
static PeerLocal<std::vector<CollectorBot*>> s_onThisPeer;

bool CollectorBot::IsCarrying(uint32_t bucketNetId) {
    // Id 0 is answered with false before any robot is looked at.
    return bucketNetId != 0 && std::ranges::any_of(*s_onThisPeer, [&](const CollectorBot* robot) {
               return robot->IsActive() && robot->_carriedBucketNetId == bucketNetId;
           });
}

// Life cycle

void CollectorBot::Awake() {
    Super::Awake();
    _agent = gameObject.Get<NavigationAgent>();
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true)) _colliders.push_back(collider);
    s_onThisPeer->push_back(this);
}

void CollectorBot::OnDestroy() { std::erase(*s_onThisPeer, this); }

// A robot starts on its pad, asleep.
void CollectorBot::OnServerStart() {
    Super::OnServerStart();
    // With a homeOverride, the pad may be somewhere other than where the robot spawned.
    const Transform& dock = homeOverride ? homeOverride->transform : transform;
    _dockPoint = dock.Position();
    _homeYaw = dock.EulerAngles().y;
    std::optional<Vector3> home = Navigation::Sample(_dockPoint, 2 * navSampleDistance);
    if (!home)
        LogWarning("[CollectorBot] '{}' spawned with no NavMesh within {}m", gameObject.name,
                   2 * navSampleDistance);
    // Without a mesh point nearby the dock itself serves, so AtPad has a place to measure from in
    // any case.
    _home = home.value_or(_dockPoint);

    // Uses the lowest byte of the id: 64 starts the timer at 64/256, a quarter of the interval.
    _scanTimer =
        scanInterval * float(uint8_t(InstanceId())) / 256; // so that they don't all search in the same frame
    // Backdated: at time 100 with dockAfterIdle 5, idling counts from 95, so that wait is already
    // over.
    _idleSince = Time::Now() - double(dockAfterIdle);
    _agent->SetEnabled(true);
    _agent->Warp(transform.Position()); // it woke up before the mesh was there
    _agent->updateRotation = false;
    _baseSpeed = _agent->speed;
    s_all->push_back(this);
}

void CollectorBot::OnServerStop() {
    std::erase(*s_all, this);
    ServerReleaseBucket(true);
    Super::OnServerStop();
}

void CollectorBot::OnClientStart() {
    Super::OnClientStart();
    // A client that joins while the robot is in the air gets its colliders switched off here.
    ApplyAirlifted();
    // A host is client and server at once, and its agent has to stay on.
    if (!IsServer()) _agent->SetEnabled(false);
}

void CollectorBot::ApplyAirlifted() {
    for (const auto& collider : _colliders)
        if (collider) collider->SetEnabled(!_airlifted);
}

void CollectorBot::Update() {
    if (!IsServer()) return;
    // Comes before the purchase check, so that an unsold robot still shows as Unpowered. It also
    // comes before Think, so a new phase shows one frame later.
    ServerShowStatus(Status());
    if (!IsPurchased()) return;
    Think();
    Steer();
    UpdateSleep();
}

void CollectorBot::LateUpdate() {
    // Done after the frame's updates, so that the bucket goes to where the robot is now and
    // doesn't trail behind.
    if (IsServer()) HoldBucket();
}

// Commands

bool CollectorBot::IsOperational() const {
    return IsPurchased() && _phase != BotState::Broken && !IsBroken();
}

// Airlifted counts as work, but AwaitingLift doesn't, nor do Idle, Charging and Broken.
bool CollectorBot::IsActivelyWorking() const {
    switch (_phase) {
    case BotState::NeedBucket:
    case BotState::GrabBucket:
    case BotState::Collecting:
    case BotState::DropBucket:
    case BotState::Airlifted: return true;
    default: return false;
    }
}

bool CollectorBot::AtPad() const { return Distance(transform.Position(), _home) <= bucketGrabRange; }

void CollectorBot::ServerAbandonJobAndReturn() {
    SERVER_ONLY();
    ReleaseEverything();
    // Charging leaves IsOperational as it was, whereas the Broken phase set by the halt below
    // makes it false.
    SetState(BotState::Charging);
}

void CollectorBot::ServerAbandonJobAndHalt() {
    SERVER_ONLY();
    ReleaseEverything();
    Halt();
    SetState(BotState::Broken);
}

void CollectorBot::ReleaseEverything() {
    // Has to come first, while _bucket is still held. Only a bucket with something in it that this
    // robot can't make use of is marked.
    if (_bucket && _bucket->CurrentUnits() > 0 && !CanMakeUseOf(*_bucket))
        RobotCargo::MarkAbandoned(*_bucket);
    // Pursuing null gives up the bucket and the piece it was after.
    Pursue<Bucket>(_pendingBucket, nullptr);
    Pursue<ResourcePickup>(_target, nullptr);
    ServerReleaseBucket(true);
}

// What it shows

RobotStatusLight::Status CollectorBot::Status() const {
    // The order sets what wins: an unsold robot is Unpowered whatever its phase, and sleep matters
    // only when it is neither broken nor charging. An awake robot in Idle or AwaitingLift
    // therefore shows as Working, although IsActivelyWorking says no.
    if (!IsPurchased()) return RobotStatusLight::Status::Unpowered;
    if (_phase == BotState::Broken) return RobotStatusLight::Status::Broken;
    if (_phase == BotState::Charging) return RobotStatusLight::Status::Charging;
    return _asleep ? RobotStatusLight::Status::Idle : RobotStatusLight::Status::Working;
}

const char* CollectorBot::PhaseKey() const {
    switch (_phase) {
    case BotState::NeedBucket: return "BotPhase_NeedBucket";
    case BotState::GrabBucket: return "BotPhase_GrabBucket";
    case BotState::Collecting: return "BotPhase_Collecting";
    case BotState::DropBucket: return "BotPhase_DropBucket";
    case BotState::AwaitingLift: return "BotPhase_AwaitingLift";
    case BotState::Airlifted: return "BotPhase_Airlifted";
    case BotState::Charging: return BotBattery::PhaseKey(_battery.Get());
    case BotState::Broken: return "BotPhase_Broken";
    // Only Idle gets here, and sleep tells resting from looking for work.
    default: return _asleep ? "BotPhase_Idle" : "BotPhase_LookingForWork";
    }
}

const char* CollectorBot::WhyIdleKey() const {
    // Null while the robot is awake, so callers have to test for it.
    if (!_asleep) return nullptr;
    return _lacksBucket ? "BotIdle_NoBucket" : "BotIdle_NoPieces";
}
