#include "engine/math/Random.h"
#include "engine/testing/Bench.h"
#include "game/agitation/AgitationManager.h"
#include "game/agitation/EggShakeEvent.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/PowerCutController.h"
#include "game/player/testing/PlayerCrew.h"

#include <algorithm>

namespace {
// A host in a facility that has finished loading
struct Hall {
    PlayerCrew crew{1};
    PlayingMember& host = crew.Host();
    Hall() {
        crew.BeginShift();
        crew.Run(2);
    }
};

void Dig(benchmark::State& state) {
    Hall hall;
    hall.host.Do([&] {
        Random random(1);
        for (auto _ : state) AgitationManager::ServerAddDigs(Vector3{0, 6.5f, 0} + random.OnSphere() * 4, 1);
    });
    AimForTime(state, 0.01);
}
BENCHMARK(Dig)->Name("a dig's agitation and heat");

// The frame in which it begins
void Trouble(benchmark::State& state) {
    Hall hall;
    auto usual = [&](
                     const std::function<void()>& begin, const std::function<void()>& end = [] {}) {
        return UsualTime(
            15, [&] { hall.host.Do(begin), hall.crew.Frame(); },
            [&] { hall.host.Do(end), hall.crew.Run(0.3); });
    };
    double slowest = 0;
    for (auto _ : state) {
        auto cut = [](bool on) { return [on] { PowerCutController::SetReason(PowerCutReason::Debug, on); }; };
        slowest = std::max({usual(cut(true), cut(false)), usual(cut(false), cut(true)),
                            usual([] { BurstPipe::All()[0]->ServerBurst(); },
                                  [] { BurstPipe::All()[0]->ServerResetIntact(); }),
                            usual([] { EggShakeEvent::Instance()->PlayLurch(); })});
    }
    AimForAtMost(state, slowest, 2, "ms in the slowest frame");
}
BENCHMARK(Trouble)->Name("the lights go out, a pipe bursts, the egg shakes")->Iterations(1);
}
