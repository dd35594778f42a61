// Whole days with a crew: the phases, the night, and every cent
#include "engine/data/Files.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/DreamEggLedger.h"
#include "game/daycycle/GameEndController.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/fleet/garage/DayDoor.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/save/SaveManager.h"

#include <doctest/doctest.h>

#include <map>

namespace {
using State = BreakManager::State;

State PhaseOf(PlayingMember& member) { return member.Do(&BreakManager::Phase); }
uint64_t IdOf(PlayingMember& member) { return member.Player()->steamId; }
int BalanceOf(PlayingMember& member) { return member.Player()->balanceCents; }

GarageDoor& Lobby() {
    std::vector<DayDoor*> doors = GameObject::FindAll<DayDoor>();
    auto lobby = std::find_if(doors.begin(), doors.end(), [](DayDoor* door) { return door->isLobby; });
    return *(*lobby)->gameObject.Get<GarageDoor>();
}
void OpenLobby(PlayingMember& host) {
    host.Do([] { Lobby().ServerOpen(); });
}
void RingBell(PlayingMember& host) {
    host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
}
void Confirm(PlayingMember& member) {
    member.Do([] { ShiftSummaryManager::Instance()->SetLocalReady(true); });
}
bool ReadsResults(PlayingMember& member) {
    return member.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); });
}

// Everything that the server books, by player
struct Books {
    std::map<uint64_t, int> moved;
    explicit Books(PlayingMember& host) {
        host.Do([&] {
            FinanceManager::ServerOnTransaction().AddStatic(
                this, [this](uint64_t player, int cents, const std::string&) { moved[player] += cents; });
        });
    }
};
}

