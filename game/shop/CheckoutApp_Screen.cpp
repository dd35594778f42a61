// How a shop's screens follow each other.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ScreenMotion.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/shop/CheckoutApp.h"
#include "game/words/Money.h"

void CheckoutApp::Build() {
    for (auto [button, discounted] : {std::pair(checkoutButton, false), {discountButton, true}}) {
        auto pay = [this, discounted] { Send<&CheckoutApp::CmdStartCheckout>(discounted); };
        WhenClicked(button, pay);
        WhenRefused(button, pay); // the server says why
    }
    WhenClicked(resultOkButton, [this] { Go(resultReturnScreen); });
    if (!discountButton) return LogError("[{}] 'discountButton' is not assigned", GetClass().name);
    LabelShopDiscountButton(*discountButton);
    discountButton->gameObject.SetActive(!puzzlePrefabs.empty());
}

void CheckoutApp::Go(Screen screen) {
    _predictedScreen = screen;
    Changed();
    Send<&CheckoutApp::CmdNavigate>(screen);
}

// The server doesn't answer a player whose seat was taken.
void CheckoutApp::OnLocalUserChanged(bool) {
    _predictedScreen.reset();
    Changed();
}

void CheckoutApp::OnScreenChanged(Screen before, Screen now) {
    _predictedScreen.reset();
    Changed();
    if (!IsShown() || now != Screen::Result || before == Screen::Result) return;
    PlayAppSound(resultText->starts_with(GetTerms().doneKey) ? purchaseSuccessSound : purchaseFailSound);
}

void CheckoutApp::Refresh() {
    int64_t price = Price();
    int discounted = ShopDiscounted(Money::Limit(price));
    ShowTotal(*totalText, price);
    Enable(checkoutButton, price > 0 && playerBalance >= price);
    Enable(discountButton, price > 0 && playerBalance >= discounted);
    if (std::exchange(_shownPrice, price).value_or(price) != price) ScreenMotion::Pulse(*totalText);
    if (resultMessage) resultMessage->text = LocalizedSyncedString::Localize(resultText.Get());
    ShowPanel();
}

// A running puzzle has the screen to itself.
void CheckoutApp::ShowPanel() {
    constexpr int PuzzleDepth = 2;
    Screen screen = ShownScreen();
    const Ref<RectTransform>& panel = checkingOut                ? Ref<RectTransform>()
                                      : screen == Screen::Result ? resultPanel
                                      : screen == Screen::Cart   ? cartPanel
                                                                 : shopPanel;
    int depth = checkingOut ? PuzzleDepth : screen == Screen::Result ? PuzzleDepth + 1 : int(screen);
    bool forward = depth >= std::exchange(_shownDepth, depth);
    if (IsShown() && _shownPanel == panel) return;
    if (!IsShown()) {
        for (const auto& each : {shopPanel, cartPanel, resultPanel})
            if (each) each->gameObject.SetActive(each == panel);
    } else {
        PlayAppSound(panelSlideSound);
        float way = forward ? 1 : -1;
        if (_shownPanel)
            Slide(*_shownPanel, _shownPanel->AnchoredPosition().x, -way * _shownPanel->Size().x, true);
        if (panel) Slide(*panel, way * panel->Size().x, 0, false);
    }
    _shownPanel = panel;
}

void CheckoutApp::Slide(RectTransform& panel, float from, float to, bool leaves) {
    panel.gameObject.SetActive(true);
    CancelTweens(panel.gameObject);
    StartTween(panel.gameObject, from, to, panelSlideDuration,
               [&panel](float x) {
                   panel.SetAnchoredPosition({x, panel.AnchoredPosition().y});
               },
               {.ease = Ease::InOutCubic, .done = [&panel, leaves] { panel.gameObject.SetActive(!leaves); }});
}
