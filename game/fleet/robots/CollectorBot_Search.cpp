// What the robot can get to. It learns from its mistakes: what it couldn't reach is left alone for a while.
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Physics.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/BotExclusionZone.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/pickups/RobotCargo.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/Bucket.h"

static PeerLocal<std::optional<float>> s_waterSurface;
void CollectorBot::ServerShowWater(float surfaceY) { *s_waterSurface = surfaceY; }

uint32_t CollectorBot::DryGround() {
    constexpr uint32_t pit = 1 << 2; // the number of its area in the scene
    constexpr Vector3 pitFloor{0, -1.5f, 0};
    return IsFlooded(pitFloor) ? NavigationMesh::AllAreas & ~pit : NavigationMesh::AllAreas;
}

bool CollectorBot::IsFlooded(Vector3 position) { return *s_waterSurface && position.y < **s_waterSurface; }

// It drives around the flooded pit, unless it stands in it.
void CollectorBot::KeepDry() {
    uint32_t ground = IsFlooded(transform.Position()) ? uint32_t(NavigationMesh::AllAreas) : DryGround();
    if (std::exchange(_agent->areas, ground) != ground) _agent->ResetPath();
}

// The way that it was on when the water came may lead through the pit.
void CollectorBot::LeaveWhatIsBeyondWater() {
    if (_agent->IsPathPending() || std::ranges::none_of(_agent->Path().corners, IsFlooded)) return;
    if (_pendingBucket) _memory.Shelve(*_pendingBucket, unreachableRetryDelay);
    if (_target) _memory.Shelve(*_target, unreachableRetryDelay);
    Pursue<Bucket>(_pendingBucket, nullptr);
    Pursue<ResourcePickup>(_target, nullptr);
    _scanTimer = 0;
}

static float LevelDistance(Vector3 a, Vector3 b) { return Vector2(a.x - b.x, a.z - b.z).Length(); }

bool CollectorBot::IsFreeFor(const Component& target) const {
    return !RobotCargo::IsClaimedByOther(target, *this) && !_memory.IsShelved(target);
}

// Goes for something else, or for nothing, and claims what it goes for.
template <class T>
void CollectorBot::Pursue(Ref<T>& goal, T* next) {
    if (goal.Get() == next) return;
    if (goal) RobotCargo::Release(*goal, *this);
    if (next) RobotCargo::TryClaim(*next, *this);
    goal = next;
    _approach.Reset();
    _way.Reset();
}
template void CollectorBot::Pursue(Ref<Bucket>&, Bucket*);
template void CollectorBot::Pursue(Ref<ResourcePickup>&, ResourcePickup*);

void CollectorBot::RecordStall(const Component& target, std::string_view how) {
    if (_memory.GivesUp(target, maxStallsPerPickup))
        Tell(fmt::format("{} '{}' {} times, giving up", how, target.gameObject.name, maxStallsPerPickup));
    _memory.Shelve(target, unreachableRetryDelay);
}

// Where to stop in front of the target, on the side the robot comes from
Vector3 CollectorBot::ApproachPoint(const Component& target, float standoff) const {
    Vector3 place = target.transform.Position(), way = transform.Position() - place;
    way.y = 0;
    if (way.SqrLength() < 0.0001f) way = -transform.Forward();
    return Navigation::Sample(place + way.Normalized() * standoff, navSampleDistance).value_or(place);
}

// Buckets

bool CollectorBot::IsTakeable(const Bucket& bucket) const {
    return bucket.IsFree() && !bucket.IsFull() &&
           bucket.SecondsSincePlayerHeld() >= double(playerHandsOffSeconds) &&
           !RobotCargo::IsClaimedByOther(bucket, *this);
}

bool CollectorBot::CanMakeUseOf(const Bucket& bucket) const {
    if (IsFlooded(bucket.transform.Position())) return false;
    if (!bucket.LockedType()) return true;
    return FindPickup(bucket.LockedType(), [this](const auto& pickup) { return IsDrivable(pickup); });
}

