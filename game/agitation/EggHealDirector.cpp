/*
 * Heals the hottest places in turn. The agitation manager supplies places and their extent, which
 * become spheres; the terrain fills these one at a time, and only those filled are cooled
 * afterwards. One flag, held for the length of the routine, keeps two heals from overlapping.
 */
#include "game/agitation/EggHealDirector.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/agitation/AgitationManager.h"
#include "game/broadcast/PADirector.h"
#include "game/devtools/PlaytestReport.h"
#include "game/terrain/EggTerrainSync.h"

#include <algorithm>

COMPONENT_CLASS(EggHealDirector) {
    PRIVATE_FIELDS(terrainSync, maxSpots, minHeat01, minHealRadius, maxHealRadius, zoneEdgeFraction,
                   weakZoneScale, minSeparation, healAmount, narrowMetres, regenAnnouncementId, healSeconds,
                   coolFraction);
}

void EggHealDirector::Awake() {
    *s_instance = this;
    // Only logged, because the methods that start a heal check for it again and then do nothing.
    if (!_terrainSync) LogError("[EggHealDirector] No EggTerrainSync assigned");
}

bool EggHealDirector::ServerHasHealableSpot() const {
    const AgitationManager* egg = AgitationManager::Instance();
    // Uses the same threshold and separation as PickSpheres, so that no regrowth is announced when
    // there is nothing to heal.
    return egg && _terrainSync && !egg->GetHottestSpots(1, _minHeat01, Separation()).empty();
}

void EggHealDirector::ServerCloseHotSpotsNow() {
    if (_isHealing || !ServerHasHealableSpot()) return;
    if (!_regenAnnouncementId.empty()) PADirector::ServerAnnounceOnce(_regenAnnouncementId);
    StartRoutine(ServerHealHotSpots());
}

float EggHealDirector::RadiusFor(const AgitationManager& egg, Vector3 centre, float heat01) const {
    float zone = egg.MeasureHotZoneRadius(centre, _zoneEdgeFraction, _minHeat01, _maxHealRadius);
    // Hotter places heal more of their zone. With the defaults, a heat of 0.65 is halfway from 0.3
    // to 1, so the factor is 0.725 and a zone of 4 gives a radius of 2.9. A threshold of 1 would
    // leave no range to divide by.
    float strength = _minHeat01 < 1 ? InverseLerp(_minHeat01, 1, heat01) : 1;
    return Clamp(zone * Lerp(_weakZoneScale, 1, strength), _minHealRadius, _maxHealRadius);
}

// A place inside another's sphere heals with it.
std::vector<Vector4> EggHealDirector::PickSpheres(const AgitationManager& egg) const {
    std::vector<Vector4> spheres;
    // Each place is held against the spheres already chosen, so the earlier one wins. Only centres
    // are compared; spheres may still overlap.
    for (const auto& [centre, heat01] : egg.GetHottestSpots(_maxSpots, _minHeat01, Separation()))
        if (std::ranges::none_of(spheres,
                                 [&](Vector4 other) { return Distance(other.Xyz(), centre) <= other.w; }))
            spheres.push_back({centre, RadiusFor(egg, centre, heat01)});
    return spheres;
}

Routine EggHealDirector::ServerHealHotSpots() {
    if (_isHealing) {
        LogInfo("[EggHealDirector] heal already in flight, skipped");
        co_return;
    }
    AgitationManager* egg = AgitationManager::Instance();
    if (!_terrainSync || !egg) co_return;
    auto hottest = egg->HottestSpot();
    float heat = hottest ? hottest->heat01 : 0;
    std::vector<Vector4> spheres = PickSpheres(*egg);
    if (spheres.empty()) {
        LogInfo("[EggHealDirector] nothing above {:.0f} % heat threshold, hottest {:.0f} %", _minHeat01 * 100,
                heat * 100);
        co_return;
    }
    struct Healing { // ends even when the routine is stopped
        bool& active;
        ~Healing() { active = false; }
    } healing{_isHealing};
    // Nothing is awaited between the check at the top and this line, so no second heal can slip
    // in.
    _isHealing = true;

    size_t closed = 0;
    co_await Heal(spheres, &closed);
    // Heal works in order, so the first ones are those that were closed. The rest stay hot and can
    // be picked again.
    for (size_t i = 0; i < closed; ++i) egg->ServerCoolAt(spheres[i].Xyz(), spheres[i].w, _coolFraction);
    if (closed > 0) co_await _terrainSync->ServerSweepBuriedPlayers();
    PlaytestReport::Healed(int(closed));
    LogInfo("[EggHealDirector] closed {}/{} pocket(s), hottest {:.0f} %", closed, spheres.size(), heat * 100);
}

Routine EggHealDirector::Heal(std::vector<Vector4> spheres, size_t* closed) {
    constexpr float MaxWaitForTerrain = 10;
    for (Vector4 sphere : spheres) {
        // Starts anew for each sphere, so the limit is per place and not for the whole heal.
        float waited = 0;
        for (; _terrainSync->ServerHealBusy() && waited < MaxWaitForTerrain; waited += Time::Delta())
            co_await NextFrame{};
        // Asked again because the loop ends either when the terrain is free or when time is up.
        if (_terrainSync->ServerHealBusy()) {
            LogWarning("[EggHealDirector] terrain still busy after {}s, dropped {} of {} pocket(s)",
                       MaxWaitForTerrain, spheres.size() - *closed, spheres.size());
            co_return;
        }
        co_await _terrainSync->ServerHealAt(sphere.Xyz(), sphere.w, _healAmount, false, true, _healSeconds,
                                            _narrowMetres);
        // Counted only once the terrain has finished, since the caller cools whatever is counted.
        ++*closed;
    }
}
