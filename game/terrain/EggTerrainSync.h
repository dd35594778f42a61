// Keeps the egg's flesh identical on all peers. The server applies each edit to its own terrain and sends the edit,
// never the result; every client applies the same edits in the same order. A joiner first gets a snapshot, holds back
// the edits that arrive in the meantime, and applies them afterwards.
//
//     EggTerrainSync.cpp          digging
//     EggTerrainSync_Payout.cpp   what digging pays
//     EggTerrainSync_Join.cpp     joiners, and reloaded worlds
//     EggTerrainSync_Healing.cpp  heals, and players they mustn't bury
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/session/ReplaySync.h"
#include "game/terrain/CarvePrimitive.h"
#include "game/terrain/EggTerrainSaveData.h"
#include "game/terrain/IDiggableTerrain.h"
#include "game/terrain/queries/EggDrainField.h"

#include <array>
#include <deque>
#include <functional>
#include <optional>

class EggFleshPickup;
class EggTerrain;
class EggContents;
class TerrainSpike;
struct FleshLauncher;

class EggTerrainSync : public NetworkComponent, public IDiggableTerrain, public ReplaySync {
    COMPONENT(EggTerrainSync, NetworkComponent);

public:
    // Digging, on any peer. Masks have a bit for each type of flesh.
    float VoxelSize() const override;
    TerrainType* TypeAt(Vector3 worldPoint) const override;
    void RequestDig(Vector3 worldPoint, float strength, float radius, Vector3 hitNormal,
                    Types breakable) override;
    void RequestDig(Vector3 worldPoint, float weight, float radius, Vector3 hitNormal,
                    uint8_t allowedTypeMask);
    void RequestTerraform(Vector3 worldPoint, float weight, float radius, uint8_t allowedTypeMask);
    void RequestDislodge(int depositId);
    uint8_t BuildBreakMask(Types types) const;
    uint8_t SanitizeTypeMask(uint8_t mask) const;

    // On the server
    void ServerExplode(Vector3 worldCentre, float strength, float radius, float maxVolumePerPickup,
                       Types breakable, uint64_t creditSteamId) override;
    void RequestExplosionDig(Vector3 worldPoint, float weight, float radius, float maxVolumePerPickup,
                             uint8_t allowedTypeMask, uint64_t creditSteamId);
    void ServerCarve(const std::vector<CarvePrimitive>& localShape, float weight); // even while it is busy
    void ServerDislodgeDeposit(int depositId);
    void ServerTellCollected(int depositId) { Send<&EggTerrainSync::RpcDepositCollected>(depositId); }
    bool ServerWorldBusy() const; // no edit is accepted

    static Event<Vector3, float>& ServerMined();      // world point and volume
    static Event<int, Vector3>& ServerMinedLayer();   // the most common type
    static Event<int>& ServerMinedLayerSubstantial(); // each type with more than a trace
    static EggDrainField* Drain();                    // the server's; null elsewhere
    void LogDrainState() const;                       // for developers

    // Joiners
    Step JoinStep() const override { return Terrain; }
    void ServerExpectReplay(Connection& client) override;
    void SyncToClient(Connection& client) override;

    // When the host loads another state of the world: reset, load, then all clients are sent everything again.
    void BroadcastReset() override;

    // Heals, on the server. The routines end when the heal does.
    bool ServerHealBusy() const;
    Routine ServerHealOvernight();
    Routine ServerHealTick(float amount, bool settle);
    Routine ServerHealDebug(float amount);
    Routine ServerHealAt(Vector3 worldCentre, float worldRadius, float amount, bool settle,
                         bool respectShoring, float duration, float growthMetres);
    Routine ServerSweepBuried(bool playersOnly);
    Routine ServerSweepBuriedPlayers() { return ServerSweepBuried(true); }
    static std::vector<Vector4> GatherProtectSpheres(); // around spikes and players: centre, radius
    float survivalFactor01 = 0;                         // how much of the overnight heal is skipped

    static void Register(TerrainSpike& spike);
    static void Unregister(TerrainSpike& spike);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;
    void OnDestroy() override;
    void OnServerStart() override;
    void OnServerStop() override;

private:
    // One edit as clients receive it
    struct TerraformOp {
        Vector3 point; // local; for a heal, in world space
        float weight = 0;
        float radius = 0;
        uint8_t allowedTypeMask = 0;
        std::vector<CarvePrimitive> shape = {};
        bool isHeal = false;
        bool settle = false;
        std::vector<Vector4> protect = {};
        float growth = 0;
        std::vector<CarvePrimitive> pockets = {};
    };

