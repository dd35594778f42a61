// What players do in the facility earns achievements. Other achievements are tested where their rules are.
#include "engine/physics/Rigidbody.h"
#include "game/creatures/Grub.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/DreamEggLedger.h"
#include "game/daycycle/GameEndController.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/economy/FinanceManager.h"
#include "game/events/EventDirector.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/PipeLeak.h"
#include "game/events/objectives/ObjectiveEvent.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/DoorNail.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/fleet/testing/RobotCrew.h"
#include "game/machines/BalanceTransferMachine.h"
#include "game/machines/ShreddingMachine.h"
#include "game/menus/SleepScreen.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/puzzles/Keypad.h"
#include "game/services/testing/Earned.h"
#include "game/settings/DebugConsole.h"
#include "game/shop/CoatCatalog.h"
#include "game/shop/CoatWardrobeManager.h"
#include "game/tools/Dynamite.h"
#include "game/tools/Hammer.h"

#include <doctest/doctest.h>

namespace {
struct Earners : RobotCrew {
    std::string atHost, atGuest;
    uint64_t guestId = guest.Player()->steamId;

    Earners() {
        HearEarned(host, atHost);
        HearEarned(guest, atGuest);
    }
    bool Gets(const char* id, double seconds) {
        auto has = [&] { return atGuest.find(id) != std::string::npos; };
        for (double end = crew.Now() + seconds; !has() && crew.Now() < end;) crew.Run(0.2);
        return has();
    }
    void SetBalance(PlayerController& player, int cents) {
        host.Do([&] {
            int has = player.balanceCents;
            if (has > cents) FinanceManager::Debit(player.steamId, has - cents, "", "Reason_Shop_Purchase");
            if (has < cents) FinanceManager::Credit(player.steamId, cents - has, "", "Reason_Deposit_Payout");
        });
    }
    void LetReachAnything(bool all) {
        host.Do([&] { DebugConsole::CheatsUnlocked() = all; });
    }
    void Force(const char* event) {
        WorldEvent& forced = host.Do([&]() -> WorldEvent& {
            EventDirector& director = *EventDirector::Instance();
            director.ServerForceRun(*director.FindEvent(event), false);
            return *director.FindEvent(event);
        });
        crew.RunUntil([&] { return forced.IsRunning(); }, 20);
    }
};
}

