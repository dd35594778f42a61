#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/ResourcePricing.h"
#include "game/events/EventDirector.h"
#include "game/player/testing/PlayerCrew.h"

#include <algorithm>
#include <ctime>

namespace {

// What each frame costs the main thread, in milliseconds
std::vector<double> FramesOf(PlayerCrew& crew, int count) {
    auto now = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
    };
    std::vector<double> frames(static_cast<size_t>(count));
    for (double& frame : frames) {
        double start = now();
        crew.Frame();
        frame = now() - start;
    }
    return frames;
}

double Usual(std::vector<double> frames) {
    auto middle = frames.begin() + ptrdiff_t(frames.size() / 2);
    std::nth_element(frames.begin(), middle, frames.end());
    return *middle;
}

void BeginDay(PlayerCrew& crew) {
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    host.Do([] { BreakManager::Clock()->SetTime(10, 5); });
    host.Stand({0, 0, -22}, {0, 1.5f, -18}); // where there may be pizza
    crew.Run(5);
}

void Begin(PlayerCrew& crew, const char* id) {
    crew.Host().Do([&] {
        ResourcePricing::ServerRecordSold(ResourceType::EggTissue);
        EventDirector& director = *EventDirector::Instance();
        director.ServerForceRun(*director.FindEvent(id), false);
    });
}

// It is announced first, and begins a few frames later.
double FrameOfBegin(PlayerCrew& crew, const char* id) {
    const WorldEvent& event =
        crew.Host().Do([&]() -> WorldEvent& { return *EventDirector::Instance()->FindEvent(id); });
    Begin(crew, id);
    double last = 0;
    while (!event.IsRunning()) last = FramesOf(crew, 1).front();
    crew.Host().Do([] { EventDirector::Instance()->ServerEndAll("the benchmark", false); });
    crew.Run(1);
    return last;
}

constexpr const char* Lasting[] = {"PowerCutEvent", "PipeBurstEvent", "ResourceShortageEvent",
                                   "PizzaPartyEvent", "EggSkinEvent"};

void Running(benchmark::State& state) {
    PlayerCrew crew(1);
    BeginDay(crew);
    for (const char* id : Lasting) Begin(crew, id), crew.Run(4);
    crew.Run(10);
    double with = 0, without = 0;
    for (auto _ : state) {
        with = Usual(FramesOf(crew, 1500));
        crew.Host().Do([] {
            EventDirector::Instance()->SetEnabled(false);
            for (WorldEvent* event : GameObject::FindAll<WorldEvent>()) event->SetEnabled(false);
        });
        without = Usual(FramesOf(crew, 1500));
    }
    AimForAtMost(state, with - without, 0.05, "ms");
}
BENCHMARK(Running)->Name("the director and the events that run, in a host's frame")->Iterations(1);

void Beginning(benchmark::State& state) {
    PlayerCrew crew(1);
    BeginDay(crew);
    double usual = Usual(FramesOf(crew, 500)), worst = 0;
    for (const char* id : Lasting) Begin(crew, id), crew.Run(4); // so that the game has already created its sounds
    crew.Host().Do([] { EventDirector::Instance()->ServerEndAll("the benchmark", false); });
    crew.Run(10);
    for (auto _ : state)
        for (const char* id : Lasting) {
            double least = 1e9; // of several runs, so that a busy machine doesn't count
            for (int time = 0; time < 4; ++time) least = std::min(least, FrameOfBegin(crew, id) - usual);
            worst = std::max(worst, least);
        }
    AimForAtMost(state, worst, 2, "ms");
}
BENCHMARK(Beginning)->Name("the frame in which an event begins, above others")->Iterations(1);
}
