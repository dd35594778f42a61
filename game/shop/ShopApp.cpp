#include "game/shop/ShopApp.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/shop/CartRowView.h"
#include "game/shop/OrderSummary.h"
#include "game/shop/ShopCatalogRow.h"
#include "game/shop/ShopStateManager.h"

#include <cmath>

COMPONENT_CLASS(ShopApp) {
    FIELDS(catalogs, spawnPoint, spawnSpread, taxPercent, shippingCap, cartItemsPerPage, card, catalogPrefab,
           cartItemPrefab, summary, viewCartButton, backToShopButton, cartPrevPageButton, cartNextPageButton,
           shopCartTotalText, cartCountText, cartPageText, emptyCart, itemChangeSound, addToCartSound,
           cartDecrementSound);
    COMMAND(CmdSelectCatalog, AnyClient);
    COMMAND(CmdChangeItem, AnyClient);
    COMMAND(CmdAddToCart, AnyClient);
    COMMAND(CmdRemoveFromCart, AnyClient);
    COMMAND(CmdRemoveCartLine, AnyClient);
    COMMAND(CmdChangeCartPage, AnyClient);
}

static PeerLocal<bool> s_debugForceUnlockAll;

void ShopApp::ServerDebugUnlockAllCatalogs() {
    *s_debugForceUnlockAll = true;
    for (ShopApp* shop : GameObject::FindAll<ShopApp>()) shop->forceUnlockAllCatalogs = true;
}

void ShopApp::Awake() {
    for (size_t i = 0; i < catalogs.size(); ++i)
        for (const auto& item : catalogs[i]->items)
            if (item) _slots.push_back({int(i), item});
}

void ShopApp::OnServerStart() {
    Super::OnServerStart();
    for (size_t i = 0; i < _slots.size(); ++i) cart.Add(0);
    forceUnlockAllCatalogs = *s_debugForceUnlockAll;
    for (int i = int(catalogs.size()) - 1; i >= 0; --i)
        if (IsCatalogUnlocked(i)) selectedCatalog = i;
}

void ShopApp::OnClientStart() {
    Super::OnClientStart();
    ShopStateManager::Instance()->OnStateChanged.Add(this, [this] { Changed(); });
}

bool ShopApp::IsCatalogUnlocked(int index) const {
    if (index < 0 || index >= int(catalogs.size())) return false;
    return forceUnlockAllCatalogs || ShopStateManager::IsCatalogUnlocked(*catalogs[size_t(index)]);
}

int ShopApp::SlotOf(int catalog, int64_t item) const {
    for (size_t i = 0; i < _slots.size(); ++i)
        if (_slots[i].catalog == catalog && item-- == 0) return int(i);
    return -1;
}

const ShopApp::Slot* ShopApp::ShownSlot() const {
    int slot = SlotOf(selectedCatalog, selectedItem);
    return slot < 0 ? nullptr : &_slots[size_t(slot)];
}

// Choosing

void ShopApp::CmdSelectCatalog(Connection& sender, int index) {
    if (!ServerAccepts(sender) || index == selectedCatalog || !IsCatalogUnlocked(index)) return;
    selectedCatalog = index;
    selectedItem = 0;
}

void ShopApp::CmdChangeItem(Connection& sender, int delta) {
    if (!IsSenderTheOccupant(sender)) return;
    int next = selectedItem + Clamp(delta, -1, 1);
    if (SlotOf(selectedCatalog, next) >= 0 && next >= 0) selectedItem = next;
}

// The cart

// A host can say anything, and the sums must not overflow.
int ShopApp::InCart(size_t slot) const { return Clamp(cart[slot], 0, 10'000'000); }

int ShopApp::CountInCart(const ShopItemData& item) const {
    int count = 0;
    for (size_t i = 0; i < cart.Size(); ++i)
        if (_slots.at(i).item->name == item.name) count += InCart(i);
    return count;
}

void ShopApp::CmdAddToCart(Connection& sender, int slot) {
    if (!ServerAccepts(sender) || slot < 0 || slot >= int(cart.Size())) return;
    const Slot& wanted = _slots[size_t(slot)];
    int stock = ShopStateManager::Instance()->GetRemainingStock(*wanted.item);
    if (!IsCatalogUnlocked(wanted.catalog) || (stock >= 0 && CountInCart(*wanted.item) >= stock)) return;
    if (ComputeCartBreakdown({wanted.item}).total > INT32_MAX) return; // nobody could pay that
    cart.Set(size_t(slot), cart[size_t(slot)] + 1);
}

void ShopApp::CmdRemoveFromCart(Connection& sender, int slot) {
    if (ServerAccepts(sender) && slot >= 0 && slot < int(cart.Size()) && cart[size_t(slot)] > 0)
        cart.Set(size_t(slot), cart[size_t(slot)] - 1);
}

void ShopApp::CmdRemoveCartLine(Connection& sender, int slot) {
    if (ServerAccepts(sender) && slot >= 0 && slot < int(cart.Size())) cart.Set(size_t(slot), 0);
}

void ShopApp::CmdChangeCartPage(Connection& sender, int delta) {
    if (IsSenderTheOccupant(sender)) cartPage = PageOf(PageOf(cartPage) + Clamp(delta, -1, 1));
}

// Tax is due on the full price, and none on shipping.
ShopApp::CartBreakdown ShopApp::ComputeCartBreakdown(const Goods& more) const {
    CartBreakdown order;
    auto add = [&](const ShopItemData& item, int64_t count) {
        order.itemCount += int(count);
        order.subtotalBeforeSale += count * item.price;
        order.itemsPostSale += count * ShopStateManager::Instance()->GetDiscountedPrice(item);
        order.shippingRaw += count * item.shippingCents;
    };
    for (size_t i = 0; i < cart.Size(); ++i) add(*_slots.at(i).item, InCart(i));
    for (const auto& item : more) add(*item, 1);
    order.shipping = std::min<int64_t>(order.shippingRaw, shippingCap);
    order.tax = int64_t(std::nearbyint(taxPercent * float(order.subtotalBeforeSale) / 100));
    order.total = order.itemsPostSale + order.shipping + order.tax;
    return order;
}
