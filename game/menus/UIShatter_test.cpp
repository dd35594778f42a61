// Buttons that break.
#include "game/menus/UIShatter.h"

#include "engine/math/Random.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Image.h"
#include "game/menus/ShardPattern.h"
#include "game/menus/ShatterEffect.h"
#include "game/menus/VazirTracer.h"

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

TEST_CASE("a shape breaks along the cracks that are drawn on it") {
    // A cross whose upper arm stops short of the rim, an island, and a speck too small to count.
    Image drawing(200, 100);
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 200; ++x) {
            bool isCross = (std::abs(x - 100) < 4 && y < 80) || std::abs(y - 50) < 4;
            float island = Distance(Vector2(float(x), float(y)), {150, 25});
            bool isRing = island > 12 && island < 16;
            bool isSpeck = std::abs(x - 30) < 6 && std::abs(y - 20) < 6 &&
                           (std::abs(x - 30) > 1 || std::abs(y - 20) > 1);
            drawing.At(x, y)[3] = isCross || isRing || isSpeck ? 255 : 0;
        }
    ShardPattern pattern = VazirTracer::Trace(drawing);
    auto pieces = pattern.Pieces();
    REQUIRE(pieces.size() == 4); // bottom left, bottom right, the island, and everything above
    auto sizeOf = [&](size_t i) { return AreaOf({{pieces[i].begin(), pieces[i].end()}}); };
    CHECK(sizeOf(0) == doctest::Approx(0.22f).epsilon(0.1));
    CHECK(sizeOf(1) == doctest::Approx(0.22f).epsilon(0.1));
    CHECK(sizeOf(2) == doctest::Approx(0.02f).epsilon(0.3));
    CHECK(sizeOf(3) == doctest::Approx(0.45f).epsilon(0.1));
    for (const ShardPattern::Shard& shard : pattern.shards) CHECK(AreaOf({{shard}}) > 0);
    CHECK(VazirTracer::Trace(drawing, {.cracksAreBright = false}).Pieces().size() >=
          3); // the cracks themselves
    CHECK(VazirTracer::Trace(Image()).shards.empty());
}

TEST_CASE("a button breaks on the third hit, and heals when left alone") {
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
