// The shop for tools and supplies: catalogs at the side, one good at a time, a cart. The crew at the desk fills the
// cart together; whoever's badge is in the reader pays for all of it, and the dispenser drops it.
//
//     ShopApp.cpp          choosing, and what the cart comes to
//     ShopApp_Purchase.cpp paying for it
//     ShopApp_Screen.cpp   what each peer shows
#pragma once

#include "game/shop/CheckoutApp.h"
#include "game/shop/ShopCatalog.h"
#include "game/shop/ShopItemCard.h"

class CartRowView;
class OrderSummary;
class ShopCatalogRow;

class ShopApp : public CheckoutApp {
    COMPONENT(ShopApp, CheckoutApp);

public:
    struct CartBreakdown { // cents
        int itemCount = 0;
        int64_t subtotalBeforeSale = 0, itemsPostSale = 0;
        int64_t shippingRaw = 0, shipping = 0; // the second with the cap on an order's shipping
        int64_t tax = 0, total = 0;
    };
    using Goods = std::vector<std::shared_ptr<ShopItemData>>;
    CartBreakdown ComputeCartBreakdown(const Goods& more = {}) const; // with one more of each in `more`
    bool IsCatalogUnlocked(int index) const;

    static void ServerDebugUnlockAllCatalogs(); // for developers; even in shops that open later

    // A slot is a good's place in the catalogs, counted through all of them.
    void CmdSelectCatalog(Connection& sender, int index);
    void CmdChangeItem(Connection& sender, int delta);
    void CmdAddToCart(Connection& sender, int slot);
    void CmdRemoveFromCart(Connection& sender, int slot);
    void CmdRemoveCartLine(Connection& sender, int slot);
    void CmdChangeCartPage(Connection& sender, int delta);

protected:
    Terms GetTerms() const override {
        return {"shop", "Reason_Shop_Purchase", "Shop_Result_PurchaseComplete", Screen::Cart};
    }
    int64_t Price() const override { return ComputeCartBreakdown().total; }
    std::string ServerObjection() override;
    void ServerDeliver(const PlayerController& buyer, int charge, bool discounted) override;

    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override;
    void OnLocalUserChanged(bool active) override {
        Super::OnLocalUserChanged(active);
        card->isInUse = active;
    }
    void Build() override;
    void Refresh() override;

private:
    struct Slot {
        int catalog;
        std::shared_ptr<ShopItemData> item;
    };
    int SlotOf(int catalog, int64_t item) const; // -1: none
    int InCart(size_t slot) const;
    int CountInCart(const ShopItemData& item) const; // even where another catalog lists it
    const Slot* ShownSlot() const;

    void ServerDropGoods(GameObject& original, int count);

    std::vector<int> CartLines() const; // slots
    int PageOf(int requested) const;
    void OnCatalogChanged(int before, int now);
    void OnItemChanged(int before, int now);
    void ShowCatalogs();
    void ShowItem(const CartBreakdown& order);
    void ShowCart(const CartBreakdown& order);
    void FillLine(CartRowView& row, int slot);
    void ShowSummary(const CartBreakdown& order);

    // Set by the template.
    std::vector<std::shared_ptr<ShopCatalog>> catalogs;
    Ref<GameObject> spawnPoint; // where goods appear at a desk without a dispenser
    float spawnSpread = 0.3f, taxPercent = 8;
    int shippingCap = 2000, cartItemsPerPage = 4;
    Ref<ShopItemCard> card;
    Ref<ShopCatalogRow> catalogPrefab; // copies of these two go beside them
    Ref<CartRowView> cartItemPrefab;
    Ref<OrderSummary> summary;
    Ref<Button> viewCartButton, backToShopButton, cartPrevPageButton, cartNextPageButton;
    Ref<UiText> shopCartTotalText, cartCountText, cartPageText;
    Ref<GameObject> emptyCart;
    Sound itemChangeSound, addToCartSound, cartDecrementSound;

    Sync<int> selectedCatalog{this, &ShopApp::OnCatalogChanged}, selectedItem{this, &ShopApp::OnItemChanged};
    Sync<int> cartPage{this, &ShopApp::Changed};
    Sync<bool> forceUnlockAllCatalogs{this, &ShopApp::Changed};
    SyncList<int> cart{this, &ShopApp::Changed}; // how many of each slot

    std::vector<Slot> _slots; // of all catalogs, in order
    std::vector<Ref<ShopCatalogRow>> _catalogRows;
    std::map<int, Ref<CartRowView>> _lines; // by slot
    int _shownCount = 0;
};
