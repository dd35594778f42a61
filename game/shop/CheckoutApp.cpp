#include "game/shop/CheckoutApp.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ComputerStation.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/player/PlayerController.h"
#include "game/puzzles/PuzzleHistory.h"
#include "game/save/SaveManager.h"
#include "game/words/Money.h"

DESCRIBE_ENUM(CheckoutApp::Screen, Shop, Cart, Result)
COMPONENT_CLASS(CheckoutApp) {
    FIELDS(shopPanel, cartPanel, resultPanel, checkoutButton, discountButton, resultOkButton, resultMessage,
           totalText, puzzlePrefabs, panelSlideDuration, panelSlideSound);
    COMMAND(CmdNavigate, AnyClient);
    COMMAND(CmdStartCheckout, AnyClient);
}

// Screens

void CheckoutApp::CmdNavigate(Connection& sender, Screen screen) {
    if (ServerAccepts(sender) && screen <= Screen::Result) currentScreen = screen;
}

void CheckoutApp::ServerShowResult(std::string packedText, Screen returnTo) {
    resultText = std::move(packedText);
    resultReturnScreen = returnTo;
    currentScreen = Screen::Result;
}

void CheckoutApp::OnBadgeStateChanged(bool inserted) {
    Super::OnBadgeStateChanged(inserted);
    if (IsServer() && !inserted && currentScreen == Screen::Result) currentScreen = resultReturnScreen;
}

// Buying

void CheckoutApp::CmdStartCheckout(Connection& sender, bool discounted) {
    // The result's screen has no such button, so a hasty second click buys nothing more.
    if (!ServerAccepts(sender) || currentScreen != GetTerms().checkout || Price() < 1 || !Buyer()) return;
    int charge = discounted ? ShopDiscounted(Money::Limit(Price())) : Money::Limit(Price());
    if (BalanceOf(*Buyer()) < charge)
        return ServerShowResult("Shop_Result_InsufficientFunds", GetTerms().checkout);
    if (!discounted) return ServerPurchase(false);
    if (std::string objection = ServerObjection(); !objection.empty())
        return ServerShowResult(objection, GetTerms().checkout);
    ServerStartPuzzle();
}

void CheckoutApp::ServerStartPuzzle() {
    if (puzzlePrefabs.empty())
        return LogError("[{}] discount chosen but 'puzzlePrefabs' is empty", GetClass().name);
    if (!_chosenPuzzle) {
        _chosenPuzzle = PickPuzzlePrefab(puzzlePrefabs, SaveManager::Today());
        _chosenDifficulty = PuzzleHistory::NextShopDifficulty(_chosenPuzzle);
    }
    _activePuzzle = OwnerStation()->SpawnApp(
        _chosenPuzzle, _chosenDifficulty,
        [this] {
            ServerEndPuzzle();
            ServerPurchase(true);
        },
        [this] { ServerEndPuzzle(); });
    if (!_activePuzzle)
        return LogError("[{}] couldn't spawn discount puzzle '{}'", GetClass().name,
                        _chosenPuzzle ? _chosenPuzzle->gameObject.name : "null");
    _activePuzzle->ServerSetDiscount(ShopDiscountPercent);
    checkingOut = true;
}

void CheckoutApp::ServerEndPuzzle() {
    OwnerStation()->CloseApp(_activePuzzle.Get());
    _activePuzzle = nullptr;
    checkingOut = false;
}

void CheckoutApp::ServerPurchase(bool discounted) {
    Terms terms = GetTerms();
    auto fail = [&](std::string text) { ServerShowResult(std::move(text), terms.checkout); };
    const PlayerController* buyer = Buyer();
    if (!HasBadge()) return fail("Shop_Result_BadgeRemoved");
    if (!buyer) return fail("Shop_Result_PlayerNotFound");
    if (std::string objection = ServerObjection(); !objection.empty()) return fail(objection);
    int64_t price = Price();
    int charge = discounted ? ShopDiscounted(Money::Limit(price)) : Money::Limit(price);
    if (price > INT32_MAX || charge < 1 || !ServerCharge(*buyer, charge, terms.reasonKey, terms.kind))
        return fail("Shop_Result_InsufficientFunds");
    ServerDeliver(*buyer, charge, discounted);
    if (!discounted) return ServerShowResult(terms.doneKey, Screen::Shop);
    _chosenPuzzle = nullptr;
    ServerShowResult(LocalizedSyncedString::Pack(std::string(terms.doneKey) + "_Discount",
                                                 {LocalizedSyncedString::MoneyArg(int(price) - charge)}),
                     Screen::Shop);
}
