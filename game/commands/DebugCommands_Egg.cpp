#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/agitation/AgitationManager.h"
#include "game/agitation/EggHealDirector.h"
#include "game/commands/DebugCommands.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

// Checks

void DebugCommands::VerifyTerrainBaseline() {
    const auto* terrain = GameObject::Find<EggTerrain>();
    if (!terrain) return LogWarning("[DebugCommands] No EggTerrain in the scene");
    if (!terrain->IsInitialized()) return LogWarning("[EggTerrain] Terrain not initialised");
    EggTerrain::VirginDelta found = terrain->VerifyVirginDelta();
    if (found.differing == 0)
        return LogInfo("[DebugCommands] Terrain baseline verified, all {} voxels match virgin",
                       FormatValue(found.total, "N0"));
    LogInfo("{}", FormatText("[DebugCommands] Terrain baseline: {0:N0} of {1:N0} voxels differ from virgin "
                             "({2:N0} interior, {3:N0} boundary), max delta {4:G9}\n"
                             "worst cell {5}: current {6:G9}, virgin {7:G9}\nterraform ops {8}",
                             {found.differing, found.total, found.differing - found.onBoundary,
                              found.onBoundary, found.largest,
                              fmt::format("({}, {}, {})", found.worst.x, found.worst.y, found.worst.z),
                              found.worstNow, found.worstVirgin, terrain->OperationCount()}));
    if (found.onBoundary > 0)
        LogError("[DebugCommands] {} boundary voxels differ from virgin",
                 FormatValue(found.onBoundary, "N0"));
    else
        LogInfo("[DebugCommands] all differences are interior");
}

void DebugCommands::VerifyTerrainSnapshot() {
    if (!GameObject::Find<EggTerrain>()) return LogWarning("[DebugCommands] No EggTerrain in the scene");
    StartRoutine(CheckSnapshot());
}

Routine DebugCommands::CheckSnapshot() {
    Ref<EggTerrain> terrain = GameObject::Find<EggTerrain>();
    EggTerrainSnapshot before = terrain->CaptureSnapshot();
    if (!before.HasContent()) {
        LogInfo("[DebugCommands] Terrain snapshot is empty");
        co_return;
    }
    double points = before.pointsPerChunk, chunks = double(before.chunkIndices.size());
    double voxels = points * points * points * chunks, packed = double(before.deltas.size());
    LogInfo("{}", FormatText("[DebugCommands] Terrain snapshot: {0} modified chunk(s), {1:N0} voxels, "
                             "{2:N1} KB packed ({3:N1} KB raw, {4:N1}% saved). Baseline {5}.",
                             {before.chunkIndices.size(), voxels, packed / 1024, voxels * 4 / 1024,
                              (1 - packed / (voxels * 4)) * 100, before.baselineHash}));
    co_await terrain->RestoreSnapshotAsync(before, {});
    EggTerrainSnapshot after = terrain->CaptureSnapshot();
    bool isSame = before.deltas == after.deltas;
    if (isSame && before.chunkIndices.size() == after.chunkIndices.size())
        LogInfo("[DebugCommands] Terrain snapshot round trip ok, {} chunk(s) restored",
                after.chunkIndices.size());
    else
        LogError("[DebugCommands] Terrain snapshot round trip failed: {} chunk(s) in, {} out, payloads {}",
                 before.chunkIndices.size(), after.chunkIndices.size(), isSame ? "match" : "differ");
}

void DebugCommands::AuditTerrainMeshes() {
    const auto* terrain = GameObject::Find<EggTerrain>();
    if (!terrain) return LogWarning("[DebugCommands] No EggTerrain in the scene");
    int stale = 0;
    std::string report = terrain->AuditChunkMeshes(stale);
    if (stale > 0)
        return LogError("[DebugCommands] Terrain mesh audit: {} chunk(s) stale\n{}", stale, report);
    LogInfo("[DebugCommands] Terrain mesh audit: all chunks match");
}

// Healing

void DebugCommands::HealTerrain() {
    if (WarnNotServer(__func__)) return;
    auto* sync = GameObject::Find<EggTerrainSync>();
    if (!sync) return LogWarning("[DebugCommands] No EggTerrainSync in the scene");
    StartRoutine(sync->ServerHealDebug(debugHealAmount));
}

void DebugCommands::HealShell() {
    if (WarnNotServer(__func__)) return;
    auto* sync = GameObject::Find<EggShellSync>();
    if (!sync) return LogWarning("[DebugCommands] No EggShellSync in the scene");
    StartRoutine(sync->ServerHealOvernight(debugHealShellDepth));
}

