/*
 * Keeps the shop's discounts, remaining counts and catalogs already bought from in synced lists
 * that the server writes and every peer reads. The getters work from those lists and fall back on
 * the item's own data where it has no entry. Closing the day rolls new sales and then rebuilds the
 * stocks. Goods and catalogs are matched by name, never by pointer, so entries can be saved and
 * sent. A change to a list raises OnStateChanged, and so does a change in the work orders, which
 * unlock catalogs.
 */
#include "game/shop/ShopStateManager.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/save/SavePart.h"

#include <algorithm>

DESCRIBE_RECORD(ShopSaleEntry, itemId, discountPercent)
DESCRIBE_RECORD(ShopStockEntry, itemId, remaining)
DESCRIBE_RECORD(ShopStateSaveData, sales, stocks, shoppedCatalogs, toolboxNotYetBought)

COMPONENT_CLASS(ShopStateManager) { PRIVATE_FIELDS(catalogs); }

static NightHook s_newDay(NightStep::CloseDay, "ShopStateManager", [] {
    if (ShopStateManager::Instance()) ShopStateManager::Instance()->ServerOnDayAdvanced();
});
// The record's own default is false, which LoadSaveData reads as a toolbox already bought; this
// value makes it read as not bought.
static SavePart s_shopState(SaveMember::shopState, &ShopStateManager::Instance,
                            {.toolboxNotYetBought = true});

void ShopStateManager::Awake() {
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
    if (_catalogs.empty()) _catalogs = Assets::LoadAll<ShopCatalog>("Shop Catalogs");
}

void ShopStateManager::OnServerStart() {
    // Counts that are already there are kept; only an empty list is filled up.
    if (_stocks.Empty()) RebuildStocks(true);
    if (!DailyTaskManager::Instance()) return;
    // Such a catalog could never open, since IsCatalogUnlocked knows no third way.
    for (const auto& catalog : _catalogs)
        if (catalog && !catalog->unlockedFromStart && !DailyTaskManager::IsCatalogGated(catalog->name))
            LogError("[Shop] Catalog '{}' is not unlocked from start and no work-order step lists it",
                     catalog->name);
}

void ShopStateManager::OnClientStart() {
    // Unlocking changes none of the synced lists, so it has to be passed on by hand.
    if (auto* orders = DailyTaskManager::Instance())
        orders->OnTaskStateChanged.Add(this, [this] { RaiseStateChanged(); });
    RaiseStateChanged();
}

// What is open

bool ShopStateManager::IsCatalogUnlocked(const ShopCatalog& catalog) {
    return catalog.unlockedFromStart || DailyTaskManager::IsCatalogUnlocked(catalog.name);
}

bool ShopStateManager::IsItemUnlocked(const ShopItemData& item) const {
    return std::ranges::any_of(_catalogs, [&](const auto& catalog) {
        auto isItem = [&](const auto& other) { return other && other->name == item.name; };
        return catalog && IsCatalogUnlocked(*catalog) && std::ranges::any_of(catalog->items, isItem);
    });
}

bool ShopStateManager::IsCatalogNew(const ShopCatalog& catalog) const {
    return !catalog.unlockedFromStart && IsCatalogUnlocked(catalog) && !HasShoppedCatalog(catalog);
}

bool ShopStateManager::HasShoppedCatalog(const ShopCatalog& catalog) const {
    return std::ranges::count(_shoppedCatalogs, catalog.name) > 0;
}

void ShopStateManager::ServerMarkCatalogShopped(const ShopCatalog& catalog) {
    SERVER_ONLY();
    // Keeps each name in the list once, and raises no change when a catalog is bought from again.
    if (!HasShoppedCatalog(catalog)) _shoppedCatalogs.Add(catalog.name);
}

void ShopStateManager::ServerMarkToolboxBought() {
    SERVER_ONLY();
    _toolboxBought = true;
}

// Sales

int ShopStateManager::GetDiscountPercent(const ShopItemData& item) const {
    // With several entries for one item the first counts.
    auto sale = std::ranges::find(_sales, item.name, &ShopSaleEntry::itemId);
    return sale == _sales.end() ? 0 : sale->discountPercent;
}

