// Looking at accounts, and moving money between two players. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/machines/BalanceMachine.h"
#include "game/machines/BalanceTransferMachine.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

namespace {
template <class Machine>
void TakePicture(PlayerCrew& crew, const char* name) {
    const Transform& machine =
        crew.Host().Do([]() -> Transform& { return GameObject::Find<Machine>()->transform; });
    TakePicture(crew, crew.Host(), name, machine.ToWorldPoint({-0.3f, 1.65f, 1.8f}),
                machine.ToWorldPoint({0, 1.2f, 0.3f}));
}
}

TEST_CASE("two badges transfer whole dollars, and removing one stops the transfer") {
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto readers = host.Do([] {
        return GameObject::Find<BalanceTransferMachine>()->gameObject.GetAllInChildren<BadgeReader>();
    });
    REQUIRE(readers.size() == 2);
    auto balances = [&] {
        return std::pair(host.Player()->balanceCents.Get(), crew[1].Player()->balanceCents.Get());
    };
    host.Do([&] {
        FinanceManager::Credit(host.Player()->steamId, 8045, "", "Reason_Deposit_Payout"); // 100.45 in total
        readers[0]->ServerInsertBadge(*host.Body(0), 0);
        readers[1]->ServerInsertBadge(*host.Body(1), 0);
    });
    crew.Run(1.5 + 15.05); // a quarter of the money is moved in half the time
    CHECK(balances() == std::pair(10045, 2000));
    TakePicture<BalanceTransferMachine>(crew, "transfer");
    host.Do([&] { readers[1]->ServerRemoveBadge(true); });
    crew.Run(0.3);
    CHECK(balances() == std::pair(7545, 4500));

    // Players who spend money in the meantime give what is left.
    host.Do([&] { readers[1]->ServerInsertBadge(*host.Body(1), 0); });
    crew.Run(20);
    host.Do([&] { CHECK(FinanceManager::Debit(host.Player()->steamId, 7000, "", "Reason_Shop_Purchase")); });
    crew.Run(15);
    CHECK(balances() == std::pair(0, 5045));
    crew.Run(35); // once for each pair of badges
    CHECK(balances() == std::pair(0, 5045));
}

TEST_CASE("a badge goes into the half of the transfer machine that its owner aims at") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto& machine =
        host.Do([]() -> GameObject& { return GameObject::Find<BalanceTransferMachine>()->gameObject; });
    auto at = [&](Vector3 place) { return host.Do([&] { return machine.transform.ToWorldPoint(place); }); };
    struct {
        const char* reader;
        float aimed;
    } halves[] = {{"SenderReader", 0.3f}, {"ReceiverReader", -0.3f}};
    for (auto [name, aimed] : halves)
        for (float stands : {-0.8f, 0.8f}) {
            CAPTURE(name);
            CAPTURE(stands);
            BadgeReader& reader = host.Do([&]() -> BadgeReader& {
                return *machine.transform.FindChild(name)->gameObject.Get<BadgeReader>();
            });
            host.Stand(at({stands, 0, 1.4f}), at({aimed, 1.15f, 0.37f}));
            crew.Run(0.8);
            host.Tap(Key::E);
            crew.Run(1);
            CHECK(reader.HasBadge());
            host.Do([&] {
                for (BadgeReader* each : machine.GetAllInChildren<BadgeReader>())
                    each->ServerRemoveBadge(true);
            });
            crew.Run(1);
        }
}

TEST_CASE("on slow machines and lines, too, players can use the half of the transfer machine that they see") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    PlayingMember& guest = crew.Join({.delay = 0.4});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    crew.frameSeconds = 1 / 15.0;
    auto& machine =
        host.Do([]() -> GameObject& { return GameObject::Find<BalanceTransferMachine>()->gameObject; });
    auto at = [&](Vector3 place) { return host.Do([&] { return machine.transform.ToWorldPoint(place); }); };
    auto reader = [&](const char* name) -> BadgeReader& {
        return *machine.transform.FindChild(name)->gameObject.Get<BadgeReader>();
    };
    host.Do([&] { reader("SenderReader").ServerInsertBadge(*host.Body(), 0); });
    guest.Stand(at({-0.5f, 0, 1.4f}), at({1.3f, 0, 0.6f}));
    crew.Run(1);
    guest.LookAt(at({-0.3f, 1.15f, 0.37f}));
    crew.Frame();
    guest.Tap(Key::E);
    crew.Run(1);
    CHECK(host.Do([&] { return reader("ReceiverReader").HasBadge(); }));

    // To take it out again, they needn't aim well.
    guest.LookAt(at({0.3f, 1.15f, 0.37f}));
    crew.Run(0.5);
    guest.Tap(Key::E);
    crew.Run(1);
    CHECK_FALSE(host.Do([&] { return reader("ReceiverReader").HasBadge(); }));
    CHECK(host.Do([&] { return reader("SenderReader").HasBadge(); }));

    // It isn't moved to the other half if that is free. Once they have it back, it can go there at once.
    host.Do([&] { reader("SenderReader").ServerEvictBadge(); });
    crew.Run(1);
    struct {
        float aimed;
        bool sends, receives;
    } presses[] = {{-0.3f, false, true}, {0.3f, false, false}, {0.3f, true, false}, {-0.3f, false, false}};
    for (auto [aimed, sends, receives] : presses) {
        guest.LookAt(at({aimed, 1.15f, 0.37f}));
        crew.Frame();
        guest.Tap(Key::E);
        crew.Run(1);
        CHECK(host.Do([&] { return reader("SenderReader").HasBadge(); }) == sends);
        CHECK(host.Do([&] { return reader("ReceiverReader").HasBadge(); }) == receives);
    }
}

TEST_CASE("the balance machine shows the badge's account") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(0.5);
    host.Do([&] {
        FinanceManager::Credit(host.Player()->steamId, 12345, "Ann", "Reason_Deposit_Payout");
        FinanceManager::Debit(host.Player()->steamId, 1000, "", "Reason_Vending_Pill");
        GameObject::Find<BalanceMachine>()->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(
            *host.Body(), 0);
    });
    crew.Run(1);
    auto shown = [&](const char* part) -> std::string {
        return host.Do([&] {
            const Transform& screen = GameObject::Find<BalanceMachine>()->transform;
            return *screen.FindChild("Screen/Picture/On")->FindChild(part)->gameObject.Get<UiText>()->text;
        });
    };
    CHECK(shown("Name") == "Worker 1's account"); // no service knows names here
    CHECK(shown("Balance") == "$133.45");
    CHECK(shown("Income") == "$123.45");
    CHECK(shown("Expenses") == "$10.00");
    TakePicture<BalanceMachine>(crew, "balance");
}
