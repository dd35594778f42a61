// All pieces that lie about to be gathered, on every peer by the same ids.
//
// Who gathers a piece claims it on the server: a result of 0 or more is its units, and its object is the
// claimer's from then on. The claimer tells the clients the id; they untrack it and move the object as they
// like.
//
//     int units = manager->Claim(id);
//     if (units < 0) return; // somebody else was quicker
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkComponent.h"
#include "game/economy/ResourceData.h"

#include <functional>

class ResourcePickup;

class ResourcePickupManager : public NetworkComponent {
    COMPONENT(ResourcePickupManager, NetworkComponent);

public:
    static ResourcePickupManager* Instance();

    float shellAreaToUnits = 50, fleshVolumeToUnits = 150;
    std::vector<std::shared_ptr<ResourceData>> resourceDataEntries;

    int AreaToUnits(float area) const;     // of a piece of shell, at least 1
    int VolumeToUnits(float volume) const; // of a piece of flesh, at least 1
    float UnitsToVolume(int units) const;
    const ResourceData* GetResourceData(ResourceType type) const; // none for what has no price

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

protected:
    void Awake() override;

private:
    void RpcRemove(int id);
    void RemoveLocal(int id);

    OrderedMap<int, Ref<ResourcePickup>> _pickups;
    int _nextId = 0;
};
