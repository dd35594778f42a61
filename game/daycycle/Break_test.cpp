// The midday break.
#include "engine/data/Files.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/fleet/garage/DayDoor.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/testing/Told.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

#include <filesystem>

using State = BreakManager::State;

namespace {
// The game's content, except that the first order unlocks breaks
struct ContentWithBreaks : TemporaryFolder {
    ContentWithBreaks() : TemporaryFolder("breaks") {
        std::filesystem::copy("content", path, std::filesystem::copy_options::recursive);
        WriteFile(
            path + "/Tasks/WorkOrders.json",
            AsBytes(
                R"({"steps": [{"verb": "Detonate", "unlocksBreak": true, "unlockNameKey": "WorkOrder_Unlock_Shop", "waypointTargetIds": ["break-room"]}]})"));
    }
};
}

TEST_CASE("players who stay in the break room after the break pay, and work goes on when it is empty") {
    ContentWithBreaks content;
    PlayerCrew crew(2, content.path);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto setTime = [&](int hour) { host.Do([&] { BreakManager::Clock()->SetTime(hour, 0); }); };
    auto phase = [&] { return guest.Do(&BreakManager::Phase); };
    host.BeginShift();
    crew.Run(1);
    setTime(12);
    crew.Run(0.5);
    CHECK(phase() == State::Work); // no order has unlocked breaks yet

    host.Do([] {
        BreakManager::Clock()->SetTime(11, 0);
        DailyTaskManager::ServerReport(WorkOrderVerb::Detonate, 1);
    });
    auto isLedThere = [&] { return guest.Do([] { return HudWaypoints::IsShowing("break-room"); }); };
    crew.Run(4);
    CHECK_FALSE(isLedThere()); // to a closed door
    setTime(12);
    crew.Run(0.5);
    CHECK(phase() == State::Break);
    CHECK(isLedThere());
    guest.Stand({25, 0, -6}, {25, 1, 0});
    crew.Run(1);
    setTime(14);
    crew.Run(4);
    CHECK_FALSE(isLedThere());
    CHECK(IsTold(guest, "Tip_BreakOver"));
    crew.Run(5.5);
    CHECK(phase() == State::WaitingForExit);
    CHECK(guest.Player()->balanceCents == 2000);
    crew.Run(1); // the grace is over
    CHECK(guest.Player()->balanceCents == 1000);
    CHECK(host.Player()->balanceCents == 2000);
    guest.Stand({0, 0, -13}, {0, 1, 0});
    crew.Run(1);
    CHECK(phase() == State::Work);
    CHECK_FALSE(IsTold(guest, "Tip_BreakOver"));
    crew.Run(6);
    CHECK(guest.Player()->balanceCents == 1000);
}

TEST_CASE("players who wake up in the break room can leave it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto isOpen = [&] {
        return host.Do([] {
            std::vector<DayDoor*> doors = GameObject::FindAll<DayDoor>();
            auto own = std::ranges::find(doors, false, &DayDoor::isLobby);
            return (*own)->gameObject.Get<GarageDoor>()->IsOpen();
        });
    };
    host.BeginShift();
    crew.Run(1);
    CHECK_FALSE(isOpen());
    host.Stand({25, 0, -6}, {25, 1, 0});
    crew.Run(1);
    host.Do([] { BreakManager::Instance()->ServerForceSleep(0, false); });
    auto isMorning = [&] {
        host.Do([] { ShiftSummaryManager::Instance()->SetLocalReady(true); });
        return host.Do(&BreakManager::Phase) == State::Work;
    };
    crew.RunUntil(isMorning, 60);
    crew.Run(2);
    CHECK(isOpen());
    host.Stand({0, 0, -13}, {0, 1, 0});
    crew.Run(2);
    CHECK_FALSE(isOpen());

    // There is no noon after the yolk has been broken, and the chicken may be inside.
    host.Stand({25, 0, -6}, {25, 1, 0});
    crew.Run(2);
    host.Do([] { BreakManager::Instance()->ServerBeginEndGame(); });
    host.Stand({0, 0, -13}, {0, 1, 0});
    crew.Run(2);
    CHECK(isOpen());
}
