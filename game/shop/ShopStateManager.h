// What the shop offers today, the same at every desk: which goods are cheaper, and how many are left. The server
// decides; nights bring new sales and fill up the stocks.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/shop/ShopCatalog.h"

struct ShopSaleEntry {
    std::string itemId;
    int discountPercent = 0;
    RECORD(ShopSaleEntry);
};

struct ShopStockEntry {
    std::string itemId;
    int remaining = 0;
    RECORD(ShopStockEntry);
};

struct ShopStateSaveData {
    std::vector<ShopSaleEntry> sales;
    std::vector<ShopStockEntry> stocks;
    std::vector<std::string> shoppedCatalogs;
    bool toolboxNotYetBought = false;
    RECORD(ShopStateSaveData);
};

class ShopStateManager : public NetworkComponent, public Singleton<ShopStateManager> {
    COMPONENT(ShopStateManager, NetworkComponent);

public:
    // On any peer.
    Event<> OnStateChanged; // when anything below changes
    static bool IsCatalogUnlocked(const ShopCatalog& catalog);
    bool IsItemUnlocked(const ShopItemData& item) const; // some open catalog has it
    bool HasShoppedCatalog(const ShopCatalog& catalog) const;
    bool IsCatalogNew(const ShopCatalog& catalog) const; // opened by an order, and nobody has bought there
    int GetDiscountPercent(const ShopItemData& item) const;
    int GetDiscountedPrice(const ShopItemData& item) const;
    int GetRemainingStock(const ShopItemData& item) const; // -1: unlimited
    bool ToolboxBought() const { return _toolboxBought; }

    // On the server.
    bool ServerTryDecrementStock(const ShopItemData& item, int quantity); // all of it, or nothing
    void ServerMarkCatalogShopped(const ShopCatalog& catalog);
    void ServerMarkToolboxBought();
    void ServerOnDayAdvanced();
    void ServerRestock(); // even what nights don't refill

    ShopStateSaveData GetSaveData() const;
    void LoadSaveData(const ShopStateSaveData& data);

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override;

private:
    void RaiseStateChanged() { OnStateChanged.Raise(); }
    void RollSales();
    void RebuildStocks(bool full);

    std::vector<std::shared_ptr<ShopCatalog>> _catalogs; // set in the scene; empty: all that exist

    SyncList<ShopSaleEntry> _sales{this, &ShopStateManager::RaiseStateChanged};
    SyncList<ShopStockEntry> _stocks{this, &ShopStateManager::RaiseStateChanged}; // of limited goods
    SyncList<std::string> _shoppedCatalogs{this, &ShopStateManager::RaiseStateChanged};
    Sync<bool> _toolboxBought{this, &ShopStateManager::RaiseStateChanged};
};
