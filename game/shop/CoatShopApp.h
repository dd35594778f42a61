// Sells coats. They hang in the buyer's wardrobe from then on.
#pragma once

#include "game/shop/StoreApp.h"

class CanvasGroup;
class OrderSummary;
class UiImage;
struct CoatCatalog;
struct CoatCatalogEntry;

class CoatShopApp : public StoreApp {
    COMPONENT(CoatShopApp, StoreApp);

public:
    struct Breakdown { // cents
        int subtotal = 0, tax = 0, total = 0;
    };
    Breakdown ComputeBreakdown() const;

    void CmdSelectCoat(Connection& sender, int index);
    void CmdBuy(Connection& sender);

protected:
    void OnClientStart() override;
    void OnBadgeStateChanged(bool inserted) override;
    void Build() override;
    void Refresh() override;

private:
    const CoatCatalog* Catalog() const;
    const CoatCatalogEntry* Selected() const; // null without a catalog
    bool HolderOwns(int coat) const;
    bool CanBuy() const;
    void ServerShowResult(std::string key);
    void OnSelectionChanged();
    void OnResult();

    // Set by the template.
    float taxPercent = 8;
    Ref<OrderSummary> summary;
    Ref<UiText> taglineText, totalText, resultMessage;
    Ref<UiImage> coatPicture;
    Ref<Button> checkoutButton;
    Ref<CanvasGroup> resultGroup;
    float resultHoldDuration = 3;

    Sync<int> selectedCoat{this, &CoatShopApp::OnSelectionChanged};
    Sync<uint64_t> holderSteamId{this, &CoatShopApp::Changed}; // who would pay; 0: nobody
    Sync<std::string> resultText{this};
    Sync<int> resultSeq{this, &CoatShopApp::OnResult}; // so that the same result can come twice

    std::vector<Ref<PackageRow>> _rows;
};
