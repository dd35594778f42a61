#include "engine/effects/ParticleSystem.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <doctest/doctest.h>

namespace {
struct Stage {
    Peer peer{{}};
    Peer::Scope scope{peer};
    GameObject& object = GameObject::Create("Effect");

    ParticleSystem& Add(GameObject& to) {
        auto& system = to.Add<ParticleSystem>();
        system.Stop();
        system.rate = 100;
        system.lifetime = {0.2f, 0.2f};
        system.speed = {0, 0};
        return system;
    }
    void Run(double seconds) {
        for (int frames = int(seconds * 50 + 0.5); frames > 0; --frames) peer.Frame(0.02);
    }
};
}

TEST_CASE(
    "a system emits at its rate for a round, or round after round, and is alive as long as its particles") {
    Stage stage;
    ParticleSystem& system = stage.Add(stage.object);
    system.duration = 0.5f;
    system.loop = false;
    system.burst = {7, 7};
    stage.Run(0.1);
    CHECK(!system.IsAlive());
    system.Play();
    stage.Run(0.02);
    CHECK(system.particles.size() == 9);
    stage.Run(0.38);
    CHECK(system.particles.size() == doctest::Approx(20).epsilon(0.1)); // those of the last 0.2 s
    stage.Run(0.2);
    CHECK(!system.IsPlaying());
    CHECK(system.IsAlive());
    stage.Run(0.2);
    CHECK(!system.IsAlive());

    system.loop = true;
    system.Play();
    stage.Run(5);
    CHECK(system.IsPlaying());
    system.Stop();
    CHECK(!system.particles.empty());
    system.Clear();
    CHECK(!system.IsAlive());

    system.maxParticles = 5;
    system.Emit(8);
    CHECK(system.particles.size() == 5);
}

TEST_CASE("calls reach child systems, and an effect outlives its object until all of it has ended") {
    Stage stage;
    GameObject& thing = GameObject::Create("Thing");
    stage.object.transform.SetParent(&thing.transform);
    ParticleSystem& system = stage.Add(stage.object);
    ParticleSystem& child = stage.Add(GameObject::Create("Child", &stage.object.transform));
    system.loop = child.loop = false;
    system.duration = 0.1f, child.duration = 0.3f;
    thing.transform.SetPosition({1, 2, 3});

    Ref<GameObject> effect = stage.object;
    system.Detach();
    system.Play();
    Destroy(thing);
    stage.Run(0.4);
    REQUIRE(effect);
    CHECK(effect->transform.Position() == Vector3(1, 2, 3));
    CHECK(system.IsAlive());
    CHECK(!system.IsAlive(false));
    stage.Run(0.2);
    CHECK(!effect);
}

TEST_CASE("particles fly in the world, or with their object") {
    Stage stage;
    ParticleSystem& system = stage.Add(stage.object);
    system.lifetime = {10, 10};
    stage.object.transform.SetPose({5, 0, 0}, Quaternion::Euler(0, 90, 0));
    for (bool inWorld : {true, false}) {
        system.Clear();
        system.inWorld = inWorld;
        system.Emit({5, 0, 2}, {0, 1, 1});
        stage.Run(1);
        const Particle& particle = system.particles[0];
        Vector3 place = inWorld ? particle.position : stage.object.transform.ToWorldPoint(particle.position);
        CHECK(Distance(place, {5, 1, 3}) < 0.01f);
    }
    // Up is up, however the object turns.
    stage.object.transform.SetRotation(Quaternion::Euler(90, 0, 0));
    system.gravity = 1;
    system.particles = {Particle{.lifetime = 5}};
    stage.Run(1);
    Vector3 fall = stage.object.transform.ToWorldVector(system.particles[0].velocity);
    CHECK(Distance(fall, {0, -9.81f, 0}) < 0.01f);
}

TEST_CASE("pieces that spin keep their size, however long a frame is") {
    Stage stage;
    ParticleSystem& system = stage.Add(stage.object);
    system.lifetime = {9, 9};
    system.spin = {700, 700};
    system.Emit(1);
    for (double frame : {0.02, 0.3, 0.3, 0.3, 0.3, 0.3, 0.02, 0.02}) {
        stage.peer.Frame(frame);
        Quaternion turn = system.particles.at(0).rotation;
        CHECK(Dot(turn, turn) == doctest::Approx(1).epsilon(0.05));
    }
}
