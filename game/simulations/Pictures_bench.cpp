// What a rendered frame costs a player without a graphics card: the work of all the processor's cores. The same picture
// takes up to twice the work where cores share resources; the targets apply there, too.
#include "engine/objects/GameObject.h"
#include "engine/render/Graphics.h"
#include "engine/render/Quality.h"
#include "engine/render/Screen.h"
#include "engine/testing/Bench.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/simulations/EggMiningLoadHarness.h"

#include <algorithm>
#include <vector>

namespace {

class Onlooker {
public:
    explicit Onlooker(int crewSize = 1) : crew(crewSize) {
        crew.BeginShift();
        host.Do([] {
            EventDirector::Instance()->SetEnabled(false); // the egg doesn't react
            BreakManager::Clock()->SetTime(10, 5);
            Graphics::Open();
            Quality::Current().sharpness = 0.45f; // what small machines end up with
        });
    }
    ~Onlooker() {
        host.Do([] { Graphics::Close(); });
    }

    void Run(double seconds) {
        for (double time = 0; time < seconds; time += crew.frameSeconds) {
            host.Do([] { Screen::Hide(); });
            crew.Frame();
        }
    }

    // Milliseconds of work for one of the host's frames, after standing there for some seconds: by then, distant things
    // have been simplified.
    double FrameFrom(Vector3 feet, Vector3 lookAt) {
        host.Stand(feet, lookAt);
        Run(2);
        std::vector<double> times;
        Peer::Scope scope(host.peer);
        for (int i = 0; i < 240; ++i) {
            double start = WorkDone();
            host.peer.Frame(0.04);
            if (i >= 200) times.push_back(WorkDone() - start);
        }
        std::sort(times.begin(), times.end());
        return times[times.size() / 2];
    }

    PlayerCrew crew;
    PlayingMember& host = crew.Host();
};

void Hall(benchmark::State& state) {
    Onlooker at;
    double work = 0;
    for (auto _ : state) work = at.FrameFrom({0, 0, -17.2f}, {0, 4, 0});
    AimForAtMost(state, work, 200, "ms of work");
}
BENCHMARK(Hall)->Name("a player's frame in the hall, drawn by the processor")->Iterations(1);

void Arcade(benchmark::State& state) {
    Onlooker at;
    double work = 0;
    for (auto _ : state) work = at.FrameFrom({22.2f, 0, -8.4f}, {26, 1, -13});
    AimForAtMost(state, work, 120, "ms of work");
}
BENCHMARK(Arcade)->Name("the same in the arcade")->Iterations(1);

void MinedEgg(benchmark::State& state) {
    Onlooker at(4);
    auto& harness = at.host.Do([]() -> auto& { return *GameObject::Find<EggMiningLoadHarness>(); });
    at.host.Do([&] { harness.MineSession(); });
    do at.Run(1);
    while (harness.IsRunning());
    at.Run(3);
    at.host.Do([] { // the crew has carried off all but some
        auto pieces = GameObject::FindAll<ResourcePickup>();
        for (size_t i = 60; i < pieces.size(); ++i) ResourcePickupManager::Instance()->Collect(pieces[i]->Id);
    });
    for (size_t i = 1; i < at.crew.Size(); ++i) // friends stand in between
        at.crew[i].Stand({float(i) * 1.4f - 2.8f, -1.4f, float(i % 2) - 8},
                         {float(i) * 1.4f - 2.8f, 0.6f, 1});
    double work = 0;
    for (auto _ : state) work = at.FrameFrom({0, -1.4f, -10.5f}, {0, 3, 0});
    AimForAtMost(state, work, 280, "ms of work");
}
BENCHMARK(MinedEgg)->Name("the same before a well-mined egg, with three friends")->Iterations(1);
}
