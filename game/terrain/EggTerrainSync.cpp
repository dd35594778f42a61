#include "game/terrain/EggTerrainSync.h"

#include "engine/base/Log.h"
#include "engine/net/ClientAllowance.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/FrameBudget.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/items/ClientHands.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"
#include "game/settings/DebugConsole.h"
#include "game/terrain/DepositCarveShape.h"
#include "game/terrain/EggContents.h"
#include "game/terrain/EggFleshPickup.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainChunk.h"
#include "game/terrain/TerrainTypeRegistry.h"

COMPONENT_CLASS(EggTerrainSync) {
    PRIVATE_FIELDS(maxDigStrength, maxDigRadius, fleshPickupPrefab, pickupForce, minPickupVolume,
                   mineLayerMinVoxels, maxPickupUnits, splitSpread, spawnAim, overnightHeal, drainField);
    type.Requires<EggTerrain>();
    COMMAND(CmdRequestDig, AnyClient);
    COMMAND(CmdRequestTerraform, AnyClient);
    COMMAND(CmdRequestDislodge, AnyClient);
    RPC(RpcApplyTerraformExcludeServer);
    RPC(RpcApplyShapeCarveExcludeServer);
    RPC(RpcDislodgeDeposit);
    RPC(RpcDepositCollected);
    TARGET(TargetExpectReplay);
    TARGET(TargetNoReplayNeeded);
    TARGET(TargetSyncRemovedDeposits);
    TARGET(TargetReplayChunk);
    COMMAND(CmdTerrainReplayDone, AnyClient);
    RPC(RpcResetTerrain);
    RPC(RpcHeal);
}

namespace {
PeerLocal<Event<Vector3, float>> s_mined;
PeerLocal<Event<int, Vector3>> s_minedLayer;
PeerLocal<Event<int>> s_minedLayerSubstantial;
PeerLocal<Ref<EggTerrainSync>> s_draining;
}

Event<Vector3, float>& EggTerrainSync::ServerMined() { return *s_mined; }
Event<int, Vector3>& EggTerrainSync::ServerMinedLayer() { return *s_minedLayer; }
Event<int>& EggTerrainSync::ServerMinedLayerSubstantial() { return *s_minedLayerSubstantial; }
EggDrainField* EggTerrainSync::Drain() { return *s_draining ? &(*s_draining)->_drainField : nullptr; }

void EggTerrainSync::Awake() {
    _terrain = gameObject.Get<EggTerrain>();
    _depositManager = gameObject.Get<EggContents>();
}

void EggTerrainSync::OnEnable() {
    EggTerrainChunk::MeshBuilt().Add(
        this, [this](EggTerrainChunk&) { _lastChunkBuiltFrame = Time::FrameNumber(); });
}
void EggTerrainSync::OnDisable() { EggTerrainChunk::MeshBuilt().Remove(this); }

void EggTerrainSync::OnServerStart() {
    NetworkServer::Disconnected().Add(this, [this](Connection& client) { Forget(client); });
    _drainField.Bind(*_terrain);
    *s_draining = *this;
}

void EggTerrainSync::OnServerStop() {
    NetworkServer::Disconnected().Remove(this);
    if (*s_draining == this) *s_draining = nullptr;
    _drainField.Reset();
}

void EggTerrainSync::OnDestroy() { _drainField.Reset(); }

void EggTerrainSync::Update() {
    if (!IsServer()) return;
    _drainField.Tick(ServerWorldBusy());
    CheckSpikeAnchors();
}

bool EggTerrainSync::ServerWorldBusy() const {
    return !_terrain->IsInitialized() || _terrain->IsReplaying() || SaveManager::LoadInProgress();
}

float EggTerrainSync::VoxelSize() const { return _terrain->VoxelEdgeWorld(); }

TerrainType* EggTerrainSync::TypeAt(Vector3 worldPoint) const {
    TerrainTypeRegistry* registry = _terrain->TypeRegistry();
    return registry ? registry->GetType(_terrain->VisibleTypeAt(worldPoint)).get() : nullptr;
}

uint8_t EggTerrainSync::BuildBreakMask(Types types) const {
    TerrainTypeRegistry* registry = _terrain->TypeRegistry();
    if (types.empty() || !registry) return 255;
    uint8_t mask = 0;
    for (auto& type : types)
        if (int id = registry->GetTypeId(type.get()); id >= 0 && id < 8) mask |= uint8_t(1 << id);
    return mask;
}

