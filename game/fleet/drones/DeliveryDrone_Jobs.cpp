// Which job the drone takes, and how drones share the places above the deposit machine.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/drones/DepositDropPoint.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/flight/FlightVolume.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

// A waiting collector comes before any bucket.
bool DeliveryDrone::TryTakeJob() {
    if (TryTakeLiftJob()) return true;
    Bucket* bucket = HasRoomAtMachine() ? FindFullBucket() : nullptr;
    if (!bucket || !RobotCargo::TryClaim(*bucket, *this)) return false;
    _target = bucket;
    _lastIdleReason.clear();
    Tell(fmt::format("taking bucket '{}' to the deposit machine", bucket->gameObject.name));
    SetState(DroneState::ToBucket);
    return true;
}

// Lifts

bool DeliveryDrone::CanAnswerLift() const { return IsOperational() && BatteryAllowsWork(); }

bool DeliveryDrone::AnyCanAnswerLift() { return std::ranges::any_of(All(), &DeliveryDrone::CanAnswerLift); }

bool DeliveryDrone::CanAirliftTo(Vector3 pickupPosition, float collectRange) {
    FlightVolume* air = FlightVolume::Instance();
    return std::ranges::any_of(All(), [&](const DeliveryDrone* drone) {
        Vector3 above = pickupPosition + Vector3(0, collectRange * drone->airliftReachFraction, 0);
        return drone->CanAnswerLift() && (!air || air->Contains(above + drone->LiftOffset()));
    });
}

bool DeliveryDrone::TryTakeLiftJob() {
    CollectorBot* nearest = nullptr;
    auto distance = [this](const CollectorBot* robot) {
        return (robot->transform.Position() - transform.Position()).SqrLength();
    };
    for (CollectorBot* robot : CollectorBot::All())
        if (robot->IsSettledForLift() && !RobotCargo::IsClaimedByOther(*robot, *this) &&
            (!nearest || distance(robot) < distance(nearest)))
            nearest = robot;
    if (!nearest || !RobotCargo::TryClaim(*nearest, *this)) return false;
    _liftTarget = nearest;
    Tell(fmt::format("answering a lift request from '{}'", nearest->gameObject.name));
    SetState(DroneState::ToCollector);
    return true;
}

// Buckets

bool DeliveryDrone::IsHaulable(const Bucket& bucket) {
    return bucket.IsFull() || (RobotCargo::IsAbandoned(bucket) && bucket.CurrentUnits() > 0);
}

static bool IsNearDropPoint(Vector3 place, float radius) {
    return std::ranges::any_of(DepositDropPoint::All(), [&](const DepositDropPoint* point) {
        return Distance(point->transform.Position(), place) <= radius;
    });
}

// Besides the buckets that are there and those that other drones are bringing
bool DeliveryDrone::HasRoomAtMachine() const {
    size_t places = 0;
    for (const DepositDropPoint* point : DepositDropPoint::All()) places += point->FreePlaces().size();
    auto brings = [this](const DeliveryDrone* drone) {
        return drone != this && (drone->_target || drone->_carried);
    };
    return places > size_t(std::ranges::count_if(All(), brings));
}

Bucket* DeliveryDrone::FindFullBucket() const {
    FlightVolume* air = FlightVolume::Instance();
    Bucket* best = nullptr;
    float nearest = 0;
    for (Bucket* bucket : Bucket::All()) {
        Vector3 place = bucket->transform.Position(), above = place + Vector3(0, grabHoverHeight, 0);
        if (!IsHaulable(*bucket) || IsGone(*bucket) || _memory.IsShelved(*bucket) ||
            IsNearDropPoint(place, depositExclusionRadius))
            continue;
        if (air && (!air->Contains(above) || air->IsInsideEggMask(above))) continue;
        float distance = Distance(place, transform.Position());
        if (best && distance > nearest) continue;
        if (!air || air->CanReach(transform.Position(), above)) best = bucket, nearest = distance;
    }
    return best;
}

void DeliveryDrone::TellWhyIdle() {
    _lacksRoom = !HasRoomAtMachine();
    int haulable = 0, gone = 0;
    for (const Bucket* bucket : Bucket::All()) {
        haulable += IsHaulable(*bucket);
        gone += IsHaulable(*bucket) && IsGone(*bucket);
    }
    std::string reason =
        fmt::format("idle: of {} buckets {} are full or written off; {} of these are somebody's, "
                    "the others at the machine",
                    Bucket::All().size(), haulable, gone);
    if (std::exchange(_lastIdleReason, reason) != reason) Tell(reason);
}

// Places above the machine

bool DeliveryDrone::IsDropPointFree(const DepositDropPoint& point) const {
    return !point.owner || point.owner == this ||
           Time::Now() - point.claimedAt >= double(dropPointClaimTimeout);
}

int DeliveryDrone::LoadAt(const DepositDropPoint& point) const {
    auto isThere = [&](const Bucket* bucket) {
        return !RobotCargo::IsCarried(*bucket) &&
               Distance(bucket->transform.Position(), point.transform.Position()) <= depositExclusionRadius;
    };
    auto isComing = [&](const DeliveryDrone* drone) {
        return drone != this && drone->_carried && drone->_dropPoint == &point;
    };
    return int(std::ranges::count_if(Bucket::All(), isThere) + std::ranges::count_if(All(), isComing));
}

// Prefers the one with the fewest buckets, then a free one, then the nearest.
DepositDropPoint* DeliveryDrone::PickDropPoint() const {
    auto rank = [this](const DepositDropPoint* point) {
        return std::tuple(LoadAt(*point), !IsDropPointFree(*point),
                          Distance(point->transform.Position(), transform.Position()));
    };
    return *std::ranges::min_element(DepositDropPoint::All(), {}, rank);
}

bool DeliveryDrone::TryClaimDropPoint() {
    if (!_dropPoint || _dropPoint->owner != this) {
        _dropPoint = PickDropPoint();
        if (!IsDropPointFree(*_dropPoint)) return false;
        if (_dropPoint->owner && _dropPoint->owner != this)
            LogWarning("[DeliveryDrone] '{}' broke stale drop-point reservation held by '{}'",
                       gameObject.name, _dropPoint->owner->gameObject.name);
        _dropPoint->owner = this;
    }
    _dropPoint->claimedAt = Time::Now();
    return true;
}

void DeliveryDrone::ReleaseDropPoint() {
    Ref<DepositDropPoint> point = std::exchange(_dropPoint, nullptr);
    if (point && point->owner == this) point->owner = nullptr;
}

// Each drone has its own place on a ring above the drop point it is waiting for.
Vector3 DeliveryDrone::HoldingPoint() const {
    FlightVolume* air = FlightVolume::Instance();
    for (int i = 0; _dropPoint && i < 8; ++i) {
        float angle = float(uint8_t(InstanceId())) / 255 * 2 * Pi + float(i) * Pi / 4;
        Vector3 place = _dropPoint->transform.Position() +
                        Vector3(Cos(angle) * dropQueueRadius, dropQueueHeight, Sin(angle) * dropQueueRadius);
        if (!air || air->IsFree(place)) return place;
    }
    return transform.Position();
}
