#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ScreenMotion.h"
#include "game/shop/CartRowView.h"
#include "game/shop/GoodsImage.h"
#include "game/shop/OrderSummary.h"
#include "game/shop/ShopApp.h"
#include "game/shop/ShopCatalogRow.h"
#include "game/shop/ShopStateManager.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

void ShopApp::Build() {
    Super::Build();
    for (int i = 0; i < int(catalogs.size()); ++i) {
        ShopCatalogRow& row = Instantiate(*catalogPrefab, catalogPrefab->transform.Parent());
        row.gameObject.SetActive(true);
        WhenClicked(row.button, [this, i] { Send<&ShopApp::CmdSelectCatalog>(i); });
        _catalogRows.emplace_back(row);
    }
    WhenClicked(card->addToCartButton, [this] {
        card->SqueezeButton();
        Send<&ShopApp::CmdAddToCart>(SlotOf(selectedCatalog, selectedItem));
    });
    WhenClicked(card->prevItemButton, [this] { Send<&ShopApp::CmdChangeItem>(-1); });
    WhenClicked(card->nextItemButton, [this] { Send<&ShopApp::CmdChangeItem>(1); });
    WhenClicked(viewCartButton, [this] { Go(Screen::Cart); });
    WhenClicked(backToShopButton, [this] { Go(Screen::Shop); });
    WhenClicked(cartPrevPageButton, [this] { Send<&ShopApp::CmdChangeCartPage>(-1); });
    WhenClicked(cartNextPageButton, [this] { Send<&ShopApp::CmdChangeCartPage>(1); });
}

// What has changed since

void ShopApp::OnCatalogChanged(int before, int now) {
    Changed();
    if (!IsShown()) return;
    PlayAppSound(selectSound);
    card->SlideIn(now < before ? -1 : 1);
    MarkWaypointDone();
}

void ShopApp::OnItemChanged(int before, int now) {
    Changed();
    if (!IsShown()) return;
    PlayAppSound(itemChangeSound);
    card->SlideIn(now < before ? -1 : 1);
}

// The shop

void ShopApp::Refresh() {
    Super::Refresh();
    CartBreakdown order = ComputeCartBreakdown();
    ShowCatalogs();
    ShowItem(order);
    ShowCart(order);
    ShowSummary(order);
    ShowTotal(*shopCartTotalText, order.total);
    cartCountText->text = std::to_string(order.itemCount);
    int before = std::exchange(_shownCount, order.itemCount);
    if (!IsShown() || before == order.itemCount || ShownScreen() == Screen::Result) return;
    PlayAppSound(before < order.itemCount ? addToCartSound : cartDecrementSound);
    if (before < order.itemCount) ScreenMotion::Pulse(*cartCountText);
}

void ShopApp::ShowCatalogs() {
    for (size_t i = 0; i < _catalogRows.size(); ++i) {
        _catalogRows[i]->nameText->text = LocalizationManager::Get(catalogs[i]->catalogName);
        Enable(_catalogRows[i]->button, IsCatalogUnlocked(int(i)));
        _catalogRows[i]->SetNew(ShopStateManager::Instance()->IsCatalogNew(*catalogs[i]));
        _catalogRows[i]->SetChosen(int(i) == selectedCatalog);
    }
}

void ShopApp::ShowItem(const CartBreakdown& order) {
    const Slot* slot = ShownSlot();
    const ShopStateManager& shop = *ShopStateManager::Instance();
    ShopItemCard::Offer offer;
    if (slot) {
        int price = shop.GetDiscountedPrice(*slot->item);
        int64_t onTop = ComputeCartBreakdown({slot->item}).total - order.total - price;
        offer = {slot->item.get(),
                 price,
                 Money::Limit(onTop),
                 shop.GetDiscountPercent(*slot->item),
                 shop.GetRemainingStock(*slot->item),
                 CountInCart(*slot->item)};
    }
    card->Show(offer);
    Enable(card->addToCartButton, slot && (offer.stock < 0 || offer.inCart < offer.stock));
    Enable(card->prevItemButton, selectedItem > 0);
    Enable(card->nextItemButton, SlotOf(selectedCatalog, int64_t(selectedItem) + 1) >= 0);
}

