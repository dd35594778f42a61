// Buttons that break.
#include "game/menus/UIShatter.h"

#include "engine/math/Random.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/menus/ShardPattern.h"
#include "game/menus/ShatterEffect.h"

#include <doctest/doctest.h>

static float AreaOf(const ShardPattern& pattern) {
    float area = 0;
    for (const ShardPattern::Shard& shard : pattern.shards)
        for (size_t i = 0; i < shard.size(); ++i) {
            Vector2 a = shard[i], b = shard[(i + 1) % shard.size()];
            area += (a.x * b.y - a.y * b.x) / 2;
        }
    return area;
}

TEST_CASE("shards fill an element of any shape") {
    Random dice(7);
    struct {
        Vector2 size;
        size_t shards;
    } elements[] = {{{40, 30}, 6}, {{260, 80}, 12}, {{600, 400}, 77}, {{800, 500}, 84}};
    for (auto [size, shards] : elements) {
        ShardPattern pattern = ShardPattern::ForSize(size, dice);
        CHECK(pattern.shards.size() <= shards);
        CHECK(pattern.shards.size() > shards * 3 / 4); // heavy cells swallow some
        CHECK(AreaOf(pattern) == doctest::Approx(1).epsilon(0.001));
    }
    ShardPattern even = ShardPattern::BakeVoronoi(2, 2, 0, 0, dice);
    REQUIRE(even.shards.size() == 4);
    for (const ShardPattern::Shard& shard : even.shards) CHECK(AreaOf({{shard}}) == doctest::Approx(0.25f));
}

TEST_CASE("a button breaks with the third hit, and heals when it is left alone") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    GameObject& canvas = GameObject::Create("Canvas");
    canvas.Add<Canvas>();
    auto& button =
        *Instantiate(*Assets::LoadTemplate("Prefabs/Menus/MenuButton"), &canvas.transform).Get<UIShatter>();
    int broken = 0;
    button.shattered.Add(&button, [&] { ++broken; });
    auto run = [&](double seconds) {
        for (double t = 0; t < seconds; t += 0.02) peer.Frame(0.02);
    };
    auto hit = [&](PointerButton finger = PointerButton::Left) {
        PointerEvent event{.button = finger, .position = {640, 360}};
        button.OnPointerDown(event);
        run(0.3);
    };
    run(0.1);
    hit(), hit();
    run(5);
    hit(), hit();
    for (int i = 0; i < 3; ++i) hit(PointerButton::Right);
    CHECK(broken == 0);
    hit();
    CHECK(broken == 1);
    CHECK(!button.IsUsable());
    CHECK(GameObject::Find<ShatterEffect>());
    hit();
    CHECK(broken == 1);
    run(1.5);
    CHECK(!GameObject::Find<ShatterEffect>());

    button.Reassemble();
    button.ShatterNow();
    CHECK(broken == 2);
}