void DebugCommands::HealHotSpots() {
    if (WarnNotServer(__func__)) return;
    EggHealDirector* director = EggHealDirector::Instance();
    if (!director) return LogWarning("[DebugCommands] No EggHealDirector in the scene");
    StartRoutine(director->ServerHealHotSpots());
}

// Heat

void DebugCommands::HeatAtPlayer() {
    if (WarnNotServer(__func__)) return;
    AgitationManager* egg = AgitationManager::Instance();
    if (!egg) return LogWarning("[DebugCommands] No AgitationManager in the scene");
    std::vector<Player*> players = Player::All();
    if (players.empty()) return LogWarning("[DebugCommands] No Player in the scene");
    egg->AddActivity(players[0]->WorldPosition(), debugHeatActivity);
    auto hottest = egg->HottestSpot();
    LogInfo("[DebugCommands] Added {} activity at the player, hottest spot now {}", debugHeatActivity,
            FormatValue(hottest ? hottest->heat01 : 0, "P0"));
}

void DebugCommands::ReportDangerAtPlayer() {
    const AgitationManager* egg = AgitationManager::Instance();
    if (!egg) return LogWarning("[DebugCommands] No AgitationManager in the scene");
    if (!Player::Local()) return LogWarning("[DebugCommands] No local player");
    constexpr float AimRange = 5;
    Vector3 point = Player::Local()->WorldPosition();
    const char* where = "where you're standing";
    const Camera* eye = Player::Local()->ViewCamera();
    RaycastHit hit;
    if (eye && Physics::Raycast(eye->transform.Position(), eye->transform.Forward(), hit, AimRange)) {
        point = hit.point;
        where = "at what you're aiming at";
    }
    LogInfo("[DebugCommands] Danger {}: {}, gauge {}", where,
            FormatValue(egg->DangerAtWorldPoint(point), "P0"),
            FormatValue(AgitationManager::Agitation01(), "P0"));
}

void DebugCommands::SeedDangerClusters(std::string_view count) {
    if (WarnNotServer(__func__)) return;
    constexpr int UsualCount = 3;
    AgitationManager* egg = AgitationManager::Instance();
    if (!egg) return LogWarning("[DebugCommands] No AgitationManager in scene");
    std::optional<int32_t> clusters = count.empty() ? UsualCount : Parse<int32_t>(count);
    if (!clusters)
        LogWarning("[DebugCommands] Can't parse cluster count from '{}', using {}", count, UsualCount);
    egg->DebugSeedDangerClusters(clusters.value_or(UsualCount));
}

// Deposits

void DebugCommands::GiveDeposits() {
    if (WarnNotServer(__func__)) return;
    const Player* player = Player::Local();
    if (!player) return LogWarning("[DebugCommands] No local player to drop deposits by");
    if (!player->GetCharacter())
        return LogWarning("[DebugCommands] Local player has no character to drop deposits by");
    const auto* manager = GameObject::Find<TerrainDepositManager>();
    if (!manager) return LogWarning("[DebugCommands] No TerrainDepositManager in the scene");

    const char* resource = TypeOf<ResourceType>().Names()[size_t(debugDepositType)];
    const TerrainDepositType* type = nullptr;
    for (const auto& each : manager->DepositTypes())
        if (!type && each && each->resourceType == debugDepositType) type = each.get();
    if (!type) return LogWarning("[DebugCommands] No TerrainDepositType is set to {}", resource);
    if (!type->freedDepositPrefab) return LogWarning("[DebugCommands] {} has no freed deposit", resource);
    if (type->staticFixture) return LogWarning("[DebugCommands] {} is a static fixture", resource);

    const Transform& body = player->GetCharacter()->transform;
    Vector3 centre = body.Position() + body.Forward() * 1.2f + Vector3(0, 0.6f, 0);
    Random& random = Dice();
    for (int i = 0; i < debugDepositCount; ++i) {
        float angle = 2 * Pi * float(i) / float(debugDepositCount);
        Vector3 place = centre + Vector3(Cos(angle), 0, Sin(angle)) * debugDepositSpread;
        Quaternion turn =
            Quaternion::LookRotation(random.OnSphere()) * Quaternion::Euler(0, 0, random.Float(0, 360));
        FreedDeposit::ServerSpawnLoose(type, place, turn, {0, 1, 0}, 0);
    }
    LogInfo("[DebugCommands] Dropped {}x {} ({} units each) by the local player", debugDepositCount, resource,
            type->baseUnits);
}
