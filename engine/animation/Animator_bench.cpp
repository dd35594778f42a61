#include "engine/animation/Animator.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/testing/Bench.h"

namespace {

class BenchReach : public Component, public AnimationListener {
    COMPONENT(BenchReach, Component);
    void OnAnimatorIK() override {
        Animator& animator = *gameObject.Get<Animator>();
        for (LimbGoal* goal :
             {&animator.leftFoot, &animator.rightFoot, &animator.leftHand, &animator.rightHand}) {
            goal->position += Vector3(0, 0.05f, 0.05f);
            goal->positionWeight = goal->rotationWeight = 1;
        }
        animator.look = {transform.ToWorldPoint({2, 1, 3}), 1, 0.3f, 0.6f, 0.2f, 0.5f};
    }
};
COMPONENT_CLASS(BenchReach) {}

void AnimateCrew(benchmark::State& state) {
    Peer peer{{}};
    Peer::Scope scope(peer);
    for (int i = 0; i < 4; ++i) {
        GameObject& body = Instantiate(*Assets::LoadTemplate("Prefabs/Crew/Body"));
        body.Add<BenchReach>();
        body.Get<Animator>()->SetFloat("Speed", 0.7f);
        body.Get<Animator>()->SetFloat("Move_X", 0.3f), body.Get<Animator>()->SetFloat("Move_Y", 0.8f);
    }
    for (auto _ : state) peer.Frame(0.02);
    AimForTime(state, 0.5);
}
BENCHMARK(AnimateCrew)->Name("a frame with four animated crew members who reach and look");

void DriveRagdolls(benchmark::State& state) {
    Peer peer{{}};
    Peer::Scope scope(peer);
    GameObject::Create("Floor").Add<BoxCollider>().SetBox({0, -0.5f, 0}, {50, 1, 50});
    for (int i = 0; i < 4; ++i) {
        GameObject& crew = Instantiate(*Assets::LoadTemplate("Prefabs/Crew/Crew"), {float(i) * 2, 0, 0}, {});
        crew.GetInChildren<Animator>()->SetFloat("Speed", 0.5f);
        crew.GetInChildren<Animator>()->SetFloat("Move_Y", 1);
    }
    for (auto _ : state) peer.Frame(0.02);
    AimForTime(state, 1.5);
}
BENCHMARK(DriveRagdolls)->Name("a frame with four crew members whose bodies are physical");
}
