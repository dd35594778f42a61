// The machines that take bets, and the hoop. EGGSHIFT_PICTURES=FOLDER keeps the pictures there.
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/ui/canvas/UiText.h"
#include "game/arcade/prizes/Basketball.h"
#include "game/arcade/prizes/BasketballHoop.h"
#include "game/arcade/prizes/PrizeWheel.h"
#include "game/arcade/prizes/SlotMachine.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Lever.h"
#include "game/facility/PushButton.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/services/testing/Earned.h"

#include <doctest/doctest.h>

namespace {
// A guest's badge is in the machine's reader, and the host plays.
template <class Machine>
struct Table {
    // The crew comes first because the references below are initialized from it. `machine` is the
    // host's copy, which decides, and `seen` is the guest's.
    PlayerCrew crew{2};
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Machine& machine = *host.Do([] { return GameObject::Find<Machine>(); });
    const Machine& seen = *guest.Do([] { return GameObject::Find<Machine>(); });

    Table() {
        crew.Run(0.2);
        host.Do([&] { Part<BadgeReader>("BadgeReader").ServerInsertBadge(*host.Body(1), 0); });
        crew.Run(1);
    }
    template <class T>
    T& Part(const char* name) {
        return *machine.transform.FindChild(name)->gameObject.template Get<T>();
    }
    // Reads the guest's copy, so a check of this text also proves that the message reached the
    // other peer.
    std::string Shown() {
        return guest.Do(
            [&] { return *seen.transform.FindChild("Display")->gameObject.template Get<UiText>()->text; });
    }
    int Balance() { return guest.Player()->balanceCents; }
    // Books only the difference, and nothing if the balance is already right. The wait lets the
    // change reach the guest.
    void SetBalance(int cents) {
        host.Do([&] {
            uint64_t player = guest.Player()->steamId;
            if (Balance() > cents)
                FinanceManager::Debit(player, Balance() - cents, "", "Reason_Shop_Purchase");
            if (Balance() < cents)
                FinanceManager::Credit(player, cents - Balance(), "", "Reason_Deposit_Payout");
        });
        crew.Run(0.1);
    }
    void Face(const char* name) {
        Vector3 place = host.Do([&] {
            return machine.transform.FindChild(name)
                ->gameObject.template GetInChildren<Collider>()
                ->GetBounds()
                .Center();
        });
        // Stands 0.9 in front of the part, along the machine's forward direction, and looks at the
        // middle of its collider. Content must keep the parts on that side.
        host.Stand(Vector3{place.x, 0.02f, place.z} + machine.transform.Forward() * 0.9f, place);
        crew.Run(0.6);
    }
    // With the host's own hands.
    void Use(const char* name) {
        Face(name);
        host.Tap(Key::E);
        crew.Run(0.2);
    }
};
}

