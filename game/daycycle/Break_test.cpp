// The midday break.
#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/DayDoor.h"
#include "game/facility/GarageDoor.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"

#include <algorithm>
#include <doctest/doctest.h>

using State = BreakManager::State;

TEST_CASE("who stays in the break room after the break pays, and all go on when it is empty") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto setTime = [&](int hour) { host.Do([&] { BreakManager::Clock()->SetTime(hour, 0); }); };
    auto phase = [&] { return guest.Do(&BreakManager::Phase); };
    auto isOpen = [&] {
        return host.Do([] {
            auto doors = GameObject::FindAll<DayDoor>();
            return (*std::ranges::find(doors, false, &DayDoor::isLobby))
                ->gameObject.Get<GarageDoor>()
                ->IsOpen();
        });
    };
    host.BeginShift();
    crew.Run(1);
    setTime(12);
    crew.Run(0.5);
    CHECK(phase() == State::Work); // no order has brought breaks yet
    CHECK(!isOpen());

    host.Do([] {
        BreakManager::Clock()->SetTime(11, 0);
        while (!BreakManager::BreakUnlocked()) DailyTaskManager::Instance()->ServerCompleteStep();
        BreakManager::Clock()->SetTime(12, 0);
    });
    crew.Run(0.5);
    CHECK(phase() == State::Break);
    CHECK(isOpen());
    int guestHad = guest.Player()->balanceCents, hostHad = host.Player()->balanceCents;
    guest.Stand({25, 0, -6}, {25, 1, 0});
    crew.Run(1);
    setTime(14);
    crew.Run(9.5);
    CHECK(phase() == State::WaitingForExit);
    CHECK(isOpen());
    CHECK(guest.Player()->balanceCents == guestHad);
    crew.Run(1); // the grace is over
    CHECK(guest.Player()->balanceCents == guestHad - 1000);
    CHECK(host.Player()->balanceCents == hostHad);
    guest.Stand({0, 0, -13}, {0, 1, 0});
    crew.Run(1);
    CHECK(phase() == State::Work);
    CHECK(!isOpen());
    crew.Run(6);
    CHECK(guest.Player()->balanceCents == guestHad - 1000);
}
