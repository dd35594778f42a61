// What happens to a cart when it is paid for. It all happens in one step, so that no other shop can get in between.
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/computer/ComputerStation.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/player/PlayerController.h"
#include "game/scaffold/Toolbox.h"
#include "game/shop/ShopApp.h"
#include "game/shop/ShopDispenser.h"
#include "game/shop/ShopStateManager.h"

std::string ShopApp::ServerObjection() {
    for (int slot : CartLines()) {
        const ShopItemData& item = *_slots[size_t(slot)].item;
        int stock = ShopStateManager::Instance()->GetRemainingStock(item);
        if (stock >= 0 && stock < CountInCart(item))
            return LocalizedSyncedString::Pack("Shop_Result_OutOfStock_Named",
                                               {LocalizedSyncedString::KeyArg(item.itemName)});
    }
    return {};
}

void ShopApp::ServerDeliver(const PlayerController& buyer, int, bool discounted) {
    auto paid = [&](int64_t cents) { return discounted ? ShopDiscounted(int(cents)) : int(cents); };
    ShopStateManager& shop = *ShopStateManager::Instance();
    int goodsSpend = paid(ComputeCartBreakdown().itemsPostSale);
    FinanceManager::AddShopSpending(goodsSpend);
    ShiftSummaryManager::ServerReportShopSpend(buyer.steamId, goodsSpend);
    for (int slot : CartLines()) {
        const ShopItemData& item = *_slots[size_t(slot)].item;
        int count = cart[size_t(slot)];
        cart.Set(size_t(slot), 0);
        shop.ServerTryDecrementStock(item, count);
        if (!item.spawnPrefab) continue;
        ServerDropGoods(*item.spawnPrefab, count);
        PlaytestReport::Purchased("shop", item.name, count,
                                  paid(int64_t(count) * shop.GetDiscountedPrice(item)), buyer.steamId);
        DailyTaskManager::ServerReportSubject(WorkOrderVerb::BuyItem, item.name, 1);
        shop.ServerMarkCatalogShopped(*catalogs[size_t(_slots[size_t(slot)].catalog)]);
    }
}

void ShopApp::ServerDropGoods(GameObject& original, int count) {
    if (original.Get<Toolbox>()) {
        if (PAHistory::TimesSaid("ScaffoldAcquired") == 0 && PADirector::Instance())
            PADirector::Instance()->ServerAnnounce("ScaffoldAcquired");
        ShopStateManager::Instance()->ServerMarkToolboxBought();
    }
    Random& random = Dice();
    const GameObject* hatch = OwnerStation()->GetShopDispenser();
    auto* dispenser = hatch ? hatch->Get<ShopDispenser>() : nullptr;
    const Transform& point = spawnPoint ? spawnPoint->transform : transform;
    for (; count > 0; --count) {
        if (dispenser) {
            dispenser->ServerDispense(&original);
            continue;
        }
        Vector3 aside;
        aside.x = random.Float(-spawnSpread, spawnSpread);
        aside.z = random.Float(-spawnSpread, spawnSpread);
        NetworkServer::Spawn(
            Instantiate(original, point.Position() + aside, spawnPoint ? point.Rotation() : Quaternion()));
    }
}