// The cart

std::vector<int> ShopApp::CartLines() const {
    std::vector<int> lines;
    for (size_t i = 0; i < cart.Size(); ++i)
        if (InCart(i) > 0) lines.push_back(int(i));
    return lines;
}

int ShopApp::PageOf(int requested) const {
    int pages = std::max(1, (int(CartLines().size()) + cartItemsPerPage - 1) / cartItemsPerPage);
    return Clamp(requested, 0, pages - 1);
}

void ShopApp::ShowCart(const CartBreakdown& order) {
    std::vector<int> lines = CartLines();
    int page = PageOf(cartPage), first = page * cartItemsPerPage;
    auto onPage = std::span(lines).subspan(size_t(first),
                                           std::min(lines.size() - size_t(first), size_t(cartItemsPerPage)));
    for (auto line = _lines.begin(); line != _lines.end();) {
        bool stays = std::ranges::count(onPage, line->first) > 0;
        if (!stays) line->second->Leave();
        line = stays ? std::next(line) : _lines.erase(line);
    }
    size_t place = 1; // after their original
    for (int slot : onPage) {
        Ref<CartRowView>& row = _lines[slot];
        if (!row) {
            row = Instantiate(*cartItemPrefab, cartItemPrefab->transform.Parent());
            row->gameObject.SetActive(true);
            row->Enter();
            WhenClicked(row->minusButton, [this, slot] { Send<&ShopApp::CmdRemoveFromCart>(slot); });
            WhenClicked(row->plusButton, [this, slot] { Send<&ShopApp::CmdAddToCart>(slot); });
            WhenClicked(row->trashButton, [this, slot] { Send<&ShopApp::CmdRemoveCartLine>(slot); });
        }
        row->transform.SetSiblingIndex(place++);
        FillLine(*row, slot);
    }
    emptyCart->SetActive(order.itemCount == 0);
    bool hasPages = int(lines.size()) > cartItemsPerPage;
    int last = PageOf(INT32_MAX);
    cartPageText->text = hasPages ? fmt::format("{}/{}", page + 1, last + 1) : "";
    for (const auto& button : {cartPrevPageButton, cartNextPageButton})
        button->gameObject.SetActive(hasPages);
    Enable(cartPrevPageButton, page > 0);
    Enable(cartNextPageButton, page < last);
}

void ShopApp::FillLine(CartRowView& row, int slot) {
    const ShopItemData& item = *_slots.at(size_t(slot)).item;
    const ShopStateManager& shop = *ShopStateManager::Instance();
    int count = InCart(size_t(slot)), stock = shop.GetRemainingStock(item);
    row.image->Show(&item);
    row.nameText->text = LocalizationManager::Get(item.itemName);
    row.qtyText->text = std::to_string(count);
    row.lineTotalText->text = Money::Exact(Money::Limit(int64_t(count) * shop.GetDiscountedPrice(item)));
    Enable(row.plusButton, stock < 0 || CountInCart(item) < stock);
}

void ShopApp::ShowSummary(const CartBreakdown& order) {
    std::vector<OrderSummary::Line> lines;
    auto money = [](int64_t cents) { return Money::Exact(Money::Limit(cents)); };
    auto add = [&](const char* key, std::string value) {
        lines.push_back({LocalizationManager::Get(key), std::move(value)});
    };
    int64_t saved = order.subtotalBeforeSale - order.itemsPostSale, free = order.shippingRaw - order.shipping;
    add("Shop_Order_Items", std::to_string(order.itemCount));
    add("Shop_Order_Subtotal", money(order.subtotalBeforeSale));
    if (saved > 0) add("Shop_Order_SaleDiscount", "-" + money(saved));
    add("Shop_Order_Shipping",
        order.shippingRaw ? money(order.shippingRaw) : LocalizationManager::Get("Shop_Order_Free"));
    if (free > 0) add("Shop_Order_LargeOrderDiscount", "-" + money(free));
    add("Shop_Order_Tax", money(order.tax));
    summary->Show(std::move(lines));
}