TEST_CASE("three days of four people, and every cent is accounted for" * doctest::test_suite("days")) {
    PlayerCrew crew(3);
    crew.frameSeconds = 0.05;
    PlayingMember &host = crew.Host(), &ann = crew[1], &bob = crew[2];
    Books books(host);
    crew.Run(0.5);
    CHECK(PhaseOf(bob) == State::WaitingForStart);
    CHECK_FALSE(bob.Do([] { return Lobby().IsOpen(); }));

    // Day 1: work, an order's reward that can't be shared evenly, and gambling wins that aren't income
    OpenLobby(host);
    crew.Run(0.5);
    CHECK(PhaseOf(bob) == State::Work);
    host.Do([&] {
        FinanceManager::Credit(IdOf(ann), 12345, "Ann", "Reason_Deposit_Payout");
        FinanceManager::Credit(IdOf(bob), 50000, "Bob", "Reason_Slot_Win");
        DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 100);
        DailyTaskManager::ServerReport(WorkOrderVerb::DepositBuckets, 3);
    });
    crew.Run(0.5);
    CHECK(BalanceOf(ann) == 2000 + 12345 + 1333);
    CHECK(BalanceOf(bob) == 2000 + 50000 + 1333);
    CHECK(bob.Do([] { return DailyTaskManager::Instance()->CurrentStep()->descriptionKey; }) ==
          "WorkOrder_Step_Scaffold");

    // Ann goes to bed and dreams; the gas finds the others. Somebody joins while they sleep.
    RingBell(host);
    crew.Run(0.5);
    CHECK(PhaseOf(ann) == State::Sleep);
    host.Do([&] { host.Body(1)->ServerSleepInBed({}, 0, false); });
    crew.Run(2);
    for (int egg = 0; egg < 3; ++egg) ann.Do([] { DreamEggLedger::Instance()->ReportCrackedEgg(); });
    bob.Do([] { DreamEggLedger::Instance()->ReportCrackedEgg(); }); // awake, so nobody pays for that
    crew.Run(90);
    PlayingMember& cat = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return cat.InWorld() && ReadsResults(cat); }, 40);
    int bonus = 410; // 3 % of 123.45 and her share of the order
    CHECK(BalanceOf(ann) == 2000 + 12345 + 1333 + bonus);
    CHECK(host.Do([&] { return FinanceManager::GetAccount(IdOf(ann))->displayName; }) == "Ann");
    CHECK(BalanceOf(bob) == 2000 + 50000 + 1333 - 500);

    const ShiftSummaryData summary =
        cat.Do([] { return *ShiftSummaryManager::Instance()->CurrentSummary(); });
    CHECK(summary.day == 1);
    CHECK(summary.earnedCents == 12345 + 4000);
    REQUIRE(summary.players.size() == 3);
    CHECK(summary.players[1].dreamBonusCents == bonus);
    CHECK(summary.players[1].sleepFeeCents == 0);
    CHECK(summary.players[2].sleepFeeCents == 500);
    REQUIRE(summary.tasks.size() == 3);
    CHECK(summary.tasks[0].completed);

    // The night waits for everyone, even for late joiners, but not for players who leave.
    for (PlayingMember* member : {&host, &ann, &cat}) Confirm(*member);
    crew.Run(2);
    CHECK(PhaseOf(host) == State::Sleep);
    uint64_t bobId = IdOf(bob);
    crew.Leave(bob);
    crew.RunUntil([&] { return PhaseOf(cat) != State::Sleep; }, 100);

    // Two more days.
    for (int day = 2; day <= 3; ++day) {
        CHECK(PhaseOf(host) == State::WaitingForStart);
        CHECK_FALSE(cat.Do([] { return Lobby().IsOpen(); }));
        OpenLobby(host);
        crew.Run(1);
        CHECK(PhaseOf(ann) == State::Work);
        CHECK(ann.Do([] { return ShiftSummaryManager::Instance()->HudDay(); }) == day);
        host.Do([&] { FinanceManager::Credit(IdOf(cat), 777, "Cat", "Reason_Shredder_Payout"); });
        RingBell(host);
        crew.RunUntil([&] { return ReadsResults(cat); }, 120);
        CHECK(cat.Do([] { return ShiftSummaryManager::Instance()->CurrentSummary()->earnedCents; }) == 777);
        for (PlayingMember* member : {&host, &ann, &cat}) Confirm(*member);
        crew.RunUntil([&] { return PhaseOf(cat) != State::Sleep; }, 30);
    }

    for (PlayingMember* member : {&host, &ann, &cat})
        CHECK(BalanceOf(*member) == 2000 + books.moved[IdOf(*member)]);
    CHECK(host.Do([&] { return FinanceManager::GetAccount(bobId)->balance; }) == 2000 + books.moved[bobId]);
    CHECK(BalanceOf(cat) == 2000 + 2 * 777 - 2 * 500);
}

TEST_CASE("the evening's results show an order as large as it was when the crew finished it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    OpenLobby(host);
    crew.Run(0.5);
    host.Do([] { DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 8); });
    crew.Join();
    crew.AwaitWorlds();
    RingBell(host);
    crew.RunUntil([&] { return ReadsResults(host); }, 120);
    const ShiftSummaryData summary =
        host.Do([] { return *ShiftSummaryManager::Instance()->CurrentSummary(); });
    CHECK(summary.tasks[0].completed);
    CHECK(summary.tasks[0].target == 8);
}

TEST_CASE("wherever the crew sleeps, the clock runs as soon as the lobby's door is open, and not before") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Vector3 hall(0, 0, -14), doorway(0, 0, -18.2f), lobby(0, 0, -21);
    host.Stand(lobby + Vector3(2, 0, 0), {});
    for (auto [evening, morning, opens] : {std::tuple(hall, hall, true),
                                           {doorway, doorway, true},
                                           {doorway, lobby, false},
                                           {lobby, lobby, false}}) {
        CAPTURE(evening.z);
        CAPTURE(morning.z);
        OpenLobby(host);
        guest.Stand(evening, {});
        crew.Run(0.5);
        host.Do([] { BreakManager::Instance()->ServerForceSleep(0, false); });
        crew.RunUntil([&] { return ReadsResults(host); }, 60);
        host.Do([&] { host.Body(1)->ServerSleepInBed(morning, 0, true); }); // moves the player there
        crew.Run(3);
        CHECK(Distance(host.Body(1)->WorldPosition(), morning) < 1);
        Confirm(host), Confirm(guest);
        crew.RunUntil([&] { return PhaseOf(host) != State::Sleep; }, 30);
        crew.Run(2);
        for (PlayingMember* member : {&host, &guest}) {
            CHECK(member->Do([] { return Lobby().IsOpen(); }) == opens);
            CHECK(member->Do([] { return BreakManager::Clock()->Running(); }) == opens);
        }
    }
}

