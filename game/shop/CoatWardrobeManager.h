// Keeps track of the coats that players own and wear. Shops sell them, and wardrobes change them; both ask here.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Singleton.h"
#include "game/player/body/CoatColors.h"
#include "game/shop/CoatCatalog.h"

struct CoatOwnership {
    uint64_t steamId = 0;
    uint64_t ownedMask = 0; // coats that were bought, a bit for each
    int equipped = -1;      // -1: no coat
    RECORD(CoatOwnership);
};

struct CoatPlayerSaveEntry {
    uint64_t steamId = 0;
    std::vector<std::string> ownedCoatIds;
    std::string equippedCoatId;
    RECORD(CoatPlayerSaveEntry);
};
struct CoatSaveData {
    std::vector<CoatPlayerSaveEntry> players;
    RECORD(CoatSaveData);
};

class CoatWardrobeManager : public NetworkComponent,
                            public CoatColors,
                            public Singleton<CoatWardrobeManager> {
    COMPONENT(CoatWardrobeManager, NetworkComponent);

public:
    static Event<uint64_t>& AnyCoatChanged() { return CoatColors::AnyChanged(); }

    // On any peer.
    const CoatCatalog* Catalog() const { return _catalog.get(); }
    bool IsOwned(uint64_t player, int coat) const;
    uint64_t GetOwnedMask(uint64_t player) const;
    int GetEquipped(uint64_t player) const; // -1: no coat
    Color GetEquippedColor(uint64_t player) const override;
    std::vector<int> GetOwnedIndices(uint64_t player) const;
    bool OwnsEveryCoat(uint64_t player) const;

    // On the server; false if nothing changes.
    bool ServerBuy(uint64_t player, int coat);
    bool ServerEquip(uint64_t player, int coat);
    void ServerDressNewcomers() override; // each in the free coat that the fewest others in the world wear
    CoatSaveData GetSaveData() const;
    void LoadSaveData(const CoatSaveData& data);

protected:
    void Awake() override;
    void OnClientStart() override;

private:
    const CoatOwnership* Find(uint64_t player) const;
    CoatOwnership EntryOf(uint64_t player) const; // even for players who have none yet
    void Write(CoatOwnership entry);
    void OnEntriesChanged(SyncChange change, int index, const CoatOwnership& old, const CoatOwnership& now);

    std::shared_ptr<CoatCatalog> _catalog; // set in the scene
    SyncList<CoatOwnership> _entries{this, &CoatWardrobeManager::OnEntriesChanged};
};
