// All pieces that are lying around to be gathered, with the same ids on every peer.
//
// To gather a piece, claim it on the server. A result of 0 or more is its units, and its object belongs to the claimer
// from then on. The claimer sends the id to the clients; they untrack it and move the object as they like.
//
//     int units = manager->Claim(id);
//     if (units < 0) return; // somebody else was quicker
//
//     ResourcePickupManager.cpp           the registry
//     ResourcePickupManager_Join.cpp      joiners, saves, and worlds that are reloaded
//     ResourcePickupManager_Visuals.cpp   how a piece is made from what is known of it
//     ResourcePickupManager_Settling.cpp  pieces that lose what they rest on
//     ResourcePickupManager_Carrying.cpp  pieces that ride on towers
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/math/Shapes.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/pickups/CarriedPickup.h"
#include "game/pickups/ResourcePickupSaveData.h"
#include "game/session/JoinSync.h"
#include "game/words/ResourceType.h"

#include <functional>

class PickupSettler;
class PushableScaffold;
class ResourcePickup;

// The visuals of types that nothing else describes.
struct PickupVisual {
    ResourceType type = ResourceType::Unknown;
    Ref<GameObject> visual;
    RECORD(PickupVisual);
};

class ResourcePickupManager : public NetworkComponent,
                              public JoinSync,
                              public Singleton<ResourcePickupManager> {
    COMPONENT(ResourcePickupManager, NetworkComponent);

public:
    static constexpr int FirstDepositId = 1000000; // of deposits in the egg; pickups have lower ids

    float shellAreaToUnits = 50, fleshVolumeToUnits = 150;
    std::vector<PickupVisual> visualTemplates;
    int AreaToUnits(float area) const;     // of a piece of shell, at least 1
    int VolumeToUnits(float volume) const; // of a piece of flesh, at least 1
    float UnitsToVolume(int units) const;

    // Its units and scale are already set.
    void Register(int id, ResourcePickup& pickup, ResourceType type, int sourceId);
    ResourcePickup* GetPickup(int id) const; // null if it is gone, or not here yet
    void Untrack(int id);                    // on clients, when a claimed piece moves away

    // On the server.
    int NextId();
    int Claim(int id);    // its units, or -1 if somebody else was quicker
    bool Collect(int id); // it vanishes on every peer
    using Filter = std::function<bool(ResourcePickup&)>;
    ResourcePickup* ServerFindNearest(Vector3 position, float radius, std::optional<ResourceType> type = {},
                                      const Filter& accept = nullptr);
    float ServerShellFractionOnEgg() const; // -1 while it isn't known

    // On the server: pickups resting there fall, and keep their id wherever they come to rest.
    void UnsupportPickupsNear(Vector3 center, float radius);
    void UnsupportPickupsInBox(Vector3 center, Vector3 halfExtents, Quaternion orientation);

    // On a joiner whose shell isn't there yet: a peeled chunk has come to rest, and becomes a pickup later.
    void DeferShellPickup(int pickupId, int chunkId, Vector3 position, Quaternion rotation);
    // A pickup that is waiting for the shell came to rest elsewhere.
    void OverridePendingPose(int id, Vector3 position, Quaternion rotation);

    // Joiners, saves, and reloaded worlds: reset, load, then send everything to all clients again.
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

    // A piece that this client can't make before it has the session's shell.
    struct Waiting {
        PickupEntry entry;
        PickupGeometry geometry;
        bool unitsFromArea = false;
        bool gone = false; // it has been taken since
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

    // On the server: the settlers of falling pickups, by pickup id, and the pickups waiting for one.
    OrderedMap<int, Ref<PickupSettler>> _settlers;
    OrderedSet<int> _pendingSettle;

    SyncMap<int, CarriedPickup> _carried{this, &ResourcePickupManager::OnCarriedChanged};
    OrderedSet<int> _carryDirty; // on the server: what has come to rest since the last check
    float _carryPollTimer = 0;

    // On clients that are joining.
    int _pendingPickupCount = 0;
    std::vector<Waiting> _waiting;
    RoutineHandle _spawnWaiting, _cleanup;
};
