// A shop with a checkout: the buyer gets a screen that says how it went. For those who have more time than money, a
// puzzle makes everything a fifth cheaper.
#pragma once

#include "game/shop/StoreApp.h"

#include <optional>

class CheckoutApp : public StoreApp {
    COMPONENT(CheckoutApp, StoreApp);

public:
    enum class Screen : uint8_t { Shop, Cart, Result };
    std::vector<Ref<ComputerApp>> puzzlePrefabs; // that buy a discount; without any, there is none

    void CmdNavigate(Connection& sender, Screen screen);
    void CmdStartCheckout(Connection& sender, bool discounted);

protected:
    // What each shop defines. The server asks for the price and any objections when the checkout begins, and
    // again after a puzzle, so nothing is paid unless everything is still all right.
    struct Terms {
        const char *kind, *reasonKey; // for reports and accounts
        const char* doneKey;          // what a buyer reads; the text with "_Discount" says how much was saved
        Screen checkout = Screen::Shop;
    };
    virtual Terms GetTerms() const = 0;
    virtual int64_t Price() const = 0;                   // of what is chosen; 0 if there is nothing to buy
    virtual std::string ServerObjection() { return {}; } // a packed text: why it can't be sold now
    virtual void ServerDeliver(const PlayerController& buyer, int charge, bool discounted) = 0;

    // On the server. During a checkout, nothing that is chosen can change.
    bool ServerAccepts(const Connection& sender) const { return IsSenderTheOccupant(sender) && !checkingOut; }

    // On every peer.
    void Go(Screen screen); // shows it at once
    Screen ShownScreen() const { return _predictedScreen.value_or(currentScreen); }

    void Build() override;
    void Refresh() override; // overrides call the base
    void OnBadgeStateChanged(bool inserted) override;
    void OnLocalUserChanged(bool active) override;

    Sync<bool> checkingOut{this, &CheckoutApp::Changed};
    Ref<UiText> totalText;

private:
    void ServerStartPuzzle();
    void ServerEndPuzzle();
    void ServerPurchase(bool discounted);
    void ServerShowResult(std::string packedText, Screen returnTo);

    void OnScreenChanged(Screen before, Screen now);
    void ShowPanel();
    void Slide(RectTransform& panel, float from, float to, bool leaves);

    // Set by the template.
    Ref<RectTransform> shopPanel, cartPanel, resultPanel;
    Ref<Button> checkoutButton, discountButton, resultOkButton;
    Ref<UiText> resultMessage;
    float panelSlideDuration = 0.3f;
    Sound panelSlideSound;

    Sync<std::string> resultText{this};
    Sync<Screen> resultReturnScreen{this};
    Sync<Screen> currentScreen{this, Screen::Shop, &CheckoutApp::OnScreenChanged};

    Ref<ComputerApp> _activePuzzle;
    const ComputerApp* _chosenPuzzle = nullptr; // until it is solved: giving up brings no easier one
    int _chosenDifficulty = 1;

    std::optional<Screen> _predictedScreen; // until the server answers
    Ref<RectTransform> _shownPanel;
    int _shownDepth = 0;
    std::optional<int64_t> _shownPrice;
};
ENUM(CheckoutApp::Screen);