TEST_CASE("a world loaded at night starts its day again, and nothing of the night continues") {
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    RingBell(host);
    crew.Run(1);
    crew.RunUntil([&] { return host.Do(&BreakManager::GasTriggered); }, 100);
    host.Do([] { BreakManager::Instance()->ResetToStartOfDay(); });
    crew.Run(40);
    CHECK(PhaseOf(crew[1]) == State::WaitingForStart);
    CHECK(host.Do(&SaveManager::Today) == 0);
    CHECK(BalanceOf(host) == 2000);
    CHECK_FALSE(ReadsResults(crew[1]));
    CHECK_FALSE(crew[1].Do([] { return Player::Local()->IsAsleep(); }));
    CHECK(host.Do([] { return BreakManager::Clock()->InGameMinutes(); }) == 6 * 60);
}

TEST_CASE(
    "who is in bed sleeps for nothing, all in bed need no gas, and helped sleep costs only if it says so") {
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    auto nightOf = [&](auto begin) {
        if (PhaseOf(host) == State::WaitingForStart) OpenLobby(host);
        crew.Run(0.5);
        int before = BalanceOf(crew[1]);
        host.Do(begin);
        crew.RunUntil([&] { return ReadsResults(host); }, 120);
        Confirm(host), Confirm(crew[1]);
        crew.RunUntil([&] { return PhaseOf(host) != State::Sleep; }, 20);
        return BalanceOf(crew[1]) - before;
    };
    CHECK(nightOf([&] {
              RingBell(host);
              for (Player* player : GameManager::GetAllPlayerCharacters())
                  player->ServerSleepInBed({}, 0, false);
          }) == 0);
    CHECK(nightOf([] { BreakManager::Instance()->ServerForceSleep(2, false); }) == 0);
    CHECK(nightOf([] { BreakManager::Instance()->ServerForceSleep(-2, true); }) == -500);
    host.Do([&] { FinanceManager::Debit(IdOf(crew[1]), 1100, "", "Reason_Shop_Purchase"); });
    CHECK(nightOf([&] { RingBell(host); }) == 0); // 4.00 isn't enough for a night
}

TEST_CASE("results that developers make up at night delay neither the night nor the morning") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto simulate = [&] { host.Do([] { ShiftSummaryManager::Instance()->ServerSimulate("busy"); }); };
    OpenLobby(host);
    crew.Run(0.5);
    simulate(); // nobody confirms these results
    host.Do([] { BreakManager::Instance()->ServerForceSleep(0, false); });
    crew.Run(0.5);
    simulate();
    crew.RunUntil([&] { return ReadsResults(host); }, 20);
    simulate();
    CHECK(host.Do([] { return ShiftSummaryManager::Instance()->CurrentSummary()->players.size(); }) == 1);
    host.Do([] {
        BreakManager::Clock()->SetTime(11, 0);
        BreakManager::Clock()->Resume();
    });
    Confirm(host);
    crew.RunUntil([&] { return PhaseOf(host) != State::Sleep; }, 20);
    CHECK(host.Do([] { return BreakManager::Clock()->InGameMinutes(); }) < 6 * 60 + 1);
}