int ShopStateManager::GetDiscountedPrice(const ShopItemData& item) const {
    // The product needs 64 bits, as an int overflows from prices of about 21 million. The discount
    // is rounded down: 25% of 1999 is 499, which leaves 1500.
    return item.price - int(int64_t(item.price) * Clamp(GetDiscountPercent(item), 0, 100) / 100);
}

void ShopStateManager::ServerOnDayAdvanced() {
    SERVER_ONLY();
    RollSales();
    RebuildStocks(false);
}

void ShopStateManager::RollSales() {
    Random& random = Dice();
    _sales.Clear();
    for (const auto& catalog : _catalogs) {
        if (!catalog || !IsCatalogUnlocked(*catalog)) continue;
        // A copy, because shuffling must not reorder the catalog itself.
        std::vector<std::shared_ptr<ShopItemData>> goods = catalog->items;
        std::erase(goods, nullptr);
        if (goods.empty()) continue;
        // Int leaves out its upper bound, so each swap picks among the first n goods.
        for (int n = int(goods.size()); n > 1; --n)
            std::swap(goods[size_t(n - 1)], goods[size_t(random.Int(0, n))]);
        // A negative minimum counts as 0, and a maximum below the minimum is raised to it: 2 and 1
        // always give 2.
        int fewest = std::max(catalog->minDailySales, 0);
        int count = random.Int(fewest, std::max(catalog->maxDailySales, fewest) + 1);
        // The steps run from 0 to 10, so discounts go from 25 to 75 in fives.
        for (size_t i = 0; i < std::min(size_t(count), goods.size()); ++i)
            _sales.Add({goods[i]->name, 25 + 5 * random.Int(0, 11)});
    }
}

// Stocks

int ShopStateManager::GetRemainingStock(const ShopItemData& item) const {
    if (!item.IsLimited()) return -1;
    auto stock = std::ranges::find(_stocks, item.name, &ShopStockEntry::itemId);
    return stock == _stocks.end() ? item.maxPurchases : stock->remaining;
}

bool ShopStateManager::ServerTryDecrementStock(const ShopItemData& item, int quantity) {
    SERVER_ONLY(false);
    if (quantity < 1 || !item.IsLimited()) return true;
    // Worked out before anything is written, so a refusal leaves the count alone: with 1 left,
    // asking for 2 gives -1.
    int left = GetRemainingStock(item) - quantity;
    if (left < 0) return false;
    auto stock = std::ranges::find(_stocks, item.name, &ShopStockEntry::itemId);
    if (stock == _stocks.end())
        _stocks.Add({item.name, left});
    else
        _stocks.Set(size_t(stock - _stocks.begin()), {item.name, left});
    return true;
}

void ShopStateManager::ServerRestock() {
    SERVER_ONLY();
    RebuildStocks(true);
}

void ShopStateManager::RebuildStocks(bool full) {
    // Keyed by name, so a good in several catalogs gets one entry.
    OrderedMap<std::string, int> remaining;
    for (const auto& catalog : _catalogs) {
        if (!catalog) continue;
        for (const auto& item : catalog->items)
            if (item && item->IsLimited())
                remaining[item->name] =
                    full || item->resetDaily ? item->maxPurchases : GetRemainingStock(*item);
    }
    // Cleared only now, since GetRemainingStock above still reads the old counts.
    _stocks.Clear();
    for (const auto& [id, count] : remaining) _stocks.Add({id, count});
}

// Saved worlds

ShopStateSaveData ShopStateManager::GetSaveData() const {
    return {_sales, _stocks, _shoppedCatalogs, !_toolboxBought};
}

void ShopStateManager::LoadSaveData(const ShopStateSaveData& data) {
    SERVER_ONLY();
    _sales.Clear();
    _stocks.Clear();
    _shoppedCatalogs.Clear();
    for (const ShopSaleEntry& sale : data.sales) _sales.Add(sale);
    for (const ShopStockEntry& stock : data.stocks) _stocks.Add(stock);
    for (const std::string& catalog : data.shoppedCatalogs) _shoppedCatalogs.Add(catalog);
    // Stored the other way round, so a save without this field loads as bought.
    _toolboxBought = !data.toolboxNotYetBought;
}
