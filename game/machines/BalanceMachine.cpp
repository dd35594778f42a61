#include "game/machines/BalanceMachine.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(BalanceMachine) {
    FIELDS(badgeReader, displayOn, displayOff, playerNameText, balanceText, incomeText, expensesText);
}

void BalanceMachine::OnEnable() {
    if (badgeReader)
        badgeReader->OnDisplayStateChanged.Add(this, [this](bool on) { OnDisplayStateChanged(on); });
    FinanceManager::OnAccountReceived().Add(this, [this](const PlayerAccount& account) {
        if (pendingSteamId != 0 && account.steamId == pendingSteamId) Show(account);
    });
    LocalizationManager::LanguageChanged().Add(this, [this] {
        if (pendingSteamId != 0) OnDisplayStateChanged(true);
    });
}

void BalanceMachine::OnDisable() {
    if (badgeReader) badgeReader->OnDisplayStateChanged.Remove(this);
    FinanceManager::OnAccountReceived().Remove(this);
    LocalizationManager::LanguageChanged().Remove(this);
}

// The text is only updated when a badge is inserted or the language changes.
void BalanceMachine::OnDisplayStateChanged(bool on) {
    if (displayOn) displayOn->SetActive(on);
    if (displayOff) displayOff->SetActive(!on);
    pendingSteamId = 0;
    if (!on) return;
    for (const auto& text : {playerNameText, balanceText, incomeText, expensesText})
        if (text) text->text = "";
    Player* player = badgeReader->SignedInPlayer();
    if (!player || !player->playerController || !FinanceManager::Instance()) return;
    pendingSteamId = player->playerController->steamId;
    FinanceManager::Instance()->Send<&FinanceManager::CmdRequestAccount>(pendingSteamId);
}

void BalanceMachine::Show(const PlayerAccount& account) {
    auto write = [](const Ref<UiText>& place, std::string text) {
        if (place) place->text = std::move(text);
    };
    const Player* player = badgeReader->SignedInPlayer();
    const PlayerController* owner = player ? player->playerController.Get() : nullptr;
    write(playerNameText, LocalizationManager::Get("Balance_Employee_Label",
                                                   {owner ? owner->DisplayName() : account.displayName}));
    write(balanceText, Money::Exact(account.balance));
    write(incomeText, Money::Exact(account.totalIncome));
    write(expensesText, Money::Exact(account.totalExpenses));
}
