// How much the crew has stirred up what lives in the egg. Everything done to the egg fills a gauge, which every peer
// knows. It never falls by itself: only calming puzzles lower it, or what happens when it is full.
//
// The server also knows where the egg was worked on. Such places cool down over time, and while they are hot, work
// there counts for more. From them it draws a rough danger map for all peers.
//
//     AgitationManager.cpp         the gauge, and what fills it
//     AgitationManager_Danger.cpp  the danger map
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/agitation/HeatField.h"

#include <optional>

class EggMeshGenerator;
class EggTerrain;

struct AgitationSaveData {
    float agitation = 0;
    int gridX = 0, gridY = 0, gridZ = 0;
    std::string localHeat;
    int calmStepsUsed = 0;
    RECORD(AgitationSaveData);
};

class AgitationManager : public NetworkComponent, public Singleton<AgitationManager> {
    COMPONENT(AgitationManager, NetworkComponent);

public:
    // On any peer. Without a manager the egg is calm.
    static float Agitation01();
    static bool IsFull();
    static bool IsHotSpot(Vector3 worldPoint); // better dig elsewhere
    float Agitation() const { return _agitation; }
    float MaxAgitation() const { return maxAgitation; }

    // The danger map. Directions are the egg's own.
    struct DangerCell {
        int lat = 0, lon = 0; // from the lower pole up, from +x towards +z
    };
    int DangerMapLat() const { return dangerMapLat; }
    int DangerMapLon() const { return dangerMapLon; }
    int DangerMapDepth() const { return dangerMapDepth; } // layers, from the surface inward
    float DangerVoxel01(int lat, int lon, int depth) const;
    float DangerDepthFraction(int depth) const; // of the way from the egg's middle to its surface
    DangerCell DangerCellFor(Vector3 direction) const;
    Vector3 DangerCellDirection(int lat, int lon) const;
    float DangerInDirection(Vector3 direction) const; // the highest at any depth
    float DangerAtWorldPoint(Vector3 point) const;
    Event<> DangerMapUpdated;

    // On the server: work at a place. One dig is an activity of 1.
    static void ServerAddDigs(Vector3 worldPoint, float digs);
    void AddActivity(Vector3 worldPoint, float activity);
    static Event<Vector3, float>& Disturbed(); // where, and how hot it already was there

    // On the server: the gauge.
    void AddToGauge(float amount);  // shared by the crew: four players have to do four times as much
    void SetAgitation(float value); // a value below the heat's own reading cools the heat as well
    void ServerClearHeat();         // as in a new world

    // On the server: the hot places.
    using Spot = HeatField::Spot;
    float LocalHeat01At(Vector3 worldPoint) const;
    std::optional<Spot> HottestSpot() const; // empty while everything is cold
    std::vector<Spot> GetHottestSpots(int count, float minHeat01, float minSeparation) const;
    float MeasureHotZoneRadius(Vector3 centre, float edgeFraction, float minLevel01, float maxRadius) const;
    void ServerCoolField(float factor);
    void ServerCoolAt(Vector3 worldPoint, float radius, float fraction);

    AgitationSaveData GetSaveData() const;
    void ServerApplySaveData(const AgitationSaveData& data);

    // For developers.
    static int& CrewSizeOverride(); // above 0: as if there were this many players
    void DebugSeedDangerClusters(int clusters);

protected:
    void Awake() override;
    void Update() override;
    void OnServerStart() override;
    void OnServerStop() override;

private:
    void EnsureGrid();
    void TakeSavedHeat();
    void Dissipate();
    float FieldReading() const; // what the gauge would show for the heat alone
    float FocusMultiplier(float heat01) const;
    Vector3 ToField(Vector3 worldPoint) const;
    std::vector<Spot> ToWorld(std::vector<Spot> spots) const;

    void TickDangerMap();
    void RebuildDangerMap();
    void OnDangerMapChanged() { DangerMapUpdated.Raise(); }

    // Set in the scene.
    float maxAgitation = 100;
    float gaugePerActivity = 1, chillGaugeMultiplier = 0.5f;
    int gaugeHottestCells = 15; // this many cells,
    float gaugeFullAt01 = 0.6f; // this hot, make a full gauge
    Ref<EggTerrain> _terrain;   // the scene's by default
    float terrainActivityPerDig = 1, shellActivityPerHit = 4;
    float heatCellSize = 1.5f, activityRadius = 3;
    float localHeatPerActivity = 3, localHeatMax = 200;
    float hotSpot01 = 0.3f, hotSpotMinGauge01 = 0.4f;
    float focusPenalty = 1.5f; // how much more work counts where it is hottest
    float heatHalfLifeMinutes = 6;
    Ref<EggMeshGenerator> _eggMesh; // the scene's by default
    int dangerMapLat = 16, dangerMapLon = 32, dangerMapDepth = 8;
    float dangerMapDepthSpan = 0.7f; // how deep its layers reach
    float dangerMapInterval = 0.5f;

    Sync<float> _agitation{this};
    Sync<std::vector<uint8_t>> _dangerMap{this, &AgitationManager::OnDangerMapChanged};

    // On the server.
    HeatField _field;
    bool _heatDirty = true; // not on the map yet
    int _zonesOnMap = -1;
    float _dangerMapTimer = 0, _dissipateTimer = 0;
    std::optional<AgitationSaveData> _pendingHeat; // until the egg is there
};