TEST_CASE("the slot machine takes the badge's money, and pays what its reels show") {
    Table<SlotMachine> table;
    // Less than the cheapest bet of $1, so the lever has to refuse.
    table.SetBalance(50);
    // With a bucket in the hands the lever can't be pulled, and the tip has to say why. Q then
    // frees the hands for the next step.
    table.host.Do([&] {
        table.host.Body()->gameObject.Get<NetworkItemSync>()->ServerPutInHands(FindItem("kit-bucket-1"));
    });
    table.Face("Lever");
    CHECK(LastTip(table.host) == "Tip_HandNeeded");
    table.host.Tap(Key::Q);
    table.crew.Run(0.5);
    table.Use("Lever"); // that buys nothing
    CHECK(table.Balance() == 50);
    CHECK(table.Shown() == "Not enough money");
    // Outlasts the message, which stays for 3 seconds by default, so the display must be empty
    // again.
    table.crew.Run(3.2);
    CHECK(table.Shown() == "");

    // Missing a button or the lever doesn't take the badge out.
    auto at = [&](Vector3 local) {
        return table.host.Do([&] { return table.machine.transform.ToWorldPoint(local); });
    };
    // Looks at the front between the controls, where a press of E reaches the machine's front and
    // not a button.
    table.host.Stand(at({0, 0.02f, 1.7f}), at({0, 1.27f, 0.42f}));
    table.crew.Run(0.6);
    table.host.Tap(Key::E);
    table.crew.Run(0.3);
    CHECK(LastTip(table.host) == "Tip_PrizeMachine");
    CHECK(table.Part<BadgeReader>("BadgeReader").HasBadge());

    std::string prices = table.guest.Do([&] {
        std::string texts;
        for (const char* button : {"Bet1", "Bet2", "Bet3"})
            texts +=
                *table.seen.transform.FindChild(button)->gameObject.template GetInChildren<UiText>()->text +
                " ";
        return texts;
    });
    CHECK(prices == "$1 $5 $10 ");

    table.SetBalance(10000);
    table.Use("Bet2");
    // The test keeps its own account in cents and compares it with the guest's balance after each
    // step.
    int balance = 10000;
    for (int i = 0; i < 6; ++i) {
        table.Use("Lever");
        // The bet is taken as soon as the lever is pulled, before the reels rest and the win is
        // paid.
        CHECK(table.Balance() == balance - 500);
        CHECK(table.Shown() == "Good luck");
        // If this press counted, the next round would cost 1000 and its check for 500 would fail.
        table.Use("Bet3"); // too late for this one
        if (i == 0)
            TakePicture(table.crew, table.host, "slot-spinning", {29.6f, 1.6f, -10.8f},
                        {31.4f, 1.3f, -10.8f});
        // Together with the 0.2 seconds after the lever and the 0.8 that the button took, this
        // makes 3.2, more than the 2.3 that the reels turn by default.
        table.crew.Run(2.2);
        SlotMachine::Symbols result = table.host.Do([&] { return table.machine.LastResult(); });
        int won = 500 * table.machine.MultiplierOf(result);
        balance += won - 500;
        CHECK(table.Balance() == balance);
        CHECK(table.seen.LastResult() == result);
        // The text for no luck must appear exactly when nothing is won, so a pair that pays must
        // not show it.
        CHECK((table.Shown() == "Not this time") == (won == 0));
        table.crew.Run(0.6);
    }
    TakePicture(table.crew, table.host, "slot-result", {29.6f, 1.6f, -10.8f}, {31.4f, 1.3f, -10.8f});

    // The plates beside the reels tell the truth.
    table.host.Do([&] {
        // Builds the expected plates from the best symbol down to the worst, one line each. The
        // next symbol completes a pair, since any other symbol would do.
        std::string threes, twos;
        for (int symbol = 4; symbol >= 0; --symbol) {
            threes += fmt::format("×{}\n", table.machine.MultiplierOf({symbol, symbol, symbol}));
            twos += fmt::format("×{}\n", table.machine.MultiplierOf({symbol, symbol, (symbol + 1) % 5}));
        }
        // The plate's text has no line break at its end, while the built one has.
        CHECK(*table.Part<UiText>("Three Pay").text + "\n" == threes);
        CHECK(*table.Part<UiText>("Two Pay").text + "\n" == twos);
    });

    // What it pays back, and what an order can force.
    table.host.Do([&] {
        const SlotMachine& machine = table.machine;
        // Sums multipliers over 100000 draws, so the mean is the share of the bets that comes
        // back.
        int64_t paid = 0, lucky = 0;
        for (int i = 0; i < 100000; ++i) {
            paid += machine.MultiplierOf(machine.GenerateResults(0));
            lucky += machine.MultiplierOf(machine.GenerateResults(1));
        }
        // Approx scales its epsilon by 1 plus the larger value, so about 0.1 either way passes.
        CHECK(double(paid) / 100000 == doctest::Approx(0.915).epsilon(0.05));
        CHECK(lucky > paid);
        // Repeats because the choice among equally cheap results is random. A payout of 400 for a
        // bet of 100 needs a multiplier of at least 4, and the nearest one is 5; 250 needs 2.5 and
        // gets 3.
        for (int i = 0; i < 20; ++i) {
            CHECK(machine.MultiplierOf(machine.ForcedResults(100, 400)) == 5);
            CHECK(machine.MultiplierOf(machine.ForcedResults(100, 250)) == 3);
        }
        CHECK(machine.IsJackpot({4, 4, 4}));
        CHECK_FALSE(machine.IsJackpot({0, 0, 0}));
    });

    // Three of a kind each time, so that the jackpot comes soon.
    for (const Type::Field& field : table.machine.GetClass().Fields())
        if (float always = 1; field.name == std::string_view("threeMatchChance"))
            field.type().Copy(reinterpret_cast<char*>(&table.machine) + field.offset, &always);
    std::string earned;
    // Listens at the guest, because the achievement goes to the badge's owner and not to the host
    // who pulls the lever.
    HearEarned(table.guest, earned);
    table.SetBalance(100000);
    // With three of a kind each time, one spin in five is the jackpot, so 40 spins all miss with a
    // chance of 0.8^40, about 1 in 7500.
    for (int i = 0; i < 40 && earned.empty(); ++i) {
        table.Use("Lever");
        table.crew.Run(2.8);
    }
    CHECK(earned == "JACKPOT ");
}

