#include "game/agitation/AgitationManager.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/agitation/ThreatZone.h"
#include "game/daycycle/BreakManager.h"
#include "game/player/GameManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainDeltaCodec.h"

#include <bit>

DESCRIBE_RECORD(AgitationSaveData, agitation, gridX, gridY, gridZ, localHeat, calmStepsUsed)

COMPONENT_CLASS(AgitationManager) {
    FIELDS(maxAgitation, gaugePerActivity, chillGaugeMultiplier, gaugeHottestCells, gaugeFullAt01,
           terrainActivityPerDig, shellActivityPerHit, heatCellSize, activityRadius, localHeatPerActivity,
           localHeatMax, hotSpot01, hotSpotMinGauge01, focusPenalty, heatHalfLifeMinutes, dangerMapLat,
           dangerMapLon, dangerMapDepth, dangerMapDepthSpan, dangerMapInterval);
    PRIVATE_FIELDS(terrain, eggMesh);
}

namespace {
PeerLocal<Event<Vector3, float>> s_disturbed;
PeerLocal<int> s_crewSize;
}

Event<Vector3, float>& AgitationManager::Disturbed() { return *s_disturbed; }
int& AgitationManager::CrewSizeOverride() { return *s_crewSize; }

float AgitationManager::Agitation01() {
    const AgitationManager* egg = Instance();
    return egg && egg->maxAgitation > 0 ? Clamp01(egg->_agitation / egg->maxAgitation) : 0;
}

bool AgitationManager::IsFull() {
    constexpr float FullTolerance = 0.5f;
    const AgitationManager* egg = Instance();
    return egg && egg->_agitation >= egg->maxAgitation - FullTolerance;
}

void AgitationManager::Awake() {
    *s_instance = this;
    if (!_terrain) _terrain = GameObject::Find<EggTerrain>();
    if (!_eggMesh) _eggMesh = GameObject::Find<EggMeshGenerator>();
}

void AgitationManager::OnServerStart() {
    EnsureGrid();
    EggTerrainSync::ServerMined().Add(
        this, [this](Vector3 point, float) { AddActivity(point, terrainActivityPerDig); });
    EggShellSync::ServerShellMined().Add(this,
                                         [this](Vector3 point) { AddActivity(point, shellActivityPerHit); });
}

void AgitationManager::OnServerStop() {
    EggTerrainSync::ServerMined().Remove(this);
    EggShellSync::ServerShellMined().Remove(this);
}

void AgitationManager::EnsureGrid() {
    if (_field.Exists() || !_terrain || !_terrain->IsInitialized() || heatCellSize <= 0) return;
    Vector3 size = _terrain->BoundsSize();
    if (size.x > 0 && size.y > 0 && size.z > 0) _field.Make(size, heatCellSize, localHeatMax);
}

void AgitationManager::Update() {
    if (!IsServer()) return;
    EnsureGrid();
    TakeSavedHeat();
    Dissipate();
    TickDangerMap();
}

// The field is in the flesh's own space.
Vector3 AgitationManager::ToField(Vector3 worldPoint) const {
    return _terrain ? _terrain->transform.ToLocalPoint(worldPoint) : worldPoint;
}
std::vector<HeatField::Spot> AgitationManager::ToWorld(std::vector<Spot> spots) const {
    for (Spot& spot : spots) spot.point = _terrain->transform.ToWorldPoint(spot.point);
    return spots;
}

void AgitationManager::ServerAddDigs(Vector3 worldPoint, float digs) {
    if (AgitationManager* egg = Instance()) egg->AddActivity(worldPoint, egg->terrainActivityPerDig * digs);
}

void AgitationManager::AddActivity(Vector3 worldPoint, float activity) {
    SERVER_ONLY();
    if (activity <= 0) return;
    Vector3 place = ToField(worldPoint);
    float heat01 = _field.At(place);
    float counts = activity * ThreatZone::MultiplierAt(worldPoint) * FocusMultiplier(heat01);
    _field.Heat(place, counts * localHeatPerActivity, activityRadius);
    _heatDirty = true;
    AddToGauge(counts * gaugePerActivity);
    Disturbed().Raise(worldPoint, heat01);
}

float AgitationManager::FocusMultiplier(float heat01) const {
    if (focusPenalty <= 0 || Agitation01() < hotSpotMinGauge01 || heat01 < hotSpot01) return 1;
    return 1 + focusPenalty * InverseLerp(hotSpot01, 1, heat01);
}

void AgitationManager::AddToGauge(float amount) {
    SERVER_ONLY();
    if (amount <= 0) return;
    if (BreakManager::IsChill()) amount *= chillGaugeMultiplier;
    int crew = CrewSizeOverride() > 0 ? CrewSizeOverride() : GameManager::PlayerCount();
    _agitation = Min(maxAgitation, _agitation + amount / float(std::max(1, crew)));
}

void AgitationManager::SetAgitation(float value) {
    SERVER_ONLY();
    if (!_field.Exists()) return;
    value = Clamp(value, 0.0f, maxAgitation);
    float reading = FieldReading();
    if (value < _agitation && value < reading) {
        _field.Scale(value / reading);
        _heatDirty = true;
    }
    _agitation = value;
}

