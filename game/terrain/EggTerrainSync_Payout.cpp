#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"
#include "game/terrain/EggFleshPickup.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/FleshLauncher.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>

// Small digs of each type accumulate here until they make a piece. No piece is worth less than a whole unit, so paying
// leftovers whenever somebody digs another type would pay for flesh that nobody has dug.
void EggTerrainSync::ServerAccumulateOrSpawn(Vector3 worldPoint, Vector3 hitNormal, float volume,
                                             int terrainTypeId) {
    ServerMined().Raise(worldPoint, volume);
    ServerMinedLayer().Raise(terrainTypeId, worldPoint);
    ServerReportMinedLayers();

    float& waiting = _accumulated.at(size_t(terrainTypeId));
    waiting += volume;
    if (waiting < _minPickupVolume) return;
    ServerSpawnFleshPickup(worldPoint, hitNormal, std::exchange(waiting, 0.0f), terrainTypeId);
}

// Work orders ask for mined layers, and for layers that were broken through: whoever opens a band has passed the ones
// above it. Most blows open less of it than is visible, so they are added up.
void EggTerrainSync::ServerReportMinedLayers() {
    constexpr float BreachMinVoxels = 1;
    TerrainTypeRegistry* registry = _terrain->TypeRegistry();
    if (SaveManager::LoadInProgress() || !registry) return;
    std::vector<ResourceType> mined, breached;
    auto add = [&](std::vector<ResourceType>& list, int typeId) {
        auto& type = registry->GetType(typeId);
        if (type && std::find(list.begin(), list.end(), type->resourceType) == list.end())
            list.push_back(type->resourceType);
    };
    int deepest = 0;
    for (int id = 0; id < registry->TypeCount(); ++id) {
        float opened = id < registry->BandCount() ? _terrain->LastOpenedPerBand()[size_t(id)] : 0;
        if (opened > 0 && (_openedPerBand[size_t(id)] += opened) >= BreachMinVoxels) deepest = id;
        if (_terrain->LastRemovedPerType()[size_t(id)] < _mineLayerMinVoxels) continue;
        ServerMinedLayerSubstantial().Raise(id);
        add(mined, id);
    }
    for (int id = 0; id < deepest; ++id) add(breached, id);
    if (!mined.empty()) DailyTaskManager::ServerReportResources(WorkOrderVerb::MineLayer, mined, 1);
    if (breached.empty()) return;
    DailyTaskManager::ServerReportResources(WorkOrderVerb::BreachLayer, breached, 1);
    if (std::find(breached.begin(), breached.end(), ResourceType::EggContainmentPlating) != breached.end())
        Achievements::ServerGrantCrew("BREACH");
}

float EggTerrainSync::MaxPickupVolume() const { return FleshLauncher::VolumeOfUnits(_maxPickupUnits); }

FleshLauncher EggTerrainSync::Launcher() const {
    return {_fleshPickupPrefab.Get(), _pickupForce, [this](Vector3 outward, Vector3 place, Vector3 open) {
                return AimOutward(outward, place, open);
            }};
}

void EggTerrainSync::ServerSpawnFleshPickup(Vector3 worldPoint, Vector3 hitNormal, float volume,
                                            int terrainTypeId) {
    Launcher().FromFace(worldPoint, hitNormal, _splitSpread, volume,
                        FleshLauncher::CountFor(volume, MaxPickupVolume()), terrainTypeId);
}

void EggTerrainSync::ServerSpawnFleshPickupsSpread(Vector3 centre, float totalVolume, int terrainTypeId,
                                                   float spreadRadius, float maxPerPickup) {
    constexpr int MostPieces = 64;
    float largest = Min(maxPerPickup > 0 ? maxPerPickup : totalVolume, MaxPickupVolume());
    for (int i = 0; i < MostPieces && totalVolume > 0; ++i, totalVolume -= largest)
        Launcher().FromBlast(centre, spreadRadius, Min(totalVolume, largest), terrainTypeId);
}

// Inside the flesh there is no way out, so the one in front of the face counts.
Vector3 EggTerrainSync::AimOutward(Vector3 fallback, Vector3 spawnPos, Vector3 probeDir) const {
    constexpr float DrainProbeDistance = 0.5f;
    EggDrainField* drain = Drain();
    if (_spawnAim <= 0 || !drain || fallback.SqrLength() < 1e-6f) return fallback;
    Vector3 probe = (probeDir.SqrLength() > 1e-6f ? probeDir : fallback).Normalized(), way;
    if (!drain->TryGetDrainDirection(spawnPos, way) &&
        !drain->TryGetDrainDirection(spawnPos + probe * DrainProbeDistance, way))
        return fallback;
    Vector3 aimed = Slerp(fallback.Normalized(), way, _spawnAim);
    return aimed.SqrLength() > 1e-6f ? aimed.Normalized() : fallback;
}

void EggTerrainSync::LogDrainState() const {
    if (!IsServer()) return LogInfo("[DrainField] server only");
    LogInfo("{}", _drainField.Describe());
    LogInfo("[DrainField] static Drain bound: {}", Drain() == &_drainField ? "yes" : "NO, other owner");
    std::vector<EggFleshPickup*> pieces = GameObject::FindAll<EggFleshPickup>();
    auto count = [&](auto&& has) { return std::count_if(pieces.begin(), pieces.end(), has); };
    LogInfo("[DrainField] loose flesh: {}, withRoute {}, inContact {}", pieces.size(),
            count([](auto* piece) { return piece->DrainHasRoute(); }),
            count([](auto* piece) { return piece->DrainInContact(); }));
    if (!pieces.empty())
        LogInfo("[DrainField] sample at a live piece: {}",
                _drainField.DescribeSample(pieces[0]->transform.Position()));
    for (Player* player : GameManager::GetAllPlayerCharacters())
        LogInfo("[DrainField] sample at {}: {}", player->gameObject.name,
                _drainField.DescribeSample(player->WorldPosition()));
}
