/*
 * Releases a random number of beetles, one at a time, from exposed places on the egg. ServerCanRun
 * probes for such a place and remembers the answer for a second; OnServerBegin starts the Release
 * routine, which spawns with pauses and then asks for the event to end. OnServerEnd stops that
 * routine if the event ends sooner. The probe and the spawning share FindPlace but pass it
 * different numbers of casts.
 */
#include "game/creatures/beetles/BeetleSwarmEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/navigation/Navigation.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/creatures/beetles/Beetle.h"
#include "game/facility/EggStand.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(BeetleSwarmEvent) {
    FIELDS(beetle, egg, shell, stand, countMin, countMax, gapMin, gapMax, castsPerBeetle, viabilityCasts,
           minClimbHeight, placementAttempts);
}

void BeetleSwarmEvent::Awake() {
    Super::Awake();
    if (!beetle) LogError("BeetleSwarmEvent: 'beetle' is not assigned");
    if (!egg) LogError("BeetleSwarmEvent: 'egg' is not assigned");
    if (!shell) LogError("BeetleSwarmEvent: 'shell' is not assigned");
}

// Asked often, and slow to answer
bool BeetleSwarmEvent::ServerCanRun() const {
    constexpr double ExposureCacheSeconds = 1;
    if (!beetle || !egg) return false;
    // The starting time of -1e9 makes the first call probe. Later answers can be up to a second
    // old, so the release may still find no place and has to cope with that.
    if (Time::Now() - _exposureCheckedAt >= ExposureCacheSeconds) {
        _exposureCheckedAt = Time::Now();
        _exposureCached = FindPlace(viabilityCasts).has_value();
    }
    return _exposureCached;
}

void BeetleSwarmEvent::OnServerBegin() {
    if (beetle && egg) _release = StartRoutine(Release());
}

Routine BeetleSwarmEvent::Release() {
    Random& random = Dice();
    // This counts attempts, not beetles: a failed attempt is not repeated, so fewer may come out.
    // std::max keeps the range valid when countMax is set below countMin.
    int wanted = random.Int(countMin, std::max(countMin, countMax) + 1), released = 0;
    for (int i = 1; i <= wanted; ++i) {
        if (TrySpawnOne()) ++released;
        // Checked on the last attempt rather than after the loop, so the hot spots close before
        // the final pause. If nothing came out, they stay open.
        if (i == wanted && released > 0 && healsHotSpots == HealMoment::EventChooses) ServerCloseHotSpots();
        co_await Seconds{double(random.Float(gapMin, Max(gapMin, gapMax)))};
    }
    if (released == 0)
        LogWarning("BeetleSwarmEvent: no exposed flesh high enough above the floor, no beetles released");
    ServerRequestEnd();
}

// Avoids places from which it would merely step onto the floor.
std::optional<EggSurfaceSampler::Spot> BeetleSwarmEvent::FindPlace(int casts) const {
    for (int i = 0; i < placementAttempts; ++i) {
        auto spot = EggSurfaceSampler::FindExposedSpot(egg.Get(), shell.Get(), casts);
        // Only a spot too close to walkable floor leads to another try. If the sampler finds none
        // at all, the empty result is returned at once.
        if (!spot || !Navigation::Sample(spot->point, minClimbHeight)) return spot;
    }
    return {};
}

bool BeetleSwarmEvent::TrySpawnOne() {
    auto place = FindPlace(castsPerBeetle);
    if (!place) return false;
    GameObject& made = Instantiate(*beetle, place->point, {});
    // The arrival is set up before the network spawn, so the beetle already has its starting pose
    // when it is announced.
    if (auto* arriving = made.Get<Beetle>())
        arriving->ServerArriveFromEgg(egg.Get(), stand.Get(), place->point, place->normal);
    NetworkServer::Spawn(made);
    return true;
}
