#include "game/shop/CoatShopApp.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/PlayerController.h"
#include "game/shop/CoatWardrobeManager.h"
#include "game/shop/OrderSummary.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

#include <cmath>

COMPONENT_CLASS(CoatShopApp) {
    FIELDS(taxPercent, summary, taglineText, coatPicture, totalText, resultMessage, checkoutButton,
           resultGroup, resultHoldDuration);
    COMMAND(CmdSelectCoat, AnyClient);
    COMMAND(CmdBuy, AnyClient);
}

const CoatCatalog* CoatShopApp::Catalog() const {
    const auto* coats = CoatWardrobeManager::Instance();
    return coats ? coats->Catalog() : nullptr;
}
const CoatCatalogEntry* CoatShopApp::Selected() const {
    return Catalog() ? Catalog()->At(selectedCoat) : nullptr;
}

bool CoatShopApp::HolderOwns(int coat) const {
    return holderSteamId != 0u && CoatWardrobeManager::Instance()->IsOwned(holderSteamId, coat);
}

CoatShopApp::Breakdown CoatShopApp::ComputeBreakdown() const {
    if (!Selected()) return {};
    int price = Selected()->priceCents;
    int tax = int(std::nearbyint(taxPercent * float(price) / 100));
    return {price, tax, Money::Add(price, tax)};
}

bool CoatShopApp::CanBuy() const {
    int total = ComputeBreakdown().total;
    return !HolderOwns(selectedCoat) && total > 0 && playerBalance >= total;
}

// On the server

void CoatShopApp::OnBadgeStateChanged(bool inserted) {
    Super::OnBadgeStateChanged(inserted);
    if (IsServer()) holderSteamId = Buyer() ? Buyer()->steamId.Get() : 0;
}

void CoatShopApp::CmdSelectCoat(Connection& sender, int index) {
    if (IsSenderTheOccupant(sender) && Catalog() && Catalog()->At(index)) selectedCoat = index;
}

void CoatShopApp::CmdBuy(Connection& sender) {
    if (!IsSenderTheOccupant(sender)) return;
    if (!HasBadge()) return ServerShowResult("Shop_Result_BadgeRemoved");
    if (!Buyer()) return ServerShowResult("Shop_Result_PlayerNotFound");
    const PlayerController& buyer = *Buyer();
    if (buyer.steamId == 0u) return ServerShowResult("CoatShop_Result_NoAccount");
    CoatWardrobeManager& coats = *CoatWardrobeManager::Instance();
    if (coats.IsOwned(buyer.steamId, selectedCoat)) return ServerShowResult("CoatShop_Result_AlreadyOwned");
    int total = ComputeBreakdown().total;
    if (total < 1 || selectedCoat >= CoatCatalog::MaxEntries) return;
    if (!ServerCharge(buyer, total, "Reason_Coat_Purchase", "coat"))
        return ServerShowResult("Shop_Result_InsufficientFunds");
    coats.ServerBuy(buyer.steamId, selectedCoat);
    PlaytestReport::Purchased("coat", Selected()->nameKey, 1, total, buyer.steamId);
    ServerShowResult("CoatShop_Result_PurchaseComplete");
}

void CoatShopApp::ServerShowResult(std::string key) {
    resultText = std::move(key);
    resultSeq += 1;
}

// On every peer

void CoatShopApp::OnClientStart() {
    Super::OnClientStart();
    CoatWardrobeManager::AnyCoatChanged().Add(this, [this](uint64_t) { Changed(); });
}

void CoatShopApp::OnSelectionChanged() {
    Changed();
    if (IsShown()) PlayAppSound(selectSound);
}

void CoatShopApp::Build() {
    resultGroup->gameObject.SetActive(false);
    WhenClicked(checkoutButton, [this] {
        Enable(checkoutButton, false); // until the answer arrives
        Send<&CoatShopApp::CmdBuy>();
    });
    WhenRefused(checkoutButton, [this] {
        if (!CanBuy()) Send<&CoatShopApp::CmdBuy>(); // the server says why
    });
    if (!Catalog()) return;
    _rows = MakeRows(Catalog()->Count(), [this](int index) { Send<&CoatShopApp::CmdSelectCoat>(index); });
    for (size_t i = 0; i < _rows.size(); ++i) {
        const CoatCatalogEntry& coat = Catalog()->entries[i];
        _rows[i]->swatch->color = coat.color;
        if (coat.swatch) _rows[i]->swatch->sprite = coat.swatch;
    }
}

void CoatShopApp::Refresh() {
    if (!Catalog()) return;
    for (int i = 0; i < int(_rows.size()); ++i) {
        _rows[size_t(i)]->nameText->text = LocalizationManager::Get(Catalog()->At(i)->nameKey);
        _rows[size_t(i)]->priceText->text = HolderOwns(i) ? LocalizationManager::Get("CoatShop_Owned")
                                                          : Money::Exact(Catalog()->At(i)->priceCents);
        _rows[size_t(i)]->SetChosen(i == selectedCoat);
    }
    Breakdown order = ComputeBreakdown();
    bool isOwned = HolderOwns(selectedCoat);
    if (const CoatCatalogEntry* coat = Selected()) {
        coatPicture->color = coat->color;
        taglineText->text = LocalizationManager::Get(coat->taglineKey);
        summary->Show({{LocalizationManager::Get(coat->nameKey), Money::Exact(order.subtotal)},
                       {LocalizationManager::Get("Shop_Order_Tax"), Money::Exact(order.tax)}});
    }
    ShowTotal(*totalText, order.total, !isOwned);
    if (isOwned) totalText->text = LocalizationManager::Get("CoatShop_Owned");
    Enable(checkoutButton, CanBuy());
}

// A banner says how it went, and leaves by itself.
void CoatShopApp::OnResult() {
    Changed();
    if (!IsShown()) return;
    PlayAppSound(resultText == "CoatShop_Result_PurchaseComplete" ? purchaseSuccessSound : purchaseFailSound);
    resultMessage->text = LocalizationManager::Get(resultText.Get());
    GameObject& banner = resultGroup->gameObject;
    CancelTweens(banner);
    banner.SetActive(true);
    auto fade = [this](float alpha) { resultGroup->alpha = alpha; };
    StartTween(banner, 0.0f, 1.0f, 0.25f, fade, {.ease = Ease::OutQuad});
    StartTween(banner, 1.0f, 0.0f, 0.25f, fade,
               {.ease = Ease::InQuad, .delay = 0.25f + resultHoldDuration, .done = [&banner] {
                    banner.SetActive(false);
                }});
}