uint8_t EggTerrainSync::SanitizeTypeMask(uint8_t mask) const {
    TerrainTypeRegistry* registry = _terrain->TypeRegistry();
    return registry ? uint8_t(mask & ~(255 << registry->TypeCount())) : mask;
}

void EggTerrainSync::RequestDig(Vector3 worldPoint, float strength, float radius, Vector3 hitNormal,
                                Types breakable) {
    RequestDig(worldPoint, strength, radius, hitNormal, BuildBreakMask(breakable));
}

// There is no prediction: a client's flesh changes when the server says so.
void EggTerrainSync::RequestDig(Vector3 worldPoint, float weight, float radius, Vector3 hitNormal,
                                uint8_t allowedTypeMask) {
    Vector3 local = transform.ToLocalPoint(worldPoint);
    if (IsServer())
        ServerDig(NetworkServer::OwnClient(), local, weight, radius, hitNormal, allowedTypeMask);
    else
        Send<&EggTerrainSync::CmdRequestDig>(local, weight, radius, worldPoint, hitNormal, allowedTypeMask);
}

// The world point is derived from the local one, whatever the client says.
void EggTerrainSync::CmdRequestDig(Connection& sender, Vector3 localPoint, float effectiveWeight,
                                   float radius, Vector3, Vector3 hitNormal, uint8_t allowedTypeMask) {
    if (effectiveWeight < 0 || radius < 0 || !ClientAllowance::Work().Take(sender)) return;
    Vector3 place = transform.ToWorldPoint(localPoint);
    if (!ClientHands::Strike(sender, {SwingToolKind::Pickaxe, SwingToolKind::Shovel}, place)) return;
    ServerDig(&sender, localPoint, Min(effectiveWeight, _maxDigStrength), Min(radius, _maxDigRadius),
              hitNormal, SanitizeTypeMask(allowedTypeMask));
}

void EggTerrainSync::ServerDig(Connection* digger, Vector3 localPoint, float weight, float radius,
                               Vector3 hitNormal, uint8_t mask) {
    if (ServerWorldBusy()) return;
    auto pay = [this, localPoint, hitNormal, digger = Ref<Connection>(digger)](float voxels, int type) {
        float volume = voxels * _terrain->VoxelVolume();
        if (volume <= 0) return;
        ServerAccumulateOrSpawn(transform.ToWorldPoint(localPoint), hitNormal, volume, type);
        ShiftSummaryManager::ServerReportWork(digger.Get(), WorkCategory::Mine, 1);
        Achievements::ServerAddFloatStat(digger.Get(), "TERRAIN_VOLUME", volume);
    };
    _terrain->ApplyTerraform(localPoint, weight, radius, mask, pay);
    Send<&EggTerrainSync::RpcApplyTerraformExcludeServer>(localPoint, weight, radius, mask);
    ShiftSummaryManager::ServerReportHit(digger);
}

void EggTerrainSync::RequestTerraform(Vector3 worldPoint, float weight, float radius,
                                      uint8_t allowedTypeMask) {
    Vector3 local = transform.ToLocalPoint(worldPoint);
    if (!IsServer())
        Send<&EggTerrainSync::CmdRequestTerraform>(local, weight, radius, allowedTypeMask);
    else
        ServerTerraform(local, weight, radius, allowedTypeMask);
}

void EggTerrainSync::ServerTerraform(Vector3 localPoint, float weight, float radius, uint8_t mask) {
    if (ServerWorldBusy()) return;
    _terrain->ApplyTerraform(localPoint, weight, radius, mask);
    Send<&EggTerrainSync::RpcApplyTerraformExcludeServer>(localPoint, weight, radius, mask);
}

// A developer's tool: it can also fill, and nobody is paid.
void EggTerrainSync::CmdRequestTerraform(Vector3 localPoint, float effectiveWeight, float radius,
                                         uint8_t allowedTypeMask) {
    if (DebugConsole::CheatsUnlocked())
        ServerTerraform(localPoint, effectiveWeight, radius, SanitizeTypeMask(allowedTypeMask));
}

void EggTerrainSync::ServerExplode(Vector3 worldCentre, float strength, float radius,
                                   float maxVolumePerPickup, Types breakable, uint64_t creditSteamId) {
    RequestExplosionDig(worldCentre, strength, radius, maxVolumePerPickup, BuildBreakMask(breakable),
                        creditSteamId);
}