    void CmdRequestDig(Connection& sender, Vector3 localPoint, float effectiveWeight, float radius,
                       Vector3 worldPoint, Vector3 hitNormal, uint8_t allowedTypeMask);
    void CmdRequestTerraform(Vector3 localPoint, float effectiveWeight, float radius,
                             uint8_t allowedTypeMask);
    void CmdRequestDislodge(Connection& sender, int depositId);
    void RpcApplyTerraformExcludeServer(Vector3 localPoint, float effectiveWeight, float radius,
                                        uint8_t allowedTypeMask);
    void RpcApplyShapeCarveExcludeServer(std::vector<CarvePrimitive> shape, float effectiveWeight);
    void RpcDislodgeDeposit(int depositId);
    void RpcDepositCollected(int depositId);

    void ServerDig(Connection* digger, Vector3 localPoint, float weight, float radius, Vector3 hitNormal,
                   uint8_t mask);
    void ServerTerraform(Vector3 localPoint, float weight, float radius, uint8_t mask);
    void ServerAccumulateOrSpawn(Vector3 worldPoint, Vector3 hitNormal, float volume, int terrainTypeId);
    void ServerReportMinedLayers();
    void ServerSpawnFleshPickup(Vector3 worldPoint, Vector3 hitNormal, float volume, int terrainTypeId);
    void ServerSpawnFleshPickupsSpread(Vector3 centre, float totalVolume, int terrainTypeId,
                                       float spreadRadius, float maxPerPickup);
    Vector3 AimOutward(Vector3 fallback, Vector3 spawnPos, Vector3 probeDir) const;
    float MaxPickupVolume() const;
    FleshLauncher Launcher() const;

    void ClientApply(TerraformOp op);
    Routine ApplyHeld();

    void StartReplay(std::vector<uint8_t> bytes);
    void TargetExpectReplay(Connection& server);
    void TargetNoReplayNeeded(Connection& server);
    void TargetSyncRemovedDeposits(Connection& server, std::vector<int> indices);
    void TargetReplayChunk(Connection& server, int chunkIndex, int totalChunks, std::vector<uint8_t> chunk);
    void CmdTerrainReplayDone(Connection& sender);
    void RpcResetTerrain();

    Routine SendReplay(Ref<Connection> client, std::function<bool()> isWanted);
    Routine Replay(std::vector<uint8_t> bytes);
    void StopReplay();

    void RpcHeal(float amount, bool settle, Vector3 worldCentre, float worldRadius,
                 std::vector<Vector4> protect, float growthMetres, std::vector<CarvePrimitive> pockets);
    Routine ServerHeal(float amount, bool settle, Vector3 worldCentre, float worldRadius, bool protects,
                       float duration, float growthMetres);
    Routine HealLocal(TerraformOp heal);
    std::vector<CarvePrimitive> ServerGatherPockets(Vector3 worldCentre, float worldRadius) const;
    void SweepBuried(std::span<const float> field, Vector3Int size, bool playersOnly);
    void CheckSpikeAnchors();

    // No client can dig harder than the strongest tool.
    float _maxDigStrength = 1, _maxDigRadius = 0.6f;

    // Pieces of what was dug. Volumes are in m³.
    Ref<EggFleshPickup> _fleshPickupPrefab;
    float _pickupForce = 2; // their initial speed
    float _minPickupVolume = 0.05f;
    int _maxPickupUnits = 10; // the most that one is worth; 0: no limit
    float _splitSpread = 0.15f;
    float _spawnAim = 0.85f;       // how far they are turned toward the way out, 0 to 1
    float _mineLayerMinVoxels = 2; // from this many on, a dig counts as mining the layer
    std::array<float, 8> _accumulated{};   // of each type, for the next piece
    std::array<float, 8> _openedPerBand{}; // in voxels, over all digs

    float _overnightHeal = 0; // with 0.35, walls grow 0.3 m inwards in a night
    EggDrainField _drainField;

    Ref<EggTerrain> _terrain;
    Ref<EggContents> _depositManager;

    // On clients: edits waiting their turn
    std::deque<TerraformOp> _replayBuffer;
    RoutineHandle _clientReplayRoutine, _applyRoutine;

    bool _healSequenceActive = false;
    int _lastSpikeCheckVersion = -1;
    double _nextSpikeCheck = 0;
    int64_t _lastChunkBuiltFrame = -1;
};
