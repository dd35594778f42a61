// What the robot does, phase by phase.
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/RobotCargo.h"
#include "game/player/PlayerController.h"
#include "game/tools/Bucket.h"

void CollectorBot::SetState(BotState state) {
    if (state == BotState::Charging) _commuting = true;
    _phase = state;
    _pause = 0;
    _approach.Reset();
    _way.Reset();
    _liftStaging = std::nullopt;
    if (state != BotState::Collecting) Pursue<ResourcePickup>(_target, nullptr);
}

void CollectorBot::Think() {
    if (_airlifted) return CollectFromAir();
    if (!_agent) return;
    if (!_agent->IsOnMesh()) return WatchOffMesh();
    _offNavMeshTimer = 0;
    if (_phase == BotState::Broken && IsBroken()) return Halt();
    KeepDry();
    if (!BatteryAllowsWork()) return Charge();
    if (_phase == BotState::Broken || _phase == BotState::Charging) GoOn();
    if (IsFlooded(transform.Position())) return LeaveWater();
    if (!_bucket && (_phase == BotState::Collecting || _phase == BotState::DropBucket))
        SetState(BotState::NeedBucket); // somebody has taken it
    if (_pendingBucket || _target) LeaveWhatIsBeyondWater();

    switch (_phase) {
    case BotState::NeedBucket: return NeedBucket();
    case BotState::GrabBucket: return GrabBucket();
    case BotState::Collecting: return Collect();
    case BotState::DropBucket: return DropBucket();
    case BotState::AwaitingLift: return AwaitLift();
    default: return Idle();
    }
}

bool CollectorBot::ScanIsDue() {
    if ((_scanTimer -= Time::Delta()) > 0) return false;
    _scanTimer = scanInterval;
    return true;
}

bool CollectorBot::PauseIsOver() { return (_pause += Time::Delta()) >= handoffDuration; }

void CollectorBot::GoOn() {
    SetState(!_bucket            ? BotState::NeedBucket
             : _bucket->IsFull() ? BotState::DropBucket
                                 : BotState::Collecting);
}

// Fetching a bucket

void CollectorBot::NeedBucket() {
    if (_bucket) return GoOn();
    if (_pendingBucket) {
        float distance = Distance(transform.Position(), _pendingBucket->transform.Position());
        if (distance <= bucketGrabRange && (HasArrived() || IsNearlyStopped()))
            return SetState(BotState::GrabBucket);
        if (HasStalled(_pendingBucket->transform.Position(), 0.05f, stuckTimeout)) {
            Tell(fmt::format("couldn't reach '{}'", _pendingBucket->gameObject.name));
            _memory.Shelve(*_pendingBucket, unreachableRetryDelay);
            Pursue<Bucket>(_pendingBucket, nullptr);
            _scanTimer = 0;
        }
    }
    if (!ScanIsDue()) return;
    Bucket* next = AnyPickupWaiting() ? FindLooseBucket() : nullptr; // otherwise it would only carry them about
    Pursue(_pendingBucket, next);
    if (!next) return GoIdle("nothing to collect, or no bucket to be had");
    Vector3 place = next->transform.Position(), beside = ApproachPoint(*next, bucketStandoff);
    bool isNear = Distance(beside, place) <= bucketGrabRange;
    GoTo(isNear ? beside : Navigation::Sample(place, navSampleDistance).value_or(place));
}

void CollectorBot::GrabBucket() {
    Halt();
    if (!_pendingBucket || !IsTakeable(*_pendingBucket)) {
        Pursue<Bucket>(_pendingBucket, nullptr);
        return SetState(BotState::NeedBucket);
    }
    FaceTarget(_pendingBucket->transform.Position());
    if (!PauseIsOver()) return;
    ServerTakeBucket(*_pendingBucket); // its claim stays
    _pendingBucket = nullptr;
    _commuting = false;
    SetState(BotState::Collecting);
}

// Filling it

