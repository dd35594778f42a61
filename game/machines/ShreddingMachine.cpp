/*
 * Shreds what PayingMachine takes in and pays for it. ServerProcess tells the clients to seize the
 * item and then to shred it, waiting in between, and at the end pays, informs listeners and
 * destroys the item. ServerPay handles pricing and the batch, and AwardPayout whatever is credited
 * to a seller.
 */
#include "game/machines/ShreddingMachine.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/devtools/PlaytestReport.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/ResourcePricing.h"
#include "game/machines/MachineIndicator.h"

COMPONENT_CLASS(ShreddingMachine) {
    FIELDS(spinUpSeconds, topRoller, bottomRoller, rollerSpeed, rollerAcceleration, shakeMagnitude,
           shakeFrequency, shredSound, idleLoopSound, idleLoopSpinUpPitch, shredEffects, shredChunks,
           chunkColorVariation);
    PRIVATE_FIELDS(indicator);
    RPC(RpcSeizeItem);
    RPC(RpcStartShred);
}

static PeerLocal<Event<HeldItem&, uint64_t>> s_itemShredded;
Event<HeldItem&, uint64_t>& ShreddingMachine::ServerItemShredded() { return *s_itemShredded; }

// An item that was thrown in is taken from its thrower at once.
bool ShreddingMachine::ServerAccepts(HeldItem& item) {
    // ServerReclaimNow has to stay last: it acts on the item, which must not happen if another
    // condition fails.
    return CardIn() && Time::Now() >= _rollersReadyAt && item.Shreddable() && item.ServerReclaimNow();
}

Routine ShreddingMachine::ServerProcess(Ref<HeldItem> item, uint32_t itemNetId, Seller seller) {
    NetworkServer::SetOwner(item->gameObject, nullptr);
    Send<&ShreddingMachine::RpcSeizeItem>(itemNetId, item->transform.Position(), item->transform.Rotation());
    co_await Seconds{double(placementTweenDuration)};
    // The item can disappear during any wait, so it is tested again after them; here the clients
    // then get no colors.
    Send<&ShreddingMachine::RpcStartShred>(itemNetId, item ? item->ShredColors() : std::vector<Color>());
    co_await Seconds{double(acceptDelay)};
    // Lets the next item in while this one is still moving. With the base class's defaults that is
    // 1 second after it was taken, and payment follows at 2.5.
    _accepting = false;
    co_await Seconds{double(Max(conveyorInDuration - acceptDelay, 0))};
    if (item) {
        ServerPay(*item, seller);
        // Listeners get the item while it still exists and may destroy it themselves, hence the
        // second test below.
        ServerItemShredded().Raise(*item, seller.steamId);
        if (item) Destroy(item->gameObject);
    }
    // Outside the condition, so that an item lost on the way is forgotten too.
    ServerForget(itemNetId);
}

void ShreddingMachine::ServerPay(HeldItem& item, const Seller& seller) {
    int payout = item.ScrapValue();
    if (payout < 1) return;
    // Sales count for the prices even if there is no seller to credit. The payout was read before
    // the sale is recorded, so recording can't alter it.
    if (auto* deposit = dynamic_cast<FreedDeposit*>(&item)) {
        ResourcePricing::ServerRecordSold(deposit->Resource);
        ResourcePricing::ServerReportPayout(deposit->BaseScrapValue(), payout);
    }
    if (seller.steamId != 0) AwardPayout(item, payout, seller);
    ServerAddToBatch(payout);
}

// Anything counts as one shredded item. A deposit also counts as a deposit, and its value is
// reported under its resource; other things report value without one.
void ShreddingMachine::AwardPayout(HeldItem& item, int payout, const Seller& seller) {
    FinanceManager::Credit(seller.steamId, payout, seller.name, "Reason_Shredder_Payout");
    ShiftSummaryManager::ServerReportWork(seller.steamId, WorkCategory::Shred, 1);
    DailyTaskManager::ServerReport(WorkOrderVerb::ShredItems, 1);
    auto* deposit = dynamic_cast<FreedDeposit*>(&item);
    if (!deposit) {
        PlaytestReport::Sold("shredder_item", item.gameObject.name, 0, payout, 1);
        return DailyTaskManager::ServerReport(WorkOrderVerb::ShredValue, payout);
    }
    ResourceType type = deposit->Resource;
    PlaytestReport::Sold("shredder_deposit", TypeOf<ResourceType>().Names()[size_t(type)], deposit->Units,
                         payout, 1);
    DailyTaskManager::ServerReportResource(WorkOrderVerb::ShredDeposits, type, 1);
    DailyTaskManager::ServerReportResource(WorkOrderVerb::ShredValue, type, payout);
}