TEST_CASE("generous, thorough and careless players earn achievements" * doctest::test_suite("earned")) {
    Earners at;
    auto& [crew, host, guest] = static_cast<RobotCrew&>(at);
    PlayerController& rich = *host.Body(1)->playerController;

    // Everything a player has, to a colleague
    at.SetBalance(rich, 110000);
    auto readers = host.Do([] {
        return GameObject::Find<BalanceTransferMachine>()->gameObject.GetAllInChildren<BadgeReader>();
    });
    host.Do([&] {
        readers[0]->ServerInsertBadge(*host.Body(1), 0);
        readers[1]->ServerInsertBadge(*host.Body(0), 0);
    });
    CHECK(at.Gets("TEAM_PLAYER", 35));

    host.Do([&] {
        CoatWardrobeManager& wardrobe = *CoatWardrobeManager::Instance();
        for (int coat = 0; coat < wardrobe.Catalog()->OwnableCount(); ++coat)
            wardrobe.ServerBuy(at.guestId, coat);
    });
    CHECK(at.Gets("FULL_WARDROBE", 1));

    at.SetBalance(*host.Body(0)->playerController, 0);
    at.SetBalance(rich, 100000);
    at.Force("WealthRedistributionEvent");
    CHECK(at.Gets("SEIZED_ASSETS", 30));

    at.Force("HappyHourEvent");
    at.SetBalance(rich, 10'000'000);
    CHECK(at.Gets("AUDIT_PASSED", 5));

    // A robot's last lesson
    at.Own("pad_collector_1");
    auto& level = at.Find<BotLevel>(host, "collector-1");
    host.Do([&] {
        level.ServerSetLevel(level.MaxLevel() - 1);
        auto crystal = Assets::Load<TerrainDepositType>("Deposits/Crystal");
        FreedDeposit* item = FreedDeposit::ServerSpawnLoose(crystal.get(), {0, 1, -16}, {}, {}, 0);
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item);
    });
    Vector3 robot = level.transform.Position();
    guest.Stand(robot + Vector3{0, 0, -1.4f}, robot + Vector3{0, 0.5f, 0});
    crew.Run(1);
    guest.Tap(Key::E);
    CHECK(at.Gets("FULLY_UPGRADED", 1));

    at.Force("PipeBurstEvent");
    crew.RunUntil([&] { return guest.Do(&BurstPipe::AnyLeaking); }, 20);
    at.Give("Prefabs/Tools/Bucket");
    crew.Run(0.5);
    auto& bucket = *host.Do([&] { return host.Body(1)->GetItemHolder()->CurrentItem(); });
    auto& seen =
        *guest.Do([&] { return dynamic_cast<Bucket*>(guest.Body()->GetItemHolder()->CurrentItem()); });
    at.LetReachAnything(true);
    for (BurstPipe* pipe : guest.Do(&BurstPipe::All))
        for (PipeLeak* leak : guest.Do([&] { return pipe->gameObject.GetAllInChildren<PipeLeak>(); })) {
            auto isOpen = [&] { return guest.Do([&] { return pipe->IsLeakOpen(*leak); }); };
            if (!isOpen()) continue;
            host.Do([&] {
                bucket.ApplyItemSaveData({{"hasType", "True"},
                                          {"lockedType", std::to_string(int(ResourceType::EggTissue))},
                                          {"units", "5"}});
            });
            crew.RunUntil([&] { return guest.Do([&] { return seen.CurrentUnits() == 5; }); }, 2);
            guest.Do([&] { pipe->RequestPatch(*leak); });
            crew.RunUntil([&] { return !isOpen() && guest.Do([&] { return seen.CurrentUnits() < 5; }); }, 2);
        }
    at.LetReachAnything(false);
    CHECK(at.Gets("PLUMBER", 2));

    // Into a colleague, at full speed
    at.Own("cart_1");
    GolfCart& cart = *host.Do([] { return GolfCart::Find("cart_1"); });
    const Transform& seat = *cart.transform.FindChild("Model")->FindChild("DriverSeat");
    guest.Stand(seat.ToWorldPoint({-0.9f, -0.82f, 0.1f}), seat.ToWorldPoint({0, 0.2f, 0}));
    crew.Run(1);
    guest.Tap(Key::E);
    crew.Run(1);
    host.Stand(cart.transform.Position() + cart.Forward() * 4, cart.transform.Position());
    crew.Run(0.5);
    for (int i = 0; i < 50 && !host.Body()->IsRagdolled(); ++i) {
        host.Do([&] { cart.Body()->SetVelocity(cart.Forward() * 6); });
        crew.Frame();
    }
    CHECK(at.Gets("HIT_AND_RUN", 1));
    guest.Tap(Key::E);
    crew.Run(1);

    // Asleep, from the top of the egg into the pit
    guest.Stand({0, 13, -9}, {0, 13, 0});
    crew.Run(0.1);
    host.Do([&] { host.Body(1)->ServerSleepGas(); });
    CHECK(at.Gets("GAS_FALL", 10));
    CHECK(at.atHost == "AUDIT_PASSED PLUMBER "); // earned by the whole crew
}

