// Simulates days of a crew's life, as quickly as the machine can, and reports what each day was like. Use it after
// changing what agitates the egg, how often events happen, or what robots are worth.
//
//     balance --days 10 --seed 3 --crew 4
//     seq 10 | xargs -P 3 -I N nice build/dev/tools/balance --seed N      ten runs, three at a time
#include "engine/objects/GameObject.h"
#include "engine/render/Screen.h"
#include "game/agitation/AgitationManager.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/FinanceManager.h"
#include "game/events/EventDirector.h"
#include "game/facility/BadgeReader.h"
#include "game/machines/DepositMachine.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shell/EggCulling.h"
#include "game/simulations/CrewSimHarness.h"
#include "tools/Begin.h"

#include <fmt/core.h>

namespace {

std::vector<CrewSimHarness::Digger> CrewOf(int size) {
    constexpr const char* Names[] = {"Ada", "Bertram", "Chioma", "Dmitri"};
    std::vector<CrewSimHarness::Digger> crew(size_t(std::clamp(size, 1, 4)));
    for (size_t i = 0; i < crew.size(); ++i) crew[i].label = Names[i];
    return crew;
}

struct Tally {
    std::string events; // a star marks those that were the egg's response
    int earned = 0;     // by robots, in cents
    double gauge = 0, seconds = 0;
    float peak = 0;
    CrewSimHarness::Counts before;
};

void Tell(int number, const Tally& day, const CrewSimHarness::Counts& now) {
    const CrewSimHarness::Counts& then = day.before;
    fmt::print("{:3}  {:4.0f} {:4.0f}   {:4} {:4}   {:7} {:6}   {:5} {:5} {:5}   {}\n", number,
               100 * day.gauge / std::max(day.seconds, 1.0), 100 * day.peak,
               now.puzzlesSolved - then.puzzlesSolved, now.puzzlesIgnored - then.puzzlesIgnored,
               now.botRepairs - then.botRepairs, day.earned / 100, now.digs - then.digs,
               now.shellHits - then.shellHits, now.dislodges - then.dislodges, day.events);
    std::fflush(stdout);
}

// Robots only sell if there is a badge in the machine.
void KeepBadgeInMachine() {
    BadgeReader& reader = *GameObject::Find<DepositMachine>()->gameObject.GetInChildren<BadgeReader>();
    if (!reader.HasBadgeAuthoritative()) reader.ServerInsertBadge(*Player::Local(), 0);
}
}

int main(int count, char** values) {
    Begin(count, values,
          "balance [--days N] [--seed N] [--crew 1-4]: simulates a crew, and reports on each day\n");
    int days = 10, seed = 1, size = 4;
    ReadOptions(count, values, 1, {{"--days", &days}, {"--seed", &seed}, {"--crew", &size}});

    PlayingMember::playsAlone = true;
    PlayerCrew crew(1, "content", uint32_t(seed));
    PlayingMember& host = crew.Host();
    crew.frameSeconds = 0.2;
    crew.RunUntil([&] { return host.HasWorld(); }, 90);

    CrewSimHarness& harness = *host.Do([] { return GameObject::Find<CrewSimHarness>(); });
    Tally day;
    host.Do([&] {
        EventDirector::ServerEventBegan().AddStatic(&day, [&day](const std::string& id, bool fromHeat) {
            std::string name = id.substr(0, id.find("Event"));
            day.events +=
                fmt::format("{} {}{}  ", DayClock::FormatTime(BreakManager::Clock()->InGameMinutes()), name,
                            fromHeat ? "*" : "");
        });
        FinanceManager::ServerOnTransaction().AddStatic(
            &day, [&day](uint64_t, int cents, const std::string& reason) {
                if (reason == "Reason_Deposit_Payout") day.earned += cents;
            });
        GameObject::Find<EggCulling>()->SetEnabled(false);
        harness.Hire(CrewOf(size), seed);
        harness.Run();
    });
    fmt::print(
        "Run {}, a crew of {}\n"
        "     agitation   puzzles     robots            crew\n"
        "day  mean peak   done left   repairs earned    digs  hits freed   events (*: the egg's response)\n",
        seed, size);
    for (int number = 1; number <= days;) {
        for (int frame = 0; frame < 5; ++frame) {
            host.Do(&Screen::Hide); // nobody is watching
            crew.Frame();
        }
        host.Do([&] {
            if (BreakManager::IsWorkPhase()) {
                KeepBadgeInMachine();
                float gauge = AgitationManager::Agitation01();
                day.gauge += double(gauge);
                day.seconds += 1;
                day.peak = Max(day.peak, gauge);
            }
            if (EventDirector::CurrentDay() == number) return;
            Tell(number, day, harness.Counted());
            number = EventDirector::CurrentDay();
            day = {.before = harness.Counted()};
        });
    }
    host.Do([&] { fmt::print("{}\n", harness.Summary()); });
    for (const std::string& line : host.log) fmt::print("{}\n", line);
}
