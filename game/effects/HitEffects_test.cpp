#include "engine/effects/Decal.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/effects/HitEffectsManager.h"
#include "game/effects/JiggleWobble.h"
#include "game/effects/PooledDecal.h"

#include <doctest/doctest.h>

namespace {

struct Stage {
    Peer peer{{}};
    Peer::Scope scope{peer};
    HitEffectsManager& effects = GameObject::Create("effects").Add<HitEffectsManager>();

    void Run(float seconds) {
        for (float t = 0; t < seconds - 0.001f; t += 0.02f) peer.Frame(0.02);
    }
    int Shown() const { // active ones
        int shown = 0;
        for (Transform* child : effects.transform.Children()) shown += child->gameObject.IsActive();
        return shown;
    }
};
}

TEST_CASE("strikes' effects come from a pool, face the surface, and return to the pool in the end") {
    Stage studio;
    const GameObject* dust = Assets::LoadTemplate("Effects/ConcreteDust");
    GameObject* first = studio.effects.Play(dust, {1, 2, 3}, {0, 0, -1});
    CHECK(first->transform.Position() == Vector3(1, 2, 3));
    CHECK(Distance(first->transform.Forward(), {0, 0, -1}) < 1e-4f);
    studio.Run(0.1f);
    CHECK(first->Get<ParticleSystem>()->IsAlive(false));
    CHECK(studio.effects.Play(dust, {}, {}) != first);
    CHECK(studio.Shown() == 2);
    studio.Run(2);
    CHECK(studio.Shown() == 0);
    GameObject* again = studio.effects.Play(dust, {5, 0, 0}, {1, 0, 0});
    CHECK(studio.effects.transform.Children().size() == 2); // an old one, as good as new
    studio.Run(0.1f);
    CHECK(!again->Get<ParticleSystem>()->particles.empty());
    CHECK(!studio.effects.Play(nullptr, {}, {}));

    // Requests without end get only so many, and then more when those have finished.
    studio.Run(2);
    for (size_t i = 0; i < HitEffectsManager::MostShown; ++i) CHECK(studio.effects.Play(dust, {}, {}));
    CHECK(!studio.effects.Play(dust, {}, {}));
    studio.Run(2);
    CHECK(studio.effects.Play(dust, {}, {}));
}

TEST_CASE("marks stay, fade, and make room for newer ones") {
    Stage studio;
    GameObject& mark = GameObject::Create("mark");
    mark.SetActive(false);
    mark.Add<Decal>().fade = 0.8f;
    auto& pooled = mark.Add<PooledDecal>();
    pooled.hold = 2, pooled.fade = 1, pooled.maxActive = 3, pooled.spriteSheetGrid = {4, 1};
    auto place = [&] { return studio.effects.PlayDecal(&mark, {}, {0, 1, 0}); };
    auto fade = [](GameObject* placed) { return placed->Get<Decal>()->fade; };

    GameObject* oldest = place();
    CHECK(Distance(oldest->transform.Forward(), {0, -1, 0}) < 1e-4f); // into the surface
    CHECK(oldest->Get<Decal>()->textureScale == Vector2(0.25f, 1));
    place(), place();
    studio.Run(0.1f);
    CHECK(fade(oldest) == 0.8f);
    GameObject* newest = place();
    studio.Run(0.14f);
    CHECK(fade(oldest) < 0.6f); // quickly
    studio.Run(0.16f);
    CHECK(studio.Shown() == 3);
    studio.Run(2.2f);
    CHECK(fade(newest) == doctest::Approx(0.4f).epsilon(0.1));
    studio.Run(0.6f);
    CHECK(studio.Shown() == 0);
}

TEST_CASE("a struck object squashes along the blow and comes to rest") {
    Stage studio;
    GameObject& lump = GameObject::Create("lump");
    lump.transform.SetLocalScale({2, 2, 2});
    auto& wobble = lump.Add<JiggleWobble>();
    wobble.Impulse({}, 1);
    studio.Run(0.02f);
    CHECK(lump.transform.LocalScale() == Vector3(2, 2, 2));
    wobble.Impulse({0, 5, 0}, 100);
    studio.Run(0.04f);
    CHECK(lump.transform.LocalScale().y == doctest::Approx(0.8f)); // the most that is allowed
    CHECK(lump.transform.LocalScale().x == doctest::Approx(3.2f));
    studio.Run(5);
    CHECK(Distance(lump.transform.LocalScale(), {2, 2, 2}) < 0.01f);
}