float AgitationManager::FieldReading() const {
    constexpr float Least = 0.01f;
    float full = localHeatMax * gaugeFullAt01;
    if (full <= 0) return 0;
    float reading = Clamp01(_field.MeanOfHottest(gaugeHottestCells) / full) * maxAgitation;
    return reading < Least ? 0 : reading;
}

void AgitationManager::ServerClearHeat() {
    SERVER_ONLY();
    _pendingHeat.reset();
    _field.Scale(0);
    _agitation = 0;
    _heatDirty = true;
}

// While nobody works, nothing cools down.
void AgitationManager::Dissipate() {
    constexpr float Interval = 0.5f;
    _dissipateTimer = BreakManager::IsWorkPhase() ? _dissipateTimer + Time::Delta() : 0;
    if (_dissipateTimer < Interval) return;
    float seconds = std::exchange(_dissipateTimer, 0.0f);
    if (heatHalfLifeMinutes <= 0 || _field.IsCold()) return;
    _field.Fade(Pow(2, -seconds / (60 * heatHalfLifeMinutes)));
    _heatDirty = true;
}

float AgitationManager::LocalHeat01At(Vector3 worldPoint) const { return _field.At(ToField(worldPoint)); }

std::optional<HeatField::Spot> AgitationManager::HottestSpot() const {
    std::vector<Spot> spots = GetHottestSpots(1, 0, 0);
    if (spots.empty()) return {};
    return spots[0];
}

std::vector<HeatField::Spot> AgitationManager::GetHottestSpots(int count, float minHeat01,
                                                               float minSeparation) const {
    return ToWorld(_field.Hottest(count, minHeat01, minSeparation));
}

float AgitationManager::MeasureHotZoneRadius(Vector3 centre, float edgeFraction, float minLevel01,
                                             float maxRadius) const {
    return _field.ZoneRadius(ToField(centre), edgeFraction, minLevel01, maxRadius);
}

void AgitationManager::ServerCoolField(float factor) {
    SERVER_ONLY();
    _field.Scale(Clamp01(factor));
    _heatDirty = true;
}

void AgitationManager::ServerCoolAt(Vector3 worldPoint, float radius, float fraction) {
    SERVER_ONLY();
    _field.Cool(ToField(worldPoint), radius, fraction);
    _heatDirty = true;
}

AgitationSaveData AgitationManager::GetSaveData() const {
    if (_pendingHeat) return *_pendingHeat;
    AgitationSaveData data{.agitation = _agitation};
    if (!_field.Exists()) return data;
    Vector3Int grid = _field.Grid();
    data.gridX = grid.x, data.gridY = grid.y, data.gridZ = grid.z;
    std::vector<uint32_t> bits;
    for (float heat : _field.Cells()) bits.push_back(std::bit_cast<uint32_t>(heat));
    data.localHeat = TerrainDeltaCodec::Pack(bits);
    return data;
}

void AgitationManager::ServerApplySaveData(const AgitationSaveData& data) {
    SERVER_ONLY();
    _pendingHeat = data;
    TakeSavedHeat();
}

void AgitationManager::TakeSavedHeat() {
    if (!_pendingHeat || !_field.Exists()) return;
    AgitationSaveData data = *std::exchange(_pendingHeat, {});
    _agitation = IsFinite(data.agitation) ? Clamp(data.agitation, 0.0f, maxAgitation) : 0;
    _field.SetCells({});
    _heatDirty = true;
    if (data.localHeat.empty()) return;
    Vector3Int saved{data.gridX, data.gridY, data.gridZ}, grid = _field.Grid();
    if (saved != grid)
        return LogError(
            "[AgitationManager] Saved heat grid is {}x{}x{} but this egg's is {}x{}x{}, heat not restored",
            saved.x, saved.y, saved.z, grid.x, grid.y, grid.z);
    auto bits = TerrainDeltaCodec::Unpack(data.localHeat, int(_field.Cells().size()));
    if (!bits) return;
    std::vector<float> cells;
    for (uint32_t heat : *bits) cells.push_back(std::bit_cast<float>(heat));
    _field.SetCells(cells);
}

void AgitationManager::DebugSeedDangerClusters(int clusters) {
    SERVER_ONLY();
    EnsureGrid();
    if (!_field.Exists())
        return LogWarning("[AgitationManager] Heat grid not ready, can't seed danger clusters");
    if (!_eggMesh) return LogWarning("[AgitationManager] No egg mesh or terrain for danger clusters");
    Random& random = Dice();
    clusters = std::max(1, clusters);
    for (int i = 0; i < clusters; ++i) {
        Vector3 middle = _eggMesh->GetOuterPoint(random.OnSphere()) * random.Float(0.8f, 1);
        float peak = localHeatMax * random.Float(0.35f, 0.85f);
        float radius = activityRadius * random.Float(0.7f, 2.2f);
        _field.Heat(middle, peak, radius);
        for (int more = random.Int(2, 6); more > 0; --more)
            _field.Heat(middle + random.OnSphere() * radius * random.Float(0.4f, 1.1f),
                        peak * random.Float(0.25f, 0.6f), radius * random.Float(0.4f, 0.9f));
    }
    _heatDirty = true;
    LogInfo("[AgitationManager] Seeded {} danger cluster(s) into the heat grid", clusters);
}
