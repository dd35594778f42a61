/*
 * Ties the shop's packages to the refill machine that the desk names. Update sets the lock badge;
 * on the server it also looks into the machine and sets the synced _isMachineEmpty, from which
 * Describe picks its text. A sale has to pass ServerObjection before ServerDeliver, which starts
 * the machine. A desk without a machine is tolerated throughout.
 */
#include "game/shop/ToolboxShopApp.h"

#include "game/computer/ComputerStation.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/PlayerController.h"
#include "game/shop/ShopStateManager.h"
#include "game/shop/ToolboxRefillMachine.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

DESCRIBE_RECORD(ToolboxShopApp::RefillPackage, nameKey, descriptionKey, fillAmount, priceCents)
COMPONENT_CLASS(ToolboxShopApp) { FIELDS(packages, detailsKey, noToolboxKey, lockedKey); }

static ToolboxRefillMachine* MachineOf(const ComputerStation& desk) {
    const GameObject* machine = desk.GetRefillMachine();
    return machine ? machine->Get<ToolboxRefillMachine>() : nullptr;
}

void ToolboxShopApp::Update() {
    if (!OwnerStation()) return;
    ShopStateManager& shop = *ShopStateManager::Instance();
    OwnerStation()->SetBadgeLock(shop.ToolboxBought() ? "" : lockedKey);
    const ToolboxRefillMachine* machine = MachineOf(*OwnerStation());
    if (!IsServer() || !machine) return;
    _isMachineEmpty = !machine->HasToolbox();
    if (machine->HasToolbox()) shop.ServerMarkToolboxBought(); // the first one was free
}

PackageShopApp::Offer ToolboxShopApp::Describe(int index) const {
    const RefillPackage& package = packages[size_t(index)];
    return {LocalizationManager::Get(package.nameKey), LocalizationManager::Get(package.descriptionKey),
            Money::Exact(package.priceCents),
            LocalizationManager::Get(_isMachineEmpty ? noToolboxKey : detailsKey, {package.fillAmount})};
}

std::string ToolboxShopApp::ServerObjection() {
    const ToolboxRefillMachine* machine = MachineOf(*OwnerStation());
    // Only a running machine stands in the way of a sale; an empty one doesn't, and ServerDeliver
    // shows a tip about it instead.
    return machine && machine->IsRunning() ? "ToolboxShop_Result_Busy" : "";
}

void ToolboxShopApp::ServerDeliver(const PlayerController& buyer, int charge, bool) {
    ToolboxRefillMachine* machine = MachineOf(*OwnerStation());
    if (machine && !machine->HasToolbox()) Buyer()->ServerShowTip("Tip_ToolboxFillerEmpty");
    // This returns false while the machine is running, and the result is dropped here, so the busy
    // check has to come before the sale.
    if (machine) machine->ServerStartRefill(Selected().fillAmount);
    PlaytestReport::Purchased("toolbox", fmt::format("refill {}", Selected().fillAmount), 1, charge,
                              buyer.steamId);
}
