// Pieces that the robot can't drive to. It waits under the open sky for a drone, which holds it over them.
#include "engine/base/Log.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/flight/FlightVolume.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

ResourcePickup* CollectorBot::FindUnreachablePickup() const {
    if (!_bucket || !DeliveryDrone::AnyCanAnswerLift()) return nullptr;
    return FindPickup(_bucket->LockedType(), [this](const auto& pickup) {
        return DeliveryDrone::CanAirliftTo(pickup.transform.Position(), collectRange) && !IsDrivable(pickup);
    });
}

// Waiting

void CollectorBot::AwaitLift() {
    if (!_bucket || _bucket->IsFull()) return GoOn();
    if (!DeliveryDrone::AnyCanAnswerLift()) return GiveUpLift("gave up waiting, all drones are grounded");
    // The clock runs only while it stands there and no drone is on its way.
    if (!HasArrived() || RobotCargo::IsClaimed(*this)) _liftWaitStarted = Time::Now();
    if (ScanIsDue()) {
        if (FindReachablePickup()) return GoOn();
        if (_liftStaging && !HasLiftHeadroom(*_liftStaging)) _liftStaging = std::nullopt; // it has a roof now
    }
    if (!_liftStaging) ChooseLiftStaging();
    if (Time::Now() - _liftWaitStarted >= double(liftWaitSeconds)) GiveUpLift("waited in vain for a lift");
}

void CollectorBot::GiveUpLift(std::string_view why) {
    Tell(why);
    for (int i = 0; i < 8; ++i)
        if (const ResourcePickup* pickup = FindUnreachablePickup())
            _memory.Shelve(*pickup, unreachableRetryDelay);
    SetState(BotState::Collecting);
}

bool CollectorBot::HasLiftHeadroom(Vector3 place) const {
    FlightVolume* air = FlightVolume::Instance();
    return !air || air->HasHeadroom(place, liftHeadroom);
}

// Waiting robots keep their distance.
bool CollectorBot::IsStagingClear(Vector3 place) const {
    return std::ranges::none_of(All(), [&](const CollectorBot* other) {
        Vector3 taken = other->_liftStaging.value_or(other->transform.Position());
        return other != this && Distance(taken, place) < liftStagingSpacing;
    });
}

void CollectorBot::ChooseLiftStaging() {
    const ResourcePickup* work = FindUnreachablePickup();
    Vector3 own = transform.Position();
    std::optional<Vector3> place;
    if (work) place = FindLiftStaging(work->transform.Position(), liftStagingRadius);
    if (!place && HasLiftHeadroom(own)) place = own;
    if (!place) place = FindLiftStaging(own, 2 * liftStagingRadius);
    _liftStaging = place.value_or(own);
    if (Distance(*_liftStaging, own) <= liftStagingArrive)
        Halt();
    else
        GoTo(*_liftStaging);
}

std::optional<Vector3> CollectorBot::FindLiftStaging(Vector3 near, float radius) const {
    std::optional<Vector3> middle = Navigation::Sample(near, radius, DryGround());
    if (!middle) return {};
    auto isGood = [this](Vector3 place) {
        return !IsFlooded(place) && HasLiftHeadroom(place) && IsStagingClear(place);
    };
    if (isGood(*middle)) return middle;
    for (int ring = 1; ring <= 4; ++ring)
        for (int i = 0; i < 12; ++i) {
            float angle = float(i) * Pi / 6, away = float(ring) * radius / 4;
            std::optional<Vector3> place = Navigation::Sample(
                *middle + Vector3(Cos(angle), 0, Sin(angle)) * away, 4 * navSampleDistance, DryGround());
            if (place && isGood(*place)) return place;
        }
    return {};
}

bool CollectorBot::IsSettledForLift() const {
    return WantsLift() && _liftStaging &&
           Distance(transform.Position(), *_liftStaging) <= liftStagingArrive &&
           HasLiftHeadroom(transform.Position()) &&
           (!_agent->IsOnMesh() || _agent->Velocity().Length() <= liftSettledSpeed);
}

// In the air

bool CollectorBot::ServerBeginAirlift() {
    SERVER_ONLY(false);
    if (_airlifted || !_bucket) return false;
    Halt();
    _agent->SetEnabled(false);
    _airlifted = true;
    _commuting = false;
    _liftPickup = FindUnreachablePickup();
    _liftStartUnits = _bucket->CurrentUnits();
    SetState(BotState::Airlifted);
    return true;
}

bool CollectorBot::AirliftDone() const { return !_bucket || _bucket->IsFull() || !FindUnreachablePickup(); }

bool CollectorBot::TryGetLiftTarget(Vector3& point) const {
    const ResourcePickup* work = FindUnreachablePickup();
    point = work ? work->transform.Position() : transform.Position();
    return work;
}

// Takes what it can reach while it hangs there. If it has broken or run flat, the drone sets it down.
void CollectorBot::CollectFromAir() {
    _collectTimer -= Time::Delta();
    if (_phase != BotState::Airlifted || !_bucket || _bucket->IsFull() || _collectTimer > 0) return;
    auto* pickups = ResourcePickupManager::Instance();
    const ResourcePickup* nearest = pickups->ServerFindNearest(
        transform.Position(), collectRange, _bucket->LockedType(), [this](auto& pickup) {
            return !RobotCargo::IsClaimedByOther(pickup, *this) && !IsOffLimits(pickup);
        });
    if (!nearest) return;
    _bucket->ServerCollectPickup(nearest->Id);
    _collectTimer = collectInterval;
}

void CollectorBot::ServerEndAirlift(Vector3 groundPoint, bool judgeLift) {
    SERVER_ONLY();
    _airlifted = false;
    transform.SetPosition(groundPoint);
    KeepDry(); // the pit may have flooded or dried meanwhile
    _agent->SetEnabled(true);
    _agent->Warp(groundPoint);
    Ref<ResourcePickup> work = std::exchange(_liftPickup, nullptr);
    if (IsBroken()) {
        Halt();
        return SetState(BotState::Broken);
    }
    if (judgeLift && work && _bucket && _bucket->CurrentUnits() <= _liftStartUnits)
        RecordStall(*work, "was flown to");
    GoOn();
}

void CollectorBot::ServerAbortAirlift() {
    SERVER_ONLY();
    std::optional<Vector3> floor =
        Navigation::Sample(transform.Position(), 8 * navSampleDistance, DryGround());
    if (!floor) return ServerRecallHome("lost its lift mid-flight with no floor nearby");
    LogWarning("[CollectorBot] '{}' lost its lift mid-flight", gameObject.name);
    ServerEndAirlift(*floor, false);
    ServerPlace(transform.Position(), transform.EulerAngles().y);
}
