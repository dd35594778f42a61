#include "engine/objects/GameObject.h"
#include "engine/testing/Bench.h"
#include "game/apps/DangerApp.h"
#include "game/apps/handbook/Redaction.h"
#include "game/computer/ComputerApp.h"
#include "game/facility/AlarmClock.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/IdBadge.h"
#include "game/facility/LabAlarm.h"
#include "game/facility/QuartersRoom.h"
#include "game/facility/SplineCordDeformer.h"
#include "game/facility/SwingingCable.h"
#include "game/player/motor/TetherRope.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shop/Wardrobe.h"

#include <algorithm>
#include <ctime>

namespace {

// The processor time that an idle host's frame usually takes, in milliseconds.
double FrameOf(PlayerCrew& crew) {
    auto now = [] {
        timespec time;
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
    };
    std::vector<double> frames(600);
    for (double& frame : frames) {
        double start = now();
        crew.Frame();
        frame = now() - start;
    }
    std::nth_element(frames.begin(), frames.begin() + 300, frames.end());
    return frames[300];
}

template <class T>
void SwitchOff() {
    for (T* device : GameObject::FindAll<T>(true)) device->SetEnabled(false);
}

void Devices(benchmark::State& state) {
    PlayerCrew crew(1);
    crew.Run(3);
    double with = 0, without = 0;
    for (auto _ : state) {
        with = FrameOf(crew);
        crew.Host().Do([] {
            SwitchOff<AlarmClock>(), SwitchOff<BadgeReader>(), SwitchOff<IdBadge>(), SwitchOff<LabAlarm>();
            SwitchOff<QuartersRoom>(), SwitchOff<SplineCordDeformer>(), SwitchOff<SwingingCable>();
            SwitchOff<TetherRope>(), SwitchOff<Wardrobe>();
            SwitchOff<RedactedText>(), SwitchOff<RedactedImage>(), SwitchOff<DangerApp>();
            for (auto* app : GameObject::FindAll<ComputerApp>()) app->gameObject.SetActive(false);
        });
        without = FrameOf(crew);
    }
    AimForAtMost(state, with - without, 0.2, "ms");
}
BENCHMARK(Devices)
    ->Name("the facility's doors, readers, badges and computers in a host's idle frame")
    ->Iterations(1);
}
