// Beetles come out of the egg, one after another, wherever its flesh is exposed. They outlast the event: they stay
// until the crew has squashed them, or until the day ends.
#pragma once

#include "engine/objects/Routine.h"
#include "game/agitation/EggSurfaceSampler.h"
#include "game/events/WorldEvent.h"

class EggMeshGenerator;
class EggShellManager;
class EggStand;

class BeetleSwarmEvent : public WorldEvent {
    COMPONENT(BeetleSwarmEvent, WorldEvent);

public:
    bool ServerCanRun() const override;

protected:
    std::string BeginAnnouncementId() const override { return "Beetles"; }
    void Awake() override;
    void OnServerBegin() override;
    void OnServerEnd() override { _release.Stop(); }

private:
    Routine Release();
    std::optional<EggSurfaceSampler::Spot> FindPlace(int casts) const;
    bool TrySpawnOne();

    // Set in the scene
    Ref<GameObject> beetle; // a template
    Ref<EggMeshGenerator> egg;
    Ref<EggShellManager> shell;
    Ref<EggStand> stand;
    int countMin = 3, countMax = 7;
    float gapMin = 0.6f, gapMax = 2.2f; // seconds
    int castsPerBeetle = 40, viabilityCasts = 24;
    float minClimbHeight = 3; // above the floor
    int placementAttempts = 12;

    RoutineHandle _release;
    mutable bool _exposureCached = false;
    mutable double _exposureCheckedAt = -1e9;
};
