#include "engine/animation/ragdoll/RagdollAnimator.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/character/Characters.h"
#include "engine/testing/Bench.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/PlayerCrew.h"

#include <chrono>

namespace {

// Up and down the hall's stairs, where the motor has the most to do.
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

// How long a host without a player usually needs for a frame, in milliseconds.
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
    auto arrive = [&] { // the players' messages
        for (int player = 1; player <= players; ++player) crew[size_t(player)].MoveMouse({15, 0});
        crew.Frame();
    };
    return UsualTime(
        301, [&] { crew.Host().Frame(0.02); }, arrive);
}

void FourPlayers(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = HostFrame(4) - HostFrame(0);
    AimForAtMost(state, cost, 0.3, "ms");
}
BENCHMARK(FourPlayers)->Name("what four walking players cost a host's frame")->Iterations(1);

// The mean time of frames in which this many limp bodies roll down the stairs, in milliseconds.
double TumblingFrame(int bodies) {
    PlayerCrew crew(1);
    crew.Run(1);
    crew.Host().Do([&] {
        for (int i = 0; i < bodies; ++i) {
            Vector3 top(float(i) * 0.9f - 1.4f, 0.1f, -14.2f);
            GameObject& body = Instantiate(*Assets::LoadTemplate("Prefabs/Crew/Crew"), top, {});
            auto& ragdoll = *body.GetInChildren<RagdollAnimator>();
            ragdoll.masterBlend = 0;
            for (const RagdollBone& bone : ragdoll.Bones()) bone.body->SetVelocity({0, 1, 3});
        }
    });
    constexpr int frames = 100;
    auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < frames; ++i) crew.Host().Frame(0.02);
    double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    crew.Host().Do([] {
        for (const RagdollAnimator* each : GameObject::FindAll<RagdollAnimator>())
            if (each->animator->Bone(HumanBone::Hips)->Position().y > -0.5f)
                throw std::runtime_error("they lie at the top");
    });
    return seconds * 1000 / frames;
}

void FourRagdolls(benchmark::State& state) {
    double cost = 0;
    for (auto _ : state) cost = TumblingFrame(4) - TumblingFrame(0);
    AimForAtMost(state, cost, 0.8, "ms");
}
BENCHMARK(FourRagdolls)->Name("what four limp bodies on the stairs cost a frame")->Iterations(1);
}
