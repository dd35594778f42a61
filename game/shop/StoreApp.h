// What all shops on computers have in common: whoever is signed in at the desk's badge reader pays, and whoever is
// sitting there presses the buttons. The server decides, and every peer draws the same screen from what the server
// says.
#pragma once

#include "game/computer/ComputerApp.h"
#include "game/shop/PackageRow.h"

class Button;
class PlayerController;
class UiText;

class StoreApp : public ComputerApp {
    COMPONENT(StoreApp, ComputerApp);

protected:
    virtual void Build() {}     // on every peer, once
    virtual void Refresh() = 0; // what is shown; called in the frame after a change
    void Changed() { _isCurrent = false; }

    bool HasBadge() const;
    PlayerController* Buyer() const; // null without a badge

    // On the server.
    static int BalanceOf(const PlayerController& buyer);
    void ServerRefreshBalance();
    // Takes the money and says so on the reader; false if the buyer doesn't have enough.
    bool ServerCharge(const PlayerController& buyer, int cents, const char* reason, const char* kind);

    // For the screen.
    static void Enable(const Ref<Button>& button, bool enabled);
    void ShowTotal(UiText& text, int64_t cents, bool isOwed = true) const; // red if there isn't enough
    std::vector<Ref<PackageRow>> MakeRows(int count, std::function<void(int)> choose);

    void OnServerStart() override;
    void OnClientStart() override;
    void LateUpdate() override;
    void OnBadgeStateChanged(bool inserted) override;
    void OnLanguageChanged() override { Changed(); }
    bool IsShown() const { return _isShown; } // from now on, changes are animated and heard

    // Set by the template.
    Sound selectSound, purchaseSuccessSound, purchaseFailSound;
    Color textColor, unaffordableColor{1, 0, 0};

    Sync<int> playerBalance{this, &StoreApp::Changed};

private:
    Ref<PackageRow> rowPrefab; // its copies go beside it
    Ref<UiText> buyerText, balanceText;
    bool _isBuilt = false, _isShown = false, _isCurrent = false;
};