// The fullest comes first, so that it gets finished, then the nearest.
Bucket* CollectorBot::FindLooseBucket() {
    Bucket* best = nullptr;
    float nearest = 0;
    for (Bucket* bucket : Bucket::All()) {
        Vector3 place = bucket->transform.Position();
        float distance = Distance(place, transform.Position());
        bool isBetter = !best || bucket->CurrentUnits() > best->CurrentUnits() ||
                        (bucket->CurrentUnits() == best->CurrentUnits() && distance < nearest);
        if (!isBetter || !IsTakeable(*bucket) || _memory.IsShelved(*bucket)) continue;
        std::optional<Vector3> floor = Navigation::Sample(place, navSampleDistance);
        if (!floor || Distance(*floor, place) > bucketGrabRange || !CanMakeUseOf(*bucket) ||
            !CanDriveTo(*floor))
            continue;
        best = bucket;
        nearest = distance;
    }
    return best;
}

// Pieces

bool CollectorBot::IsInsideEgg(Vector3 position) const {
    const EggDrainField* egg = EggTerrainSync::Drain();
    return egg && egg->IsInsideEgg(position, eggClearance);
}

bool CollectorBot::IsOffLimits(const ResourcePickup& pickup) const {
    Vector3 place = pickup.transform.Position();
    return std::ranges::count(neverCollect, pickup.Type) || BotExclusionZone::Contains(place) ||
           IsInsideEgg(place) || IsFlooded(place);
}

bool CollectorBot::IsDrivable(const ResourcePickup& pickup) const {
    Vector3 place = pickup.transform.Position();
    std::optional<Vector3> floor =
        Navigation::Sample(place, Max(navSampleDistance, collectReachVertical), DryGround());
    return floor && Abs(floor->y - place.y) <= collectReachVertical &&
           LevelDistance(*floor, place) <= collectRange;
}

bool CollectorBot::IsInReach(const ResourcePickup& pickup) const {
    Vector3 place = pickup.transform.Position(), own = transform.Position();
    return Abs(place.y - own.y) <= collectReachVertical && LevelDistance(place, own) <= collectRange;
}

ResourcePickup* CollectorBot::FindPickup(std::optional<ResourceType> type, const Accepts& accepts) const {
    auto* pickups = ResourcePickupManager::Instance();
    if (!pickups) return nullptr;
    return pickups->ServerFindNearest(transform.Position(), Physics::Anywhere, type,
                                      [&](const ResourcePickup& pickup) {
                                          return IsFreeFor(pickup) && !IsOffLimits(pickup) && accepts(pickup);
                                      });
}

ResourcePickup* CollectorBot::FindReachablePickup() const {
    if (!_bucket) return nullptr;
    return FindPickup(_bucket->LockedType(), [this](const auto& pickup) { return IsDrivable(pickup); });
}

bool CollectorBot::AnyPickupWaiting() const {
    return FindPickup({}, [this](const auto& pickup) {
        return IsDrivable(pickup) || DeliveryDrone::CanAirliftTo(pickup.transform.Position(), collectRange);
    });
}

// Strolling

Vector3 CollectorBot::PickWanderPoint() const {
    Random& random = Dice();
    Vector3 own = transform.Position(), egg;
    float outline = 0;
    const EggDrainField* drain = EggTerrainSync::Drain();
    auto around = [&](Vector3 center, float radius) {
        Vector2 step = random.InCircle() * radius;
        auto place = Navigation::Sample({center.x + step.x, own.y, center.z + step.y}, 2 * navSampleDistance);
        return place && IsFlooded(*place) ? std::nullopt : place;
    };
    auto isDryWay = [this](Vector3 from, Vector3 to) {
        NavigationPath path;
        return Navigation::FindPath(from, to, _agent->areas, path) &&
               path.status == NavigationPath::Complete && std::ranges::none_of(path.corners, IsFlooded);
    };
    if (drain && drain->TryGetFootprint(egg, outline)) {
        float band = outline + wanderEggDistance;
        for (int i = 0; i < 10; ++i) {
            std::optional<Vector3> place = around(egg, band);
            if (place && LevelDistance(*place, egg) <= band && !BotExclusionZone::Contains(*place) &&
                !IsInsideEgg(*place) && isDryWay(own, *place) && isDryWay(*place, _home))
                return *place;
        }
    }
    for (int i = 0; i < 6; ++i)
        if (std::optional<Vector3> place = around(own, wanderRadius)) return *place;
    return own;
}
