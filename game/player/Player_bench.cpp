#include "engine/objects/GameObject.h"
#include "engine/physics/character/Characters.h"
#include "engine/testing/Bench.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/session/MyNetworkManager.h"

#include <algorithm>
#include <chrono>

namespace {

// Up and down the hall's stairs, where the motor has most to do.
void Step(benchmark::State& state) {
    PlayerCrew crew(1);
    crew.Run(0.5);
    crew.Host().Do([&] {
        PlayerCharacter& character = *Player::Local()->GetCharacter();
        character.SetPositionAndRotation({0, 0, -14}, {}, true);
        int step = 0;
        float lowest = 0;
        for (auto _ : state) {
            bool down = step++ % 200 < 100;
            character.UpdateInput({.rotation = Quaternion::Euler(0, down ? 0 : 180, 0), .move = {0.1f, 1}});
            Characters::Current().Step();
            lowest = Min(lowest, character.transform.Position().y);
        }
        if (step > 1000 && lowest > -1) state.SkipWithError("it did not walk");
    });
    AimForTime(state, 0.05);
}
BENCHMARK(Step)->Name("a player's motor step on the stairs of the facility");

// How long a host without a player of its own usually needs for a frame, in milliseconds.
double HostFrame(int players) {
    struct Member : PlayingMember {
        using PlayingMember::PlayingMember;
        void MakeManager() override {
            PlayingMember::MakeManager();
            MyNetworkManager::Instance()->hostPlays = false;
        }
        bool InWorld() override { return SessionMember::InWorld(); }
    };
    Crew<Member> crew(1 + players);
    crew.Run(1);
    for (int i = 1; i <= players; ++i) crew[size_t(i)].Hold(Key::W);
    std::vector<double> times;
    for (int i = 0; i < 301; ++i) {
        for (int player = 1; player <= players; ++player) crew[size_t(player)].MoveMouse({15, 0});
        crew.Frame(); // what the players send arrives
        auto start = std::chrono::steady_clock::now();
        crew.Host().Frame(0.02);
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::nth_element(times.begin(), times.begin() + 150, times.end());
    return times[150];
}

void FourPlayers(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = HostFrame(4) - HostFrame(0);
    AimForAtMost(state, cost, 0.3, "ms");
}
BENCHMARK(FourPlayers)->Name("what four walking players cost a host's frame")->Iterations(1);
}
