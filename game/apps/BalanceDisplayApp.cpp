/*
 * Feeds the inherited ranking with each player's total income, or 0 without an account, and writes
 * the figures as money.
 */
#include "game/apps/BalanceDisplayApp.h"

#include "game/economy/FinanceManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(BalanceDisplayApp) {}

int BalanceDisplayApp::ServerPointsOf(uint64_t player) const {
    const PlayerAccount* account = FinanceManager::GetAccount(player);
    return account ? account->totalIncome : 0;
}

std::string BalanceDisplayApp::Figure(int cents) const { return Money::Exact(cents); }
