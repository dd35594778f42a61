/*
 * Evens out the balances of known players who have an account. The event can run if the gap
 * between richest and poorest is large enough; a routine then waits, works out equal shares and
 * credits or debits the differences. Balances are read afresh after the wait, so money earned or
 * spent in the meantime is included.
 */
#include "game/events/mishaps/WealthRedistributionEvent.h"

#include "game/economy/FinanceManager.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/services/Achievements.h"

#include <algorithm>

COMPONENT_CLASS(WealthRedistributionEvent) {
    FIELDS(applyDelaySeconds, minimumSpreadCents, transactionReasonKey);
}

namespace {
struct Holding {
    const PlayerController* player;
    int balance;
};

std::vector<Holding> Holdings() {
    std::vector<Holding> holdings;
    for (const PlayerController* player : GameManager::GetKnownPlayers())
        if (const PlayerAccount* account = FinanceManager::GetAccount(player->steamId))
            holdings.push_back({player, account->balance});
    return holdings;
}
}

bool WealthRedistributionEvent::ServerCanRun() const {
    std::vector<Holding> holdings = Holdings();
    if (holdings.size() < 2) return false;
    auto [poorest, richest] =
        std::minmax_element(holdings.begin(), holdings.end(),
                            [](const Holding& a, const Holding& b) { return a.balance < b.balance; });
    // Widened to 64 bits, as the difference between two int balances may not fit in an int.
    return int64_t(richest->balance) - poorest->balance >= minimumSpreadCents;
}

Routine WealthRedistributionEvent::RedistributeLater() {
    if (applyDelaySeconds > 0) co_await Seconds{applyDelaySeconds};
    Redistribute();
    ServerRequestEnd();
}

// The first ones get the cents that are left over.
void WealthRedistributionEvent::Redistribute() const {
    std::vector<Holding> holdings = Holdings();
    if (holdings.size() < 2) return;
    int64_t total = 0;
    for (const Holding& holding : holdings) total += holding.balance;
    // Balances of 100, 50 and 1 make 151, so the share is 50 with 1 left over. The targets are 51,
    // 50 and 50, and the changes -49, 0 and 49.
    int64_t share = total / int64_t(holdings.size()), rest = total - share * int64_t(holdings.size());
    for (const auto& [player, balance] : holdings) {
        int change = int(share + (rest-- > 0 ? 1 : 0) - balance);
        if (change > 0)
            FinanceManager::Credit(player->steamId, change, player->steamName, transactionReasonKey);
        bool hasPaid = change < 0 && FinanceManager::Debit(player->steamId, -change, player->steamName,
                                                           transactionReasonKey);
        // For those who lost at least half: a balance of 100 qualifies at a change of -50, but not
        // at -49. A failed debit doesn't count.
        if (hasPaid && -2 * int64_t(change) >= balance)
            Achievements::ServerGrant(player->steamId, "SEIZED_ASSETS");
    }
}
