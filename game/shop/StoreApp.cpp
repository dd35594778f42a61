/*
 * Draws a shop's screen and takes money from whoever is signed in at the badge reader. Changes
 * only mark the screen as out of date, and LateUpdate redraws it once, however many there were in
 * a frame. The server copies the buyer's balance into a synced value whenever money moves or the
 * badge changes, and the screen's totals are judged by that copy.
 */
#include "game/shop/StoreApp.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ComputerStation.h"
#include "game/computer/ScreenMotion.h"
#include "game/devtools/PlaytestReport.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/words/Money.h"

COMPONENT_CLASS(StoreApp) {
    FIELDS(selectSound, purchaseSuccessSound, purchaseFailSound, textColor, unaffordableColor, rowPrefab,
           buyerText, balanceText);
}

// Who pays

bool StoreApp::HasBadge() const {
    const BadgeReader* reader = OwnerStation() ? OwnerStation()->GetBadgeReader() : nullptr;
    return reader && reader->HasBadgeAuthoritative();
}

PlayerController* StoreApp::Buyer() const {
    // HasBadge has made sure that there is a station with a reader. A badge may still have no
    // player, which gives null.
    const Player* player = HasBadge() ? OwnerStation()->GetBadgeReader()->SignedInPlayer() : nullptr;
    return player ? player->playerController.Get() : nullptr;
}

int StoreApp::BalanceOf(const PlayerController& buyer) {
    const PlayerAccount* account = FinanceManager::GetAccount(buyer.steamId);
    return account ? account->balance : 0;
}

void StoreApp::ServerRefreshBalance() { playerBalance = Buyer() ? BalanceOf(*Buyer()) : 0; }

void StoreApp::OnServerStart() {
    // Listens to everybody's transactions without asking whose they are; the balance is simply
    // read again.
    FinanceManager::ServerOnTransaction().Add(
        this, [this](uint64_t, int, const std::string&) { ServerRefreshBalance(); });
    FinanceManager::ServerOnBalanceMoved().Add(this, [this] { ServerRefreshBalance(); });
    ServerRefreshBalance();
}

void StoreApp::OnBadgeStateChanged(bool) {
    Changed();
    if (IsServer()) ServerRefreshBalance();
}

bool StoreApp::ServerCharge(const PlayerController& buyer, int cents, const char* reason, const char* kind) {
    // The money goes first, so the reader confirms only charges that went through.
    if (!FinanceManager::Debit(buyer.steamId, cents, buyer.steamName, reason)) {
        PlaytestReport::PurchaseDenied(kind, cents, buyer.steamId);
        return false;
    }
    OwnerStation()->GetBadgeReader()->ServerShowTemporaryMessage(
        LocalizedSyncedString::Pack("BadgeReader_Charge", {LocalizedSyncedString::MoneyArg(cents)}), 5,
        BadgeAccessResult::Granted);
    return true;
}

// The screen

void StoreApp::OnClientStart() {
    Super::OnClientStart();
    Build();
    // Set last, because LateUpdate must not refresh a screen that isn't built.
    _isBuilt = true;
}

void StoreApp::LateUpdate() {
    // Marked as current before drawing, so a change during Refresh leads to another redraw instead
    // of getting lost.
    if (!_isBuilt || std::exchange(_isCurrent, true)) return;
    if (buyerText) buyerText->text = Buyer() ? Buyer()->DisplayName() : "";
    if (balanceText) balanceText->text = Money::Exact(playerBalance);
    Refresh();
    // Set after the first Refresh, which therefore still sees IsShown() as false.
    _isShown = true;
}

void StoreApp::Enable(const Ref<Button>& button, bool enabled) {
    // Stops here if nothing changes, so a fade isn't started again on every redraw.
    if (!button || button->Interactable() == enabled) return;
    button->SetInteractable(enabled);
    if (auto* group = button->gameObject.Get<CanvasGroup>()) ScreenMotion::Fade(*group, enabled ? 1 : 0.5f);
}

void StoreApp::ShowTotal(UiText& text, int64_t cents, bool isOwed) const {
    text.text = Money::Exact(Money::Limit(cents));
    // Compares the full amount, not the limited one that is displayed.
    text.color = isOwed && cents > playerBalance ? unaffordableColor : textColor;
}

std::vector<Ref<PackageRow>> StoreApp::MakeRows(int count, std::function<void(int)> choose) {
    std::vector<Ref<PackageRow>> rows;
    for (int i = 0; i < count; ++i) {
        PackageRow& row = Instantiate(*rowPrefab, rowPrefab->transform.Parent());
        row.gameObject.SetActive(true);
        // Copies the index and the callback, since the click comes long after this loop.
        WhenClicked(row.button, [i, choose] { choose(i); });
        rows.emplace_back(row);
    }
    return rows;
}
