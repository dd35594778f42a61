// The program: one peer, with a window or without.
#include "app/Options.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fmt/core.h>
#include <fstream>
#include <random>
#include <thread>

namespace {

double WallSeconds() {
    using namespace std::chrono;
    return duration<double>(steady_clock::now().time_since_epoch()).count();
}

double ResidentMegabytes() {
    std::ifstream file("/proc/self/statm");
    double total = 0, resident = 0;
    file >> total >> resident;
    return resident * 4096 / 1e6;
}

// Frames of one physics step each, in real time.
void RunHeadless(Peer& peer, double seconds) {
    constexpr double step = 0.02;
    int64_t last = seconds == 0 ? INT64_MAX : std::llround(seconds / step), frames = 0;
    double start = WallSeconds();
    while (!peer.IsQuitting() && frames < last) {
        peer.Frame(step);
        ++frames;
        double ahead = start + double(frames) * step - WallSeconds();
        if (ahead > 0) std::this_thread::sleep_for(std::chrono::duration<double>(ahead));
    }
    fmt::print("{} frames, {:.2f} simulated seconds, {:.2f} wall seconds, {:.0f} MB resident\n", frames,
               double(frames) * step, WallSeconds() - start, ResidentMegabytes());
}

// Where saves, settings and preferences stay: $XDG_DATA_HOME/eggshift, by default in the user's home.
std::string DataFolder() {
    const char* data = std::getenv("XDG_DATA_HOME");
    const char* home = std::getenv("HOME");
    if (data && *data) return std::string(data) + "/eggshift";
    return std::string(home ? home : ".") + "/.local/share/eggshift";
}

int Run(const Options& options) {
    Peer peer({.dataFolder = DataFolder(),
               .seed = std::random_device()(),
               .headless = true,
               .arguments = options.switches,
               .realTime = true});
    Peer::Scope scope(peer);
    peer.Start();
    Scenes::Load("Facility");
    RunHeadless(peer, options.seconds);
    return 0;
}
}

int main(int count, char** values) {
    std::string error;
    std::optional<Options> options = ParseOptions({values + 1, values + count}, error);
    if (!options) {
        fmt::print(stderr, "{}\n\n{}", error, Options::Usage());
        return 2;
    }
    if (options->help) {
        fmt::print("{}", Options::Usage());
        return 0;
    }
    try {
        return Run(*options);
    } catch (const std::exception& problem) {
        fmt::print(stderr, "{}\n", problem.what());
        return 1;
    }
}
