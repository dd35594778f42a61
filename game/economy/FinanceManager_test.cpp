// Every cent is accounted for, on all peers.
#include "game/economy/FinanceManager.h"

#include "engine/objects/GameObject.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/economy/ResourcePricing.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

#include <doctest/doctest.h>

namespace {
struct Notice {
    int amount;
    std::string reason;
    bool deferred;
    bool operator==(const Notice&) const = default;
};
}

TEST_CASE("credits, debits and transfers over a bad line add up to the cent") {
    PlayerCrew crew(1);
    PlayingMember& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    crew.RunUntil([&] { return guest.Player()->balanceKnown.Get(); }, 5);
    uint64_t host = crew.Host().Player()->steamId, id = guest.Player()->steamId;

    std::vector<Notice> notices;
    guest.Do([&] {
        FinanceManager::OnTransaction().AddStatic(&notices,
                                                  [&](int amount, const std::string& reason, bool deferred) {
                                                      notices.push_back({amount, reason, deferred});
                                                  });
    });
    int listed = 0; // what the server's listeners were told about the guest
    crew.Host().Do([&] {
        FinanceManager::ServerOnTransaction().AddStatic(&listed,
                                                        [&](uint64_t player, int amount, const std::string&) {
                                                            if (player == id) listed += amount;
                                                        });
        FinanceManager::Credit(id, 500, "", "Reason_Deposit_Payout");
        FinanceManager::Credit(id, 0, "", "Reason_Deposit_Payout");
        CHECK(FinanceManager::Debit(id, 300, "", "Reason_Vending_Pill"));
        CHECK_FALSE(FinanceManager::Debit(id, 2201, "", "Reason_Vending_Pill"));
        CHECK(FinanceManager::ServerTransfer(id, host, 5000, "Ann", "Bob") == 2200);
        CHECK(FinanceManager::ServerTransfer(id, host, 1, "Ann", "Bob") == 0);
        CHECK(FinanceManager::ServerTransfer(host, host, 1, "Bob", "Bob") == 0);
        CHECK(FinanceManager::Debit(host, 4200, "", "Reason_Shop_Purchase", false)); // to the last cent
        FinanceManager::ServerNotifyClient(id, -500, "Reason_Break_SleepAid");
    });
    crew.Run(1);
    CHECK(listed == 200);
    CHECK(guest.Player()->balanceCents == 0);
    CHECK(crew.Host().Player()->balanceCents == 0);
    guest.Do([&] { // in their own language, whatever the host's is
        LocalizationManager::Instance()->SetLanguage("GERMAN");
        for (Notice& notice : notices) notice.reason = LocalizedSyncedString::Localize(notice.reason);
    });
    CHECK(notices == std::vector<Notice>{{500, "Eimer verkauft", false},
                                         {-300, "Eine Pille", false},
                                         {-2200, "An Mitarbeiter 1", false},
                                         {-500, "Nachtgas", true}});

    // Others can look at the accounts of those who are here, but asking creates none.
    std::vector<PlayerAccount> seen;
    guest.Do([&] {
        FinanceManager::OnAccountReceived().AddStatic(
            &seen, [&](const PlayerAccount& account) { seen.push_back(account); });
        FinanceManager::Instance()->Send<&FinanceManager::CmdRequestAccount>(host);
        FinanceManager::Instance()->Send<&FinanceManager::CmdRequestAccount>(uint64_t(12345));
    });
    crew.Run(1);
    REQUIRE(seen.size() == 1);
    CHECK(seen[0].steamId == host);
    CHECK(seen[0].totalExpenses == 4200);
    CHECK(crew.Host().Do([] { return FinanceManager::Instance()->GetSaveData().accounts.size(); }) == 2);
}

TEST_CASE("money has a limit, and nobody without an id has any") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        FinanceManager::Credit(0, 100, "Nobody", "Reason_Deposit_Payout");
        CHECK_FALSE(FinanceManager::Debit(0, 1, "Nobody", "Reason_Vending_Pill"));
        CHECK(FinanceManager::GetAccount(0) == nullptr);

        FinanceManager::Credit(7, INT32_MAX, "Rich", "Reason_Slot_Win");
        CHECK(FinanceManager::GetAccount(7)->balance == INT32_MAX);
        CHECK(FinanceManager::ServerTransfer(7, 8, INT32_MAX, "Rich", "Poor") == INT32_MAX - 2000);
        CHECK(FinanceManager::GetAccount(7)->balance == 2000);
        CHECK(FinanceManager::GetAccount(8)->balance == INT32_MAX);
    });
}

TEST_CASE("a saved world's accounts come back, and the later of two entries counts") {
    PlayerCrew crew(1);
    PlayerController& player = *crew.Host().Player();
    crew.Host().Do([&] {
        FinanceManager& finance = *FinanceManager::Instance();
        finance.LoadSaveData({{{5, "Old", 1, 0, 0}, {5, "New", 77, 90, 13}, {0, "Nobody", 9, 0, 0}}, 600});
        CHECK(FinanceManager::GetGlobalShopSpending() == 600);
        FinanceSaveData data = finance.GetSaveData();
        REQUIRE(data.accounts.size() == 2); // the second is the player's, who is new in this world
        CHECK(ToJson(data.accounts[0]) ==
              R"({"steamId":5,"displayName":"New","balance":77,"totalIncome":90,"totalExpenses":13})");
    });
    CHECK(player.balanceCents == 2000);
}

TEST_CASE("a shortage raises one price") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        int bonus = 0;
        ResourcePricing::ServerBonusPaid().AddStatic(&bonus, [&](int cents) { bonus += cents; });
        ResourcePricing::Set(ResourceType::EggGold, 1.5f);
        CHECK(ResourcePricing::Apply(ResourceType::EggGold, 105) == 158); // half to even
        CHECK(ResourcePricing::Apply(ResourceType::EggGold, 2000000000) == INT32_MAX);
        CHECK(ResourcePricing::Apply(ResourceType::EggBone, 105) == 105);
        ResourcePricing::ServerReportPayout(105, 158);
        ResourcePricing::ServerReportPayout(105, 105);
        CHECK(bonus == 53);
        ResourcePricing::Clear();
        CHECK(ResourcePricing::Apply(ResourceType::EggGold, 105) == 105);
        ResourcePricing::ServerBonusPaid().Remove(&bonus);
    });
}
