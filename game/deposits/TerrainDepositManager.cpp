#include "game/deposits/TerrainDepositManager.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/deposits/FreedDeposit.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>

DESCRIBE_ENUM(TerrainDepositManager::SpecialDeposit::PlacementMode, EggCenter, LocalPosition)
DESCRIBE_RECORD(TerrainDepositManager::SpecialDeposit, type, placement, localPosition, scale)
COMPONENT_CLASS(TerrainDepositManager) { FIELDS(settings, depositTypes, specialDeposits); }

const DepositField::Types& TerrainDepositManager::DepositTypes() const {
    return _field.AllTypes().empty() ? depositTypes : _field.AllTypes();
}

Vector3 TerrainDepositManager::ToWorld(const Deposit& deposit) const {
    return transform.ToWorldPoint(deposit.localPosition);
}

int TerrainDepositManager::CountInReach(ResourceType resource) const {
    constexpr float Highest = 0.25f; // of the egg's height: going higher takes a quarter of an hour
    float plating = 1;               // the depth at which it starts
    for (const auto& type : _terrain->TypeRegistry()->types)
        if (type && type->resourceType == ResourceType::EggContainmentPlating) plating = type->depthThreshold;
    const TerrainShape& shape = _terrain->Shape();
    return int(std::ranges::count_if(Deposits(), [&](const Deposit& deposit) {
        return deposit.IsInGround() && KindOf(deposit).resourceType == resource &&
               shape.Height(deposit.localPosition) < Highest && shape.Depth(deposit.localPosition) < plating;
    }));
}

Routine TerrainDepositManager::InitializeRoutine(EggTerrain& terrain) {
    _terrain = terrain;
    Generate();
    co_await _field.ServerCarvePockets();
    _field.CheckAllDeposits();
    _initialized = true;
}

void TerrainDepositManager::Generate() {
    std::vector<DepositField::Source> sources;
    for (auto& type : depositTypes) sources.push_back({type});
    std::vector<DepositField::FixedPlacement> fixed;
    for (size_t i = 0; i < specialDeposits.size(); ++i) {
        const SpecialDeposit& special = specialDeposits[i];
        bool isCentral = special.placement == SpecialDeposit::PlacementMode::EggCenter;
        if (special.type)
            fixed.push_back({special.type, isCentral ? Vector3() : special.localPosition, special.scale});
        else
            LogError("[TerrainDepositManager] Special deposit entry {} has no type", i);
    }
    DepositField::Settings seeded = settings;
    seeded.seed = WorldSeed::EggDepositSeed(settings.seed);
    _field.Generate(seeded, sources, fixed);
    if (settings.debugLog)
        LogInfo("[TerrainDepositManager] Placed {} deposits from seed {}", Deposits().size(), seeded.seed);
}

void TerrainDepositManager::OnTerraformApplied(Vector3 localPoint, float editRadius, bool immediate) {
    if (!_initialized) return;
    _field.OnTerraformApplied(localPoint, editRadius);
    if (immediate) _field.Update();
}

// As the field's host

bool TerrainDepositManager::IsReplaying() const { return _terrain->IsReplaying(); }

Vector3 TerrainDepositManager::RandomPoint(Random& random, int) {
    float x = float(random.Next() - 0.5), y = float(random.Next() - 0.5), z = float(random.Next() - 0.5);
    return _terrain->BoundsSize() * Vector3{x, y, z};
}

bool TerrainDepositManager::IsSolidUntouched(Vector3 local) {
    return _terrain->Shape().SignedDistance(local) < 0;
}

bool TerrainDepositManager::CandidateAllowed(const TerrainDepositType& type, Vector3 local, float& depth) {
    if (!IsSolidUntouched(local)) return false;
    const TerrainShape& shape = _terrain->Shape();
    depth = shape.Depth(local);
    float height = shape.Height(local);
    if (depth < type.minDepth || depth > type.maxDepth || height < type.minHeight) return false;
    const TerrainTypeRegistry* registry = _terrain->TypeRegistry();
    uint8_t mask = type.GetAllowedTerrainMask(registry);
    if (mask == 255) return true;
    int found = registry->CPUTerrainType(depth, height, local, shape);
    return found >= 0 && mask >> found & 1;
}

bool TerrainDepositManager::PlacementSafe(const TerrainDepositType& type, float depth, float boundRadius) {
    const TerrainTypeRegistry* registry = _terrain->TypeRegistry();
    uint8_t mask = type.GetAllowedTerrainMask(registry);
    const TerrainShape& shape = _terrain->Shape();
    float thickness = shape.thickness > 1e-4f ? shape.thickness : shape.radius;
    return mask == 255 || registry->IsDepthSafeForMask(depth, boundRadius / Max(thickness, 0.01f) / 2, mask);
}

bool TerrainDepositManager::IsAir(Vector3 local) { return !_terrain->Field().IsSolidAt(local); }

void TerrainDepositManager::ServerCarve(const std::vector<CarvePrimitive>& shape, float weight) {
    if (auto* sync = gameObject.Get<EggTerrainSync>()) sync->ServerCarve(shape, weight);
}

void TerrainDepositManager::ServerTellCollected(int depositId) {
    if (auto* sync = gameObject.Get<EggTerrainSync>()) sync->ServerTellCollected(depositId);
}
