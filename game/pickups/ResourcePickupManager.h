// All pieces that lie about to be gathered, on every peer by the same ids.
//
// Who gathers a piece claims it on the server: a result of 0 or more is its units, and its object is the
// claimer's from then on. The claimer tells the clients the id; they untrack it and move the object as they
// like.
//
//     int units = manager->Claim(id);
//     if (units < 0) return; // somebody else was quicker
//
//     ResourcePickupManager.cpp           the registry
//     ResourcePickupManager_Join.cpp      joiners, saves, and worlds that are loaded anew
//     ResourcePickupManager_Visuals.cpp   how a piece is made from what is known of it
//     ResourcePickupManager_Settling.cpp  pieces that lose what they rest on
//     ResourcePickupManager_Carrying.cpp  pieces that ride on towers
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/math/Shapes.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/pickups/CarriedPickup.h"
#include "game/pickups/ResourcePickupSaveData.h"
#include "game/session/JoinSync.h"
#include "game/words/ResourceType.h"

#include <functional>

class PickupSettler;
class PushableScaffold;
class ResourcePickup;

// How pickups of a type look that nothing else describes.
struct PickupVisual {
    ResourceType type = ResourceType::Unknown;
    Ref<GameObject> visual;
    RECORD(PickupVisual);
};

class ResourcePickupManager : public NetworkComponent, public JoinSync {
    COMPONENT(ResourcePickupManager, NetworkComponent);

public:
    static constexpr int FirstDepositId = 1000000; // of what lies buried in the egg; pickups have lower ones
    static ResourcePickupManager* Instance();

    float shellAreaToUnits = 50, fleshVolumeToUnits = 150;
    std::vector<PickupVisual> visualTemplates;
    int AreaToUnits(float area) const;     // of a piece of shell, at least 1
    int VolumeToUnits(float volume) const; // of a piece of flesh, at least 1
    float UnitsToVolume(int units) const;

    // Its units and scale are set already.
    void Register(int id, ResourcePickup& pickup, ResourceType type, int sourceId);
    ResourcePickup* GetPickup(int id) const; // none if it is gone, or not here yet
    void Untrack(int id);                    // on clients, when a claimed piece moves off

    // On the server.
    int NextId();
    int Claim(int id);    // its units; -1 when nobody has it
    bool Collect(int id); // it vanishes on every peer
    using Filter = std::function<bool(ResourcePickup&)>;
    ResourcePickup* ServerFindNearest(Vector3 position, float radius, std::optional<ResourceType> type = {},
                                      const Filter& accept = nullptr);
    float ServerShellFractionOnEgg() const; // -1 while nobody can tell

    // On the server: what rests there falls, and lies with the same id wherever it comes to rest.
    void UnsupportPickupsNear(Vector3 center, float radius);
    void UnsupportPickupsInBox(Vector3 center, Vector3 halfExtents, Quaternion orientation);

    // On a joiner whose shell is not there yet: a peeled chunk came to rest, and becomes a pickup later.
    void DeferShellPickup(int pickupId, int chunkId, Vector3 position, Quaternion rotation);
    // A pickup that waits for the shell came to rest elsewhere.
    void OverridePendingPose(int id, Vector3 position, Quaternion rotation);

    // Joiners, saves, and a world that is loaded anew: reset, load, then all clients anew.
    Step JoinStep() const override { return Pickups; }
    void SyncToClient(Connection& client) override;
    void BroadcastReset() override;
    ResourcePickupSaveData GetSaveData() const;
    void LoadSaveData(const ResourcePickupSaveData& data);

protected:
    void Awake() override;
    void Update() override;

private:
    friend class PickupSettler; // OnSettlerFinished

    // A piece that this client can't make before its shell is the session's.
    struct Waiting {
        PickupEntry entry;
        PickupGeometry geometry;
        bool unitsFromArea = false;
        bool gone = false; // it was taken meanwhile
    };

    void RpcRemove(int id);
    void RemoveLocal(int id);
    void Clear();

    void TargetSetExpectedPickupCount(Connection&, int count);
    void TargetSpawnPickup(Connection&, PickupEntry entry, PickupGeometry geometry);
    void RpcClearPickups();
    PickupEntry Describe(int id, const ResourcePickup& pickup) const;
    std::vector<std::pair<PickupEntry, PickupGeometry>> DescribeAll() const;
    void Wait(Waiting pickup);
    Routine SpawnWaiting();
    void SpawnLocal(const Waiting& pickup);
    Waiting* FindWaiting(int id);
    bool ShellIsReady() const;
    void CleanUp();
    Routine CleanupUnclaimedPeels();

    GameObject* ReconstructVisual(const PickupEntry& entry) const;
    GameObject* ReconstructShell(const PickupEntry& entry, const PickupGeometry& geometry) const;
    GameObject* TakeShellChunk(int chunkId) const;
    const GameObject* FleshVisual(const PickupEntry& entry) const;

    void Unsupport(const std::function<bool(const Bounds&)>& concerns);
    void SpawnSettler(ResourcePickup& pickup);
    void OnSettlerFinished(int pickupId);
    void ServeQueue();
    bool HasFreeSettler();
    void StopSettling();

    void ServerUpdateCarry();
    PushableScaffold* FindSupportingScaffold(ResourcePickup& pickup, uint32_t layers) const;
    void OnCarriedChanged(SyncChange change, const int& id, const CarriedPickup& old,
                          const CarriedPickup& now);
    void ApplyCarry(int id);

    // Set by the scene.
    Ref<PickupSettler> _settlerTemplate;
    int _maxActiveSettlers = 20;
    bool _useStoredShellGeometry = true;

    OrderedMap<int, Ref<ResourcePickup>> _pickups;
    int _nextId = 0; // on the server

    // On the server: what makes pickups fall, by their ids, and which of them wait for that.
    OrderedMap<int, Ref<PickupSettler>> _settlers;
    OrderedSet<int> _pendingSettle;

    SyncMap<int, CarriedPickup> _carried{this, &ResourcePickupManager::OnCarriedChanged};
    OrderedSet<int> _carryDirty; // on the server: what has come to rest since the last look
    float _carryPollTimer = 0;

    // On clients that join.
    int _pendingPickupCount = 0;
    std::vector<Waiting> _waiting;
    RoutineHandle _spawnWaiting, _cleanup;
};
