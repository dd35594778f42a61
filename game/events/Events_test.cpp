// The facility's own events, with its crew.
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/ResourcePricing.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

#include <map>

TEST_CASE("a thousand days are planned, with events often enough to matter and rarely enough to work") {
    constexpr int Days = 1000;
    PlayerCrew crew(1);
    std::map<std::string, int> counts;
    int quiet = 0;
    crew.Host().Do([&] {
        EventDirector& director = *EventDirector::Instance();
        for (int day = 1; day <= Days; ++day) {
            director.ServerPlanDay();
            bool any = false;
            for (const Ref<WorldEvent>& event : director.Events()) {
                if (!director.IsPlannedToday(*event)) continue;
                any = true;
                ++counts[event->EventId()];
                EventHistory::Record(event->EventId(), day); // as if it had begun
                EventHistory::SpendRhythm(day);
            }
            quiet += !any;
            SaveManager::Instance()->SaveCheckpoint(); // the next day
        }
    });
    MESSAGE(quiet, " quiet days");
    for (auto& [id, count] : counts) {
        MESSAGE(id, ": ", count);
        CHECK(count > Days / 40);
    }
    CHECK(quiet > Days / 5);
    CHECK(quiet < Days / 2);
}
