#include "engine/ui/canvas/UiText.h"
#include "game/computer/testing/Desk.h"
#include "game/economy/FinanceManager.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"
#include "game/puzzles/FrequencyMatchingApp.h"
#include "game/puzzles/SkillCheckApp.h"
#include "game/shop/ShopApp.h"

#include <doctest/doctest.h>

TEST_CASE("solving a puzzle at the shop's computer lowers the price" * doctest::test_suite("puzzles")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    Desk desk(crew, "item-shop");
    host.Do([&] { // only the puzzle that this test can play
        desk.On<ShopApp>(host)->puzzlePrefabs = {
            Assets::LoadTemplate("Prefabs/Puzzles/FrequencyMatching")->Get<ComputerApp>()};
    });
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 10000, "", "Reason_Deposit_Payout"); });
    desk.SignIn(guest);
    desk.SitDown(guest);
    desk.Click(guest, "AddToCart");
    desk.Click(guest, "ViewCart");
    crew.Run(0.5);
    int price = int(guest.Do([&] { return desk.On<ShopApp>(guest)->ComputeCartBreakdown().total; }));
    int balance = guest.Player()->balanceCents;

    // Giving up costs nothing but the discount.
    desk.Click(guest, "Discount");
    crew.Run(1);
    REQUIRE(desk.On<FrequencyMatchingApp>(guest));
    TakePicture(crew, guest, "discount");
    desk.Click(guest, "Cancel");
    crew.Run(1);
    CHECK_FALSE(desk.On<FrequencyMatchingApp>(guest));
    CHECK(guest.Player()->balanceCents == balance);

    desk.Click(guest, "Discount");
    crew.Run(1);
    float phase = guest.Do([&] {
        auto* app = desk.On<FrequencyMatchingApp>(guest);
        return app->gameObject.GetInChildren<SineWaveVisualizer>()->Wave().phase; // the target is drawn first
    });
    desk.Click(guest, "Phase/Slider/Track", {phase / 360, 0.5f});
    crew.Run(4);
    CHECK(guest.Player()->balanceCents == balance - ComputerApp::ShopDiscounted(price));
}

TEST_CASE("giving up a test of timing at the shop buys nothing, at whatever moment" *
          doctest::test_suite("puzzles")) {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Desk desk(crew, "item-shop");
    host.Do([&] {
        desk.On<ShopApp>(host)->puzzlePrefabs = {
            Assets::LoadTemplate("Prefabs/Puzzles/SkillCheck")->Get<ComputerApp>()};
        FinanceManager::Credit(guest.Player()->steamId, 10000, "", "Reason_Deposit_Payout");
    });
    desk.SignIn(guest);
    desk.SitDown(guest);
    desk.Click(guest, "AddToCart");
    desk.Click(guest, "ViewCart");
    crew.Run(0.5);
    desk.Click(guest, "Discount");
    crew.Run(1);
    int balance = guest.Player()->balanceCents;
    auto* puzzle = desk.On<SkillCheckApp>(guest);
    REQUIRE(puzzle);
    desk.PointAt(guest, "Cancel");
    crew.RunUntil([&] { return guest.Do([&] { return puzzle->IsOnTarget(); }); }, 10);
    guest.Click();
    crew.Run(3);
    CHECK_FALSE(desk.On<SkillCheckApp>(guest));
    CHECK(int(guest.Player()->balanceCents) == balance);
}
