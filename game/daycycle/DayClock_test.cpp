#include "game/daycycle/DayClock.h"

#include "game/daycycle/BreakManager.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

#include <cfloat>

TEST_CASE("times of day are written from any number of minutes") {
    for (auto [minutes, text] : std::initializer_list<std::pair<float, const char*>>{
             {90.9f, "01:30"}, {-30, "23:30"}, {1439.9f, "23:59"}, {1440, "00:00"}, {-2900, "23:40"}})
        CHECK(DayClock::FormatTime(minutes) == text);
}

TEST_CASE("the clock reports each boundary once, and stands still for good when frozen") {
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    std::string heard;
    DayClock& clock = host.Do([&]() -> DayClock& {
        DayClock& clock = *BreakManager::Clock();
        clock.OnBreakStartTime.AddStatic(&heard, [&] { heard += "break "; });
        clock.OnBreakEndTime.AddStatic(&heard, [&] { heard += "work "; });
        clock.OnSleepTime.AddStatic(&heard, [&] { heard += "sleep "; });
        clock.OnHour.AddStatic(&heard, [&](int hour) { heard += std::to_string(hour) + " "; });
        CHECK(clock.RealSecondsUntilNextBoundary() == FLT_MAX); // it isn't running
        clock.Resume();
        clock.SetTime(11, 59);
        return clock;
    });
    heard.clear();
    CHECK(host.Do([&] { return clock.RealSecondsUntilNextBoundary(); }) == doctest::Approx(2));
    crew.Run(2.1);
    CHECK(heard == "break 12 ");
    crew.Run(2);
    CHECK(crew[1].Do([] { return DayClock::FormatTime(BreakManager::Clock()->InGameMinutes()); }) == "12:01");

    heard.clear();
    host.Do([&] {
        clock.SetTime(11, 0); // moving back raises no events
        clock.SetTime(19, 30);
        clock.Freeze();
        clock.Resume();
    });
    CHECK(heard == "break work 19 ");
    crew.Run(4);
    CHECK(clock.InGameMinutes() == 19 * 60 + 30);
}