TEST_CASE("clumsy and curious players earn achievements" * doctest::test_suite("earned")) {
    Earners at;
    auto& [crew, host, guest] = static_cast<RobotCrew&>(at);
    auto held = [&] { return host.Body(1)->GetItemHolder()->CurrentItem(); };

    host.Stand({-30, 0, 5}, {-30, 1.6f, 2});
    guest.Stand({-30, 0, 2}, {-30, 1.6f, 5});
    crew.Run(1);
    at.Give("Prefabs/Items/Egg");
    crew.Run(0.6);
    guest.Hold(Key::Q);
    crew.Run(1);
    guest.Release(Key::Q);
    CHECK(at.Gets("EGG_ON_YOUR_FACE", 3));

    at.Give("Prefabs/Deposits/Grub");
    host.Do([&] { dynamic_cast<Grub&>(*held()).ActivateStatic(); });
    CHECK(at.Gets("HOT_POTATO", 55));
    crew.RunUntil([&] { return !guest.Body()->IsRagdolled(); }, 20);

    at.Give("Prefabs/Tools/Dynamite");
    host.Do([&] { dynamic_cast<Dynamite&>(*held()).Ignite(0); });
    CHECK(at.Gets("OWN_GOAL", 10));

    at.LetReachAnything(true);
    for (BoardedDoor* door : guest.Do([] { return GameObject::FindAll<BoardedDoor>(); })) {
        guest.Do([&] {
            for (int hit = 0; hit < 3; ++hit)
                for (size_t nail = 0; nail < door->gameObject.GetAllInChildren<DoorNail>().size(); ++nail)
                    door->RequestHitNail(int(nail));
        });
        crew.Run(1);
        guest.Do([&] { door->RequestToggle(); });
    }
    CHECK(at.Gets("COLD_CASE", 2));
    CHECK(at.Gets("STAFF_ONLY", 2));
    for (char digit : host.Do([] { return GameObject::Find<Keypad>()->Code(); })) {
        guest.Do([&] { GameObject::Find<Keypad>()->RequestPress(digit - '0'); });
        crew.Run(0.5);
    }
    at.LetReachAnything(false);
    CHECK(at.Gets("ACCESS_GRANTED", 2));

    at.Own("depot");
    host.Do([] { // the inspectors ask for some of them
        for (int i = 0; i < 13; ++i)
            NetworkServer::Spawn(
                Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Hammer"), {float(i) - 6, 0.5f, -15}, {}));
    });
    at.Force("CleanupEvent");
    for (int i = 0; i < 13; ++i)
        host.Do([] {
            auto* hammer = GameObject::Find<Hammer>();
            ShreddingMachine::ServerItemShredded().Raise(*hammer, 0);
            Destroy(hammer->gameObject);
        });
    CHECK(at.Gets("CLEANUP_CREW", 5));

    at.SetBalance(*host.Body(1)->playerController, 100000); // high earners are asked for more
    at.Force("HappyHourEvent");
    host.Do([] {
        auto& audit = dynamic_cast<ObjectiveEvent&>(*EventDirector::Instance()->FindEvent("HappyHourEvent"));
        BreakManager::Clock()->SetTime(audit.DeadlineMinutes() / 60, audit.DeadlineMinutes() % 60);
    });
    CHECK(at.Gets("AUDIT_FAILED", 10));
}

TEST_CASE("a player who only dreams earns achievements too" * doctest::test_suite("earned")) {
    Earners at;
    auto& [crew, host, guest] = static_cast<RobotCrew&>(at);
    host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
    crew.Run(0.5);
    host.Do([&] { host.Body(1)->ServerSleepInBed({}, 0, true); });
    crew.RunUntil([&] { return guest.Do(&SleepScreen::IsCovering); }, 20);
    for (int egg = 0; egg < 10; ++egg) {
        guest.Do([] { DreamEggLedger::Instance()->ReportCrackedEgg(); });
        crew.Run(0.4);
    }
    CHECK(at.Gets("PROFESSIONAL_INTERN", 90));
    host.Do([] { GameEndController::Instance()->ServerEndGame(GameEnding::Cooked); });
    CHECK(at.Gets("WELL_DONE", 1));
    CHECK(at.Gets("GOOD_SLEEPER", 1));
    CHECK(at.atHost == "WELL_DONE "); // this player stayed up
}