TEST_CASE("the prize wheel stops for everybody at the section that pays") {
    Table<PrizeWheel> table;
    table.SetBalance(10000);
    int balance = 10000;
    for (int i = 0; i < 3; ++i) {
        table.Use("Lever");
        CHECK(table.Shown() == "Round it goes");
        // With the 0.2 seconds inside Use this is 6.5, just past the default spin of 6.
        table.crew.Run(6.3);
        int section = table.machine.LastSection();
        // No bet button was pressed, so the first bet of 100 cents applies.
        balance += 100 * table.machine.MultiplierAt(section) - 100;
        CHECK(table.Balance() == balance);
        // Each copy works out the section from its own wheel's angle, so this compares the picture
        // with the paid result on both peers.
        for (const PrizeWheel* wheel : {(const PrizeWheel*)&table.machine, &table.seen})
            CHECK(wheel->SectionAtFlapper() == section);
    }
    TakePicture(table.crew, table.host, "wheel", {28.8f, 1.7f, -8.2f}, {31.3f, 1.5f, -8.2f});
    table.host.Do([&] {
        int64_t paid = 0;
        for (int i = 0; i < 100000; ++i) paid += table.machine.MultiplierAt(table.machine.RollSection(0));
        // With 24 sections, 0.917 is 22 / 24: the multipliers in content add up to 22.
        CHECK(double(paid) / 100000 == doctest::Approx(0.917).epsilon(0.05));
        // 900 for a bet of 100 needs a multiplier of at least 9, and section 13 must be the only
        // one with the cheapest that is enough.
        CHECK(table.machine.ForcedSection(100, 900) == 13);
    });
}

TEST_CASE("a guest's ball that falls through the hoop counts for the guest") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto& hoop = *host.Do([] { return GameObject::Find<BasketballHoop>(); });
    auto& ball = *host.Do([] { return GameObject::Find<Basketball>(); });
    crew.Run(1);
    // A short throw toward `aim`.
    auto throwFrom = [&](Vector3 feet, Vector3 aim) {
        Vector3 place = ball.transform.Position();
        // Puts the guest's feet on the floor 0.9 beside the ball, near enough to pick it up.
        guest.Stand(place + Vector3{0, -place.y, -0.9f}, place);
        crew.Run(0.6);
        guest.Tap(Key::E);
        crew.Run(0.5);
        // The host must already know the guest as the thrower while the ball is still held.
        CHECK(ball.LastThrowerSteamId() == guest.Player()->steamId);
        guest.Stand(feet, aim);
        crew.Run(0.6);
        // Q is held only briefly, which keeps the throw short.
        guest.Hold(Key::Q);
        crew.Run(0.06);
        guest.Release(Key::Q);
        crew.Run(0.4);
    };
    const Vector3 ring{28.6f, 2.7f, 0.28f};
    throwFrom({28.6f, 0, -0.05f}, ring); // from below
    CHECK(hoop.Score() == 0);
    crew.Run(3);
    // Taking the score afresh keeps such a late point out of the next check.
    const int before = hoop.Score(); // the ball may have come back down through it
    // Aims one unit above the ring so that the ball comes down through it from above.
    throwFrom({28.6f, 0, -2.14f}, ring + Vector3::Up());
    crew.Run(1.6);
    CHECK(hoop.Score() == before + 1);
    // The guest's own copy of the hoop must show the point too.
    CHECK(guest.Do([] { return GameObject::Find<BasketballHoop>()->Score(); }) == before + 1);
    TakePicture(crew, host, "hoop", {28.6f, 1.7f, -6}, {28.6f, 2, 1});
}