void EggTerrainSync::RequestExplosionDig(Vector3 worldPoint, float weight, float radius,
                                         float maxVolumePerPickup, uint8_t allowedTypeMask,
                                         uint64_t creditSteamId) {
    SERVER_ONLY();
    if (ServerWorldBusy()) return;
    uint8_t mask = SanitizeTypeMask(allowedTypeMask);
    Vector3 local = transform.ToLocalPoint(worldPoint);
    auto pay = [=, this](float voxels, int type) {
        float volume = voxels * _terrain->VoxelVolume();
        if (volume <= 0) return;
        ServerMined().Raise(worldPoint, volume);
        ServerMinedLayer().Raise(type, worldPoint);
        ServerReportMinedLayers();
        ServerSpawnFleshPickupsSpread(worldPoint, volume, type, radius, maxVolumePerPickup);
        Achievements::ServerAddFloatStat(creditSteamId, "TERRAIN_VOLUME", volume);
    };
    _terrain->ApplyTerraform(local, weight, radius, mask, pay);
    Send<&EggTerrainSync::RpcApplyTerraformExcludeServer>(local, weight, radius, mask);
}

void EggTerrainSync::ServerCarve(const std::vector<CarvePrimitive>& localShape, float weight) {
    SERVER_ONLY();
    _terrain->ApplyShapeCarve(localShape, weight);
    Send<&EggTerrainSync::RpcApplyShapeCarveExcludeServer>(localShape, weight);
}

void EggTerrainSync::RequestDislodge(int depositId) {
    if (IsServer())
        ServerDislodgeDeposit(depositId);
    else
        Send<&EggTerrainSync::CmdRequestDislodge>(depositId);
}

void EggTerrainSync::CmdRequestDislodge(Connection& sender, int depositId) {
    std::optional<Vector3> place = _depositManager ? _depositManager->ExposedAt(depositId) : std::nullopt;
    if (place && ClientHands::Strike(sender, {SwingToolKind::Pickaxe}, *place))
        ServerDislodgeDeposit(depositId);
}

void EggTerrainSync::ServerDislodgeDeposit(int depositId) {
    SERVER_ONLY();
    if (ServerWorldBusy()) return;
    if (!_depositManager || !_depositManager->ExposedAt(depositId)) return;
    _depositManager->Dislodge(depositId);
    PlaytestReport::Dislodged();
    Send<&EggTerrainSync::RpcDislodgeDeposit>(depositId);
}

void EggTerrainSync::RpcDislodgeDeposit(int depositId) {
    if (!IsServer() && _depositManager) _depositManager->Dislodge(depositId);
}

void EggTerrainSync::RpcDepositCollected(int depositId) {
    if (!IsServer() && _depositManager) _depositManager->OnDepositCollected(depositId);
}

// The host's own client uses the server's terrain, where this has already been done.
void EggTerrainSync::RpcApplyTerraformExcludeServer(Vector3 localPoint, float effectiveWeight, float radius,
                                                    uint8_t allowedTypeMask) {
    if (!IsServer()) ClientApply({localPoint, effectiveWeight, radius, allowedTypeMask});
}

void EggTerrainSync::RpcApplyShapeCarveExcludeServer(std::vector<CarvePrimitive> shape,
                                                     float effectiveWeight) {
    if (!IsServer() && shape.size() <= DepositCarveShape::MaxPrimitives)
        ClientApply({.weight = effectiveWeight, .allowedTypeMask = 255, .shape = std::move(shape)});
}

// Edits run in the order in which they arrived. They wait for a snapshot that is expected or being restored, and for a
// running heal.
void EggTerrainSync::ClientApply(TerraformOp op) {
    if (_replayBuffer.size() == MostHeld) return;
    _replayBuffer.push_back(std::move(op));
    bool isBusy = _clientReplayRoutine.IsRunning() || _applyRoutine.IsRunning();
    if (ClientReplayDone() && !isBusy) _applyRoutine = StartRoutine(ApplyHeld());
}

Routine EggTerrainSync::ApplyHeld() {
    FrameBudget budget(HeldBudgetMs);
    while (!_replayBuffer.empty()) { // more can arrive in the meantime
        TerraformOp op = std::move(_replayBuffer.front());
        _replayBuffer.pop_front();
        if (op.isHeal)
            co_await HealLocal(std::move(op));
        else if (!op.shape.empty())
            _terrain->ApplyShapeCarve(op.shape, op.weight, op.allowedTypeMask);
        else
            _terrain->ApplyTerraform(op.point, op.weight, op.radius, op.allowedTypeMask);
        if (!budget.IsUsedUp()) continue;
        co_await NextFrame{};
        budget.Restart();
    }
}
