#include "engine/effects/CameraShaker.h"
#include "engine/effects/ImpactEffects.h"
#include "engine/effects/ImpactObject.h"
#include "engine/objects/Assets.h"
#include "engine/physics/Testing.h"

#include <doctest/doctest.h>

namespace {
// Shows one thing when something strikes it, and dust under quick feet.
std::shared_ptr<ImpactMaterial> Surface(const char* effect) {
    auto surface = std::make_shared<ImpactMaterial>();
    surface->effects = {
        {.effect = Assets::LoadTemplate(std::string("Effects/") + effect)},
        {.effect = Assets::LoadTemplate("Effects/StepDust"), .strikers = Striker::Feet, .minSpeed = 2}};
    return surface;
}
bool Shows(const char* effect) { return GameObject::FindByName(effect) != nullptr; }
}

TEST_CASE("the two surfaces and the speed determine what a collision shows") {
    SmallWorld world;
    CHECK(!ImpactEffects::IsRunning());
    ImpactEffects::Queue({.surface = Surface("WoodSplinters")});
    GameObject::Create("Effects").Add<ImpactEffects>().usualSurface = Surface("ConcreteDust");
    CHECK(ImpactEffects::IsRunning());
    world.Run(0.1);
    CHECK(!Shows("WoodSplinters"));

    // A crate falls onto a floor that has no surface of its own.
    world.Box({0, -0.5f, 0}, {10, 1, 10});
    BoxCollider& crate = world.Box({0, 1.5f, 0}, {1, 1, 1});
    world.Free(crate);
    crate.gameObject.Add<ImpactObject>().surface = Surface("WoodSplinters");
    world.Run(0.3);
    CHECK(!Shows("WoodSplinters"));
    world.Run(0.3);
    REQUIRE(Shows("WoodSplinters"));
    CHECK(Shows("ConcreteDust"));
    const Transform& effect = GameObject::FindByName("WoodSplinters")->transform;
    CHECK(Abs(effect.Position().y) < 0.1f);
    CHECK(Distance(effect.Forward(), Vector3::Up()) < 0.1f);
    world.Run(3);
    CHECK(!Shows("WoodSplinters"));
    CHECK(!Shows("ConcreteDust"));

    // A soft thing leaves no mark on what it hits.
    crate.gameObject.Get<ImpactObject>()->surface->soft = true;
    ImpactEffects::Queue({.striking = crate.gameObject.Get<ImpactObject>(), .normal = {0, 1, 0}});
    world.Run(0.04);
    CHECK(Shows("WoodSplinters"));
    CHECK(!Shows("ConcreteDust"));
    world.Run(3);

    // Only quick feet stir up dust.
    for (float speed : {1.25f, 3.0f}) {
        Impact step{.normal = {0, 1, 0}, .velocity = {0, -speed, 0}, .striker = Striker::LeftFoot};
        step.struck = crate.gameObject.Get<ImpactObject>();
        ImpactEffects::Queue(step);
        world.Run(0.04);
        CHECK(Shows("StepDust") == (speed > 2));
        CHECK(!Shows("WoodSplinters"));
    }
}

TEST_CASE("a shaken camera moves while it is shaken, and comes to rest where it was") {
    SmallWorld world;
    auto& shaker = GameObject::Create("Shaker").Add<CameraShaker>();
    Transform& transform = shaker.transform;
    transform.SetLocalPosition({1, 2, 3});
    float farthest = 0;
    auto run = [&](float seconds) {
        for (farthest = 0; seconds > 0; seconds -= 0.02f) {
            world.Run(0.02);
            farthest = Max(farthest, Distance(transform.Position(), {1, 2, 3}));
        }
        return farthest;
    };
    shaker.Shake(2, 15, 0, 0.3f);
    CHECK(run(0.2f) > 0.02f);
    run(0.2f);
    CHECK(transform.Position() == Vector3(1, 2, 3));

    auto shake = shaker.StartShake(1, 20, 0.1f);
    run(2);
    CHECK(run(1) > 0.02f);
    shake->strength = 0;
    CHECK(run(0.1f) < 1e-5f);
    shake->strength = 1;
    shake->FadeOut(0);
    run(0.04f);
    CHECK(run(1) == 0);

    shaker.Shake(100, 6, 0, 1); // however hard, it doesn't leave its player's head
    CHECK(run(1) == doctest::Approx(0.1f));
}
