// The earth that fills the tunnels until a crew digs it away. Every peer builds the same from the scene and repeats the
// server's digs; joiners and saves get the whole dug field.
//
//     TunnelTerrain.cpp          setting up, and what is where
//     TunnelTerrain_Digging.cpp  digs, blasts, and what they pay
//     TunnelTerrain_Deposits.cpp what is buried in it
//     TunnelTerrain_Sync.cpp     joiners, saves
//
// Its types are its own. As dug layers, their numbers start at DugLayers::TunnelBase.
#pragma once

#include "engine/base/OrderedSet.h"
#include "engine/net/ClientAllowance.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Singleton.h"
#include "game/deposits/DepositField.h"
#include "game/terrain/IDiggableTerrain.h"
#include "game/tunnel/TunnelField.h"
#include "game/tunnel/TunnelSaveData.h"
#include "game/words/ResourceType.h"

class EggFleshPickup;
class Mesh;
class MeshCollider;
class MeshRenderer;
class TunnelFillVolume;

class TunnelTerrain : public NetworkComponent,
                      public IDiggableTerrain,
                      private IDepositHost,
                      public Singleton<TunnelTerrain> {
    COMPONENT(TunnelTerrain, NetworkComponent);

public:
    // Digging, on any peer; blasts, on the server
    float VoxelSize() const override;
    TerrainType* TypeAt(Vector3 worldPoint) const override;
    void RequestDig(Vector3 worldPoint, float strength, float radius, Vector3 hitNormal,
                    Types breakable) override;
    void ServerExplode(Vector3 worldCentre, float strength, float radius, float maxVolumePerPickup,
                       Types breakable, uint64_t creditSteamId) override;

    bool OwnsDeposit(int depositId) const { return DepositField::Owner(depositId) == &_deposits; }
    void RequestDislodge(int depositId); // with a blow from a tool

    bool IsBuilt() const { return _built; } // until then, there is no earth
    bool MeshesSettling() const { return !_dirty.Empty(); }
    const TunnelField& Field() const { return _field; }

    bool IsSolidAt(Vector3 worldPoint) const;
    bool Covers(Vector3 worldCentre, float radius) const;
    // How many solid samples of each type are in a cone
    std::vector<int> CountLayers(Vector3 worldCentre, Vector3 worldAxis, float radius,
                                 float halfAngleDegrees) const;

    const std::vector<std::shared_ptr<TerrainType>>& GetTypes() const { return _types; }
    int IndexOf(const TerrainType* type) const; // -1 if it isn't here
    bool HasLayer(const TerrainType* type) const { return IndexOf(type) >= 0; }
    TerrainType* TypeByIndex(int index) const;
    static bool IsTunnelResource(ResourceType resource);

    // Saves, on the server, for all tunnels in the scene
    static std::function<AllTunnelsSaveData()> CaptureSaveData(); // the function can be called on any thread
    static void ApplySaveData(const AllTunnelsSaveData& data);

protected:
    void Awake() override;
    void OnDestroy() override;
    void Update() override;
    void OnServerStart() override;
    void OnClientStart() override;

private:
    // Setting up
    bool Validate() const;
    Bounds FillBounds() const;
    void BuildVirgin();
    void CreateChunks();
    void MarkDirty(Vector3Int firstSample, Vector3Int lastSample);
    void MarkAllDirty();
    void RebuildDirty(int budget); // 0: all

    // Digging
    void CmdTunnelDig(Connection& sender, Vector3 local, float strength, float radius, uint8_t typeMask,
                      Vector3 worldPoint, Vector3 hitNormal);
    void RpcDig(Vector3 local, float strength, float radius, uint8_t typeMask);
    uint8_t BuildMask(Types breakable) const;
    void ServerDig(Vector3 local, float strength, float radius, uint8_t typeMask, Vector3 hitNormal,
                   Connection* digger);
    bool CarveSphere(Vector3 centre, float strength, float radius, uint8_t typeMask,
                     TunnelField::Removed& removed);
    float ServerCarve(Vector3 local, float strength, float radius,
                      uint8_t typeMask); // returns the removed volume
    bool Carve(Vector3 centre, float reach, float strength, uint8_t typeMask, TunnelField::Removed& removed,
               const std::function<float(Vector3)>& depthInside);
    void ServerPayOut(Vector3 worldPoint, Vector3 hitNormal, float scatterRadius, float maxVolumePerPickup);
    Vector3 AimAlongRoute(Vector3 fallback, Vector3 position) const;

    // Deposits
    void BuildDeposits();
    Routine ServerOpenPockets();
    void CmdTunnelDislodge(Connection& sender, int depositId);
    void RpcDepositCollected(int depositId);
    void RpcCarveShape(std::vector<CarvePrimitive> shape, float strength);
    void ServerDislodge(int depositId);
    void ServerCheckDeposits(Vector3 local, float radius);
    bool CarveShape(const std::vector<CarvePrimitive>& shape, float strength);

    Transform& HostTransform() override { return transform; }
    bool IsReplaying() const override { return false; }
    Vector3 RandomPoint(Random& random, int fill) override;
    bool CandidateAllowed(const TerrainDepositType&, Vector3 local, float& depth) override;
    bool IsSolidUntouched(Vector3 local) override { return _field.SolidAt(local); }
    bool PlacementSafe(const TerrainDepositType&, float, float) override { return true; }
    bool IsAir(Vector3 local) override { return !_field.SolidAt(local); }
    Vector3 OutwardAt(Vector3) override { return Vector3::Up(); }
    void ServerCarve(const std::vector<CarvePrimitive>& shape, float strength) override;
    void ServerTellCollected(int depositId) override;

    // Joiners and saves
    void CmdRequestSnapshot(Connection& sender);
    void TargetSnapshotPart(Connection& server, int transfer, int index, int count,
                            std::vector<uint8_t> part);
    void RpcSnapshotPart(int transfer, int index, int count, std::vector<uint8_t> part);
    void RpcResetToVirgin();
    void SendSnapshots();                  // to whoever is waiting for one
    void SendSnapshot(Connection* target); // null: all clients
    void ReceiveSnapshotPart(int transfer, int index, int count, std::span<const uint8_t> part);
    std::span<const uint8_t> DensityBytes() const;
    void ApplyDensityBytes(std::span<const uint8_t> raw);
    void ResetToVirgin();
    void ServerRestore(const TunnelSaveData* saved);

    // Set by the scene
    float _voxelSize = 0.15f;
    int _cellsPerChunk = 16, _maxChunkRebuildsPerFrame = 4;
    std::vector<std::shared_ptr<TerrainType>> _types; // up to eight
    std::vector<Ref<TunnelFillVolume>> _fills;        // where they overlap, the later one wins
    float _broadNoise = 0.35f, _broadNoiseScale = 2;  // how many metres the earth swells by
    float _detailNoise = 0.1f, _detailNoiseScale = 0.5f;
    float _layerNoise = 0.4f, _layerNoiseScale = 1.2f; // for the borders between fills
    float _digStrengthToRate = 1;
    int _minSolidNeighbors = 5, _erodeIterations = 5, _erodePadding = 8;
    float _maxDigStrength = 1, _maxDigRadius = 0.6f; // no client can dig harder than the strongest tool
    Ref<EggFleshPickup> _fleshPickupPrefab;
    float _minPickupVolume = 0.02f; // m³
    int _maxPickupUnits = 10;
    float _splitSpread = 0.15f, _pickupSpeed = 1.5f, _spawnAim = 0.85f;
    std::string _saveId = "tunnel";
    DepositField::Settings _depositSettings;

    TunnelField _field;
    DepositField _deposits{*this, 2000000, "TunnelTerrain"};
    bool _built = false, _modified = false;

    struct Chunk {
        Vector3Int first, last; // the samples at its corners
        std::shared_ptr<Mesh> mesh;
        Ref<MeshRenderer> renderer;
        Ref<MeshCollider> collider;
    };
    std::vector<Chunk> _chunks;
    Vector3Int _chunkCount;
    OrderedSet<int> _dirty; // chunks waiting for a new mesh

    TunnelField::Removed _removed{};       // by the current dig, in samples
    std::array<float, 8> _pendingVolume{}; // still to be paid

    ClientAllowance _snapshots{0.1, 3}; // each takes long to pack
    std::vector<Ref<Connection>> _awaitSnapshot;
    int _txTransfer = 0, _rxTransfer = -1;
    std::vector<uint8_t> _rx;
};