TEST_CASE("on a chill night everyone falls asleep where they are, at once and for free") {
    TemporaryFolder folder("chill");
    WriteFile(folder / "settings.json", AsBytes(R"({"chillMode": 1})"));
    CrewMember::hostFolder = folder.path;
    PlayerCrew crew(2);
    CrewMember::hostFolder.clear();
    PlayingMember &host = crew.Host(), &guest = crew[1];
    OpenLobby(host);
    crew.Run(1);
    RingBell(host);
    guest.MoveMouse({300, 0});
    crew.Run(0.1);
    CHECK(guest.Do(&BreakManager::SleepsStanding));
    CHECK(guest.Do([] { return Player::Local()->IsAsleep(); }));
    crew.RunUntil([&] { return ReadsResults(guest); }, 10); // there is no gas to wait for
    Quaternion view = guest.Do([] { return Player::Local()->ViewRotation(); });
    crew.Run(0.2);
    CHECK(Angle(view, guest.Do([] { return Player::Local()->ViewRotation(); })) < 0.1f);
    CHECK_FALSE(host.Do([] { return GameObject::FindById("paper-crown"); })); // nobody has worn it
    Confirm(host), Confirm(guest);
    crew.RunUntil([&] { return PhaseOf(guest) != State::Sleep; }, 10);
    CHECK(BalanceOf(guest) == 2000);
    CHECK_FALSE(guest.Do([] { return Player::Local()->IsAsleep(); }));
    CHECK(host.Do([] {
        return PAHistory::TimesSaid("WakeUpChill") + PADirector::Instance()->ServerPendingCount();
    }) > 0);
}

TEST_CASE("a host without a player waits for its crew, and ends when the story has ended") {
    struct Member : PlayingMember {
        using PlayingMember::PlayingMember;
        void MakeManager() override {
            PlayingMember::MakeManager();
            Do([] { MyNetworkManager::Instance()->hostPlays = false; });
        }
        bool InWorld() override { return SessionMember::InWorld(); }
    };
    Crew<Member> crew(2);
    PlayingMember& host = crew.Host();
    crew.RunUntil([&] { return crew[1].Body(); }, 20);
    OpenLobby(host);
    crew.RunUntil([&] { return PhaseOf(host) == State::Work; }, 10);
    auto minutes = [&] { return host.Do([] { return BreakManager::Clock()->InGameMinutes(); }); };
    crew.Run(1);

    crew.Leave(crew[1]);
    crew.Run(1);
    float before = minutes();
    crew.Run(90);
    CHECK(minutes() == before);
    Member& next = crew.Join();
    crew.RunUntil([&] { return next.Body(); }, 20);
    crew.Run(10);
    CHECK(minutes() > before + 2);

    // A player who leaves at bedtime returns to the next morning.
    RingBell(host);
    crew.Run(1);
    crew.Leave(next);
    crew.RunUntil([&] { return PhaseOf(host) == State::Work; }, 120);
    crew.Run(30);
    CHECK(host.Do(&SaveManager::Today) == 1);
    CHECK(minutes() < 6 * 60 + 2);

    // Nobody could kick players who read the results for ever.
    Member &reader = crew.Join(), &other = crew.Join();
    crew.RunUntil([&] { return reader.Body() && other.Body(); }, 20);
    RingBell(host);
    crew.RunUntil([&] { return ReadsResults(other); }, 120);
    crew.frameSeconds = 0.2;
    crew.Run(130);
    Confirm(other);
    crew.Run(115);
    CHECK(ReadsResults(other));
    crew.Run(10);
    CHECK_FALSE(ReadsResults(other));
    crew.frameSeconds = 0.02;
    crew.Leave(reader);
    crew.Leave(other);

    // After the story's end nobody can join, so such a host has nothing left to do.
    Member& last = crew.Join();
    crew.RunUntil([&] { return last.Body(); }, 20);
    host.Do([] {
        BreakManager::Instance()->ServerBeginEndGame();
        GameEndController::Instance()->ServerEndGame(GameEnding::Cooked);
    });
    crew.Run(1);
    CHECK_FALSE(host.peer.IsQuitting());
    crew.Leave(last);
    crew.RunUntil([&] { return host.peer.IsQuitting(); }, 5);
}
