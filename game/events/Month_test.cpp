// A month of days: everything that can occur by itself does, to a crew that is working.
#include "game/creatures/testing/DugEgg.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/ResourcePricing.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/scaffold/ScaffoldSync.h"

#include <map>

TEST_CASE("in a month, everything that can happen by itself happens" * doctest::test_suite("month")) {
    DugEgg dug;
    auto& [crew, host, guest] = dug;
    crew.frameSeconds = 0.1;
    EventDirector& director = *host.Do([] { return EventDirector::Instance(); });
    std::map<std::string, int> planned, came;
    host.Do([&] {
        EventDirector::ServerEventBegan().AddStatic(&came, [&](const std::string& id, bool) { ++came[id]; });
        for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
            if (terminal->TerminalId() == "depot") terminal->ServerForceUnlock();
        GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {11, 0, 7}, 0, nullptr);
    });
    for (int day = 0; day < 40; ++day) {
        host.Stand({0, 0.05f, -22}, {0, 1.6f, -20}); // where a shift begins
        host.Do([&] {
            SaveManager::Instance()->SaveCheckpoint();
            director.ServerEndDay(false);
            BreakManager::Clock()->SetTime(6, 0);
            director.ServerPlanDay();
            FinanceManager::Credit(host.Player()->steamId, 20000, "", "Reason_Deposit_Payout");
            FinanceManager::Credit(guest.Player()->steamId, 5000, "", "Reason_Deposit_Payout");
            ResourcePricing::ServerRecordSold(ResourceType::EggTissue);
        });
        crew.Run(0.5);
        host.Stand({-30, 0, 5}, {-26, 1.6f, 5});
        for (const Ref<WorldEvent>& event : director.Events()) {
            std::optional<int> minute = director.PlannedMinute(*event);
            if (!minute) continue;
            ++planned[event->EventId()];
            host.Do([&] { BreakManager::Clock()->SetTime(*minute / 60, *minute % 60); });
            // The egg can shake first, and some events are announced.
            int before = came[event->EventId()];
            for (double end = crew.Now() + 40; crew.Now() < end && came[event->EventId()] == before;)
                crew.Frame();
        }
    }
    for (const Ref<WorldEvent>& event : director.Events()) {
        INFO(event->EventId(), " was planned ", planned[event->EventId()], " times, and came ",
             came[event->EventId()], " times");
        CHECK((came[event->EventId()] > 0) == event->schedulable);
    }
}
