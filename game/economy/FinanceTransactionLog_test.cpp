// The readout of the player's money. EGGSHIFT_PICTURES=FOLDER keeps a picture there.
#include "game/economy/FinanceTransactionLog.h"

#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/economy/FinanceManager.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

TEST_CASE("the balance rolls to what was published, with an entry for each transaction") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    uint64_t id = host.Player()->steamId;
    auto& log =
        host.Do([]() -> GameObject& { return GameObject::Find<FinanceTransactionLog>()->gameObject; });
    auto textOf = [&](const char* part) -> std::string {
        return host.Do([&] { return *log.transform.FindChild(part)->gameObject.Get<UiText>()->text; });
    };
    host.BeginShift();
    crew.Run(1);
    CHECK(textOf("Balance") == "$20.00");

    // Three at once come one after another, each of them shorter while others wait.
    host.Do([&] {
        FinanceManager::Credit(id, 12345, "", "Reason_Deposit_Payout");
        FinanceManager::Debit(id, 2000, "", "Reason_Vending_Pill");
        FinanceManager::Credit(id, 300, "", "Reason_Shredder_Payout");
    });
    crew.Run(0.6);
    CHECK(textOf("Entry/Amount") == "+$123.45");
    CHECK(textOf("Entry/Reason") == "Bucket sold");
    TakePicture(crew, host, "money");
    crew.Run(1.1);
    CHECK(textOf("Entry/Amount") == "-$20.00");
    CHECK(textOf("Balance") != "$126.45"); // still on its way
    crew.Run(4);
    CHECK(textOf("Balance") == "$126.45");

    // One whose amount was charged before, as at night, counts once.
    host.Do([&] {
        FinanceManager::Debit(id, 500, "", "Reason_Break_SleepAid", false);
        FinanceManager::ServerNotifyClient(id, -500, "Reason_Break_SleepAid");
    });
    crew.Run(2);
    CHECK(textOf("Entry/Amount") == "-$5.00");
    CHECK(textOf("Balance") == "$121.45");
    crew.Run(2);

    // While the readout is hidden, payments wait for it, and count once.
    auto setPhase = [&](bool isDay) {
        host.Do([&] {
            isDay ? BreakManager::ServerReportLobbyDoor(true) : BreakManager::Instance()->ResetToStartOfDay();
        });
    };
    setPhase(false);
    host.Do([&] { FinanceManager::Debit(id, 12000, "", "Reason_Vending_Pill"); });
    crew.Run(2);
    setPhase(true);
    crew.Run(1.5);
    CHECK(textOf("Entry/Amount") == "-$120.00");
    CHECK(textOf("Balance") == "$1.45");
    host.Do([&] { FinanceManager::Credit(id, 12000, "", "Reason_Deposit_Payout"); });
    crew.Run(6);
    CHECK(textOf("Balance") == "$121.45");

    // And one without a notice.
    host.Do([&] { FinanceManager::Debit(id, 45, "", "Reason_Break_SleepAid", false); });
    crew.Run(2);
    CHECK(textOf("Balance") == "$121.00");
}