void CollectorBot::Collect() {
    if (_bucket->IsFull()) return GoOn();
    _collectTimer -= Time::Delta();
    if (_target && _collectTimer <= 0 && IsInReach(*_target)) {
        _bucket->ServerCollectPickup(_target->Id);
        _commuting = false;
        _collectTimer = collectInterval;
        Pursue<ResourcePickup>(_target, nullptr);
        _scanTimer = 0;
        return;
    }
    if (_target && HasStalled(_target->transform.Position(), 0.05f, stuckTimeout)) {
        RecordStall(*_target, "stalled on");
        Pursue<ResourcePickup>(_target, nullptr);
        _scanTimer = 0;
    }
    if (!ScanIsDue()) return;
    ResourcePickup* next = FindReachablePickup();
    // On its way it keeps to the place it has chosen. Others that look better from there can be on another storey.
    if (next && (next != _target || HasArrived())) GoTo(ApproachPoint(*next, collectStandoff));
    Pursue(_target, next);
    if (_target) return;
    if (FindUnreachablePickup()) {
        Tell("can't drive to its work, requesting a lift");
        _liftWaitStarted = Time::Now();
        return SetState(BotState::AwaitingLift);
    }
    if (_bucket->CurrentUnits() == 0 || !AnyPickupWaiting())
        return GoIdle("nothing reachable left to collect");
    RobotCargo::MarkAbandoned(*_bucket);
    Tell(fmt::format("nothing left for '{}', leaving it for collection", _bucket->gameObject.name));
    SetState(BotState::DropBucket);
}

void CollectorBot::DropBucket() {
    Halt();
    if (!PauseIsOver()) return;
    Tell(fmt::format("set '{}' down for collection", _bucket->gameObject.name));
    ServerReleaseBucket(true);
    if (AnyPickupWaiting()) return SetState(BotState::NeedBucket);
    GoIdle("nothing left to collect");
}

// Nothing to do

void CollectorBot::GoIdle(std::string_view reason) {
    if (_phase != BotState::Idle) {
        SetState(BotState::Idle);
        _idleSince = Time::Now();
        GoTo(PickWanderPoint());
    }
    if (std::exchange(_lastIdleReason, reason) != reason) Tell(fmt::format("idle: {}", reason));
}

void CollectorBot::Idle() {
    bool isDockingTime = Time::Now() - _idleSince >= double(dockAfterIdle);
    if (isDockingTime && _bucket) {
        if (_bucket->CurrentUnits() > 0) RobotCargo::MarkAbandoned(*_bucket);
        return SetState(BotState::DropBucket);
    }
    if (isDockingTime)
        DriveHome();
    else if (HasArrived())
        GoTo(PickWanderPoint());

    if (!ScanIsDue()) return;
    _lacksBucket = !_bucket && AnyPickupWaiting();
    if (_lacksBucket) {
        if (FindLooseBucket()) return SetState(BotState::NeedBucket);
        if (isDockingTime) AskForBucket();
    }
    if (_bucket && (_bucket->IsFull() || FindReachablePickup())) GoOn();
}

// Tells the crew why it sleeps, which they can't see. A bucket that a player has just set down may still become its
// own.
void CollectorBot::AskForBucket() {
    bool getsOneSoon = std::ranges::any_of(Bucket::All(), [this](const Bucket* bucket) {
        return !bucket->IsFull() && !bucket->holder &&
               bucket->SecondsSincePlayerHeld() < double(playerHandsOffSeconds);
    });
    constexpr std::string_view reason = "no bucket to be had";
    if (getsOneSoon || std::exchange(_lastIdleReason, reason) == reason) return;
    Tell(fmt::format("idle: {}", reason));
    PlayerController::ServerShowTipToAll("Tip_RobotNoBucket");
}

void CollectorBot::UpdateSleep() { _asleep = _phase == BotState::Idle && IsParked() && IsNearlyStopped(); }

// What comes before its work

void CollectorBot::Charge() {
    if (_phase != BotState::Charging) ServerAbandonJobAndReturn();
    DriveHome();
}

// Heads home with its bucket. Once it is dry, it takes up any work it finds.
void CollectorBot::LeaveWater() {
    Pursue<Bucket>(_pendingBucket, nullptr);
    GoIdle("leaving the water");
    DriveHome();
}
