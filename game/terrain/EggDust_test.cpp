#include "game/terrain/EggDust.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/terrain/EggMeshGenerator.h"

#include <doctest/doctest.h>

TEST_CASE("a shaken egg sheds the requested amount of dust over the requested time") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    auto& egg = GameObject::Create("egg").Add<EggMeshGenerator>();
    egg.transform.SetPosition({0, 50, 0});
    auto& dust = GameObject::Create("dust").Add<ParticleSystem>();
    dust.rate = 0, dust.lifetime = {100, 100}, dust.speed = {1, 1};
    auto shed = [&](float duration, Curve curve) {
        dust.particles.clear();
        egg.StartRoutine(EggDust::EmitOverEgg(dust, egg, 100, duration, curve));
    };
    Curve flat{{{0, 1}, {1, 1}}};
    shed(2, flat);
    for (int i = 0; i < 50; ++i) peer.Frame(0.02);
    CHECK(int(dust.particles.size()) == doctest::Approx(50).epsilon(0.1));
    for (int i = 0; i < 55; ++i) peer.Frame(0.02);
    CHECK(dust.particles.size() == 100);
    shed(0, flat);
    CHECK(dust.particles.size() == 100);
    shed(2, Curve());
    CHECK(dust.particles.size() == 100);
    for (const Particle& particle : dust.particles)
        CHECK(Dot(particle.velocity, particle.position - egg.transform.Position()) > 0); // away from it
}
