/*
 * Checks the physics queries against small scenes whose answers can be worked out by hand, then
 * the timing of poses and meshes. Each case builds its own SmallWorld and asks right after placing
 * things, mostly without a step, because queries must see new poses at once. Expected numbers
 * follow from sizes and places: boxes take a full size, balls a radius, and the query functions a
 * half size. One case uses seeded random casts instead, and checks the cast against the overlap
 * test.
 */
#include "engine/physics/Physics.h"

#include "engine/math/Random.h"
#include "engine/physics/Testing.h"
#include "engine/physics/shapes/MeshShape.h"

#include <doctest/doctest.h>

namespace {
constexpr Vector3 Down{0, -1, 0}, Up{0, 1, 0}, Right{1, 0, 0};

bool Near(Vector3 a, Vector3 b, float tolerance = 1e-3f) { return Distance(a, b) < tolerance; }
}

TEST_CASE("rays meet each shape at its surface") {
    SmallWorld world;
    world.Box({0, 0, 0}, {2, 1, 2});
    // Turned by 45 degrees, it stands on an edge, and its top is half a diagonal up: 0.70711. An
    // edge has no single normal, so its row below leaves the normal empty and that check is
    // skipped.
    world.Box({10, 0, 0}, {1, 1, 1}, Quaternion::Euler(0, 0, 45));
    world.Ball({20, 0, 0}, 0.5f);
    auto& capsule = GameObject::Create("Capsule").Add<CapsuleCollider>();
    // The height of 2 includes the round caps: the top is at y = 1, and the straight side at x =
    // 29.75 still reaches y = 0.5.
    capsule.SetCapsule({30, 0, 0}, 0.25f, 2);
    world.MeshAt({40, 0, 0}, Square());
    world.MeshAt({50, 0, 0}, Cube(), true);
    auto& scaled = world.Ball({60, 0, 0}, 0.5f);
    // A ball stays a ball under uneven scale. The largest factor, 3, makes the radius 1.5.
    scaled.transform.SetLocalScale({1, 3, 2});
    auto& mirrored = world.MeshAt({70, 0, 0}, Square());
    // Mirroring reverses the winding of the triangles, which would turn the front face down if the
    // sign of the scale were ignored.
    mirrored.transform.SetLocalScale({-1, 1, 1});

    struct {
        const char* what;
        Vector3 origin, direction, point, normal;
    } cases[] = {
        {"box", {0.3f, 5, 0}, Down, {0.3f, 0.5f, 0}, Up},
        {"turned box", {10, 5, 0}, Down, {10, 0.70711f, 0}, {}},
        {"ball", {20, 5, 0}, Down, {20, 0.5f, 0}, Up},
        {"ball, off its middle", {20.3f, 5, 0}, Down, {20.3f, 0.4f, 0}, {0.6f, 0.8f, 0}},
        {"capsule's end", {30, 5, 0}, Down, {30, 1, 0}, Up},
        {"capsule's side", {25, 0.5f, 0}, Right, {29.75f, 0.5f, 0}, -Right},
        {"mesh", {40.5f, 5, 0.5f}, Down, {40.5f, 0, 0.5f}, Up},
        {"hull", {45, 0.2f, 0.1f}, Right, {49.5f, 0.2f, 0.1f}, -Right},
        {"ball grows with the largest scale", {60, 5, 0}, Down, {60, 1.5f, 0}, Up},
        {"a mirrored mesh keeps its front", {70.5f, 5, 0.5f}, Down, {70.5f, 0, 0.5f}, Up},
    };
    for (auto& c : cases) {
        INFO(std::string(c.what));
        RaycastHit hit;
        // The direction is deliberately not a unit vector: distances must still come out in world
        // units, not in multiples of its length.
        REQUIRE(Physics::Raycast(c.origin, c.direction * 3, hit, 20));
        CHECK(Near(hit.point, c.point));
        if (c.normal != Vector3()) CHECK(Near(hit.normal, c.normal));
        CHECK(hit.distance == doctest::Approx(Distance(c.origin, c.point)).epsilon(1e-4));
        // Stopping 0.01 before the surface must miss, and a line that ends 0.01 behind it must
        // hit.
        CHECK(!Physics::Raycast(c.origin, c.direction, hit.distance - 0.01f));
        CHECK(Physics::Linecast(c.origin, c.point + c.direction * 0.01f));
    }
    RaycastHit hit;
    // At (0.5, -0.5) from the mesh's middle, the expected values fit u = (x + 1) / 2 and v = (z +
    // 1) / 2.
    Physics::Raycast({40.5f, 5, -0.5f}, Down, hit);
    CHECK(hit.uv.x == doctest::Approx(0.75));
    CHECK(hit.uv.y == doctest::Approx(0.25));
}

TEST_CASE("a cast doesn't hit what it starts in") {
    SmallWorld world;
    Collider& room = world.Box({0, 0, 0}, {10, 10, 10});
    room.SetTrigger(true);
    Collider& inner = world.Ball({0, 0, 0}, 1);
    Collider& wall = world.Box({4, 0, 0}, {1, 4, 4});

    RaycastHit hit;
    // The start is inside both the room and the inner ball, so the first hit is the wall's face at
    // x = 3.5.
    REQUIRE(Physics::Raycast({0, 0.5f, 0}, Right, hit));
    CHECK(hit.collider == &wall);
    CHECK(hit.distance == doctest::Approx(3.5));
    REQUIRE(Physics::Raycast({2, 0, 0}, -Right, hit));
    CHECK(hit.collider == &inner);

    // A sphere ignores everything that it touches at its start, and measures how far its centre moves.
    REQUIRE(Physics::SphereCast({1.2f, 0, 0}, 0.5f, Right, hit));
    // The sphere reaches back to x = 0.7 and so touches the inner ball. Its centre can go to 3.5 -
    // 0.5 = 3, which is 1.8 from 1.2.
    CHECK(hit.collider == &wall);
    CHECK(hit.distance == doctest::Approx(1.8));
    CHECK(Near(hit.point, {3.5f, 0, 0}));
    // It reaches x = 3.7 and already touches the wall, so nothing is left to hit.
    CHECK(!Physics::SphereCast({3.2f, 0, 0}, 0.5f, Right, hit));

    std::array<RaycastHit, 8> hits;
    CHECK(Physics::SphereCastAll({1.2f, 0, 0}, 0.5f, Right, hits) == 1);
    size_t count =
        Physics::SphereCastAll({1.2f, 0, 0}, 0.5f, Right, hits, Physics::Anywhere, Physics::UsualLayers,
                               Physics::Triggers::Hit, Physics::StartTouches::Report);
    REQUIRE(count == 3);
    // Results come in no set order. Only the filled part is sorted, as the unused entries have
    // distance 0 and would mix with the real ones. The room and the inner ball come first, both
    // with 0, then the wall.
    Physics::SortByDistance(std::span(hits).first(count));
    CHECK(hits[1].distance == 0);
    CHECK(hits[2].collider == &wall);
    REQUIRE(Physics::SphereCast({1.2f, 0, 0}, 0.5f, Right, hit, Physics::Anywhere, Physics::UsualLayers,
                                Physics::Triggers::Hit, {}, Physics::StartTouches::Report));
    CHECK(hit.distance == 0);
}

TEST_CASE("a box that a ray misses doesn't change an earlier hit") {
    SmallWorld world;
    for (float x = 0; x < 10; x += 2) world.Box({x, 0, 0}, {1, 1, 1});
    world.Box({0, -3, 0}, {100, 1, 100});
    for (float x = 0; x < 10; x += 2) {
        RaycastHit hit;
        // The ray falls 2.6 to the floor's top at y = -2.5 and drifts only 0.65 in x, so it stays
        // clear of the neighbouring boxes. The floor's normal must survive the tests against them.
        REQUIRE(Physics::Raycast({x, 0.1f, 0}, {0.1f, -0.4f, 1}, hit)); // starts in one
        CHECK(Near(hit.normal, Up));
    }
}

TEST_CASE("meshes are one-sided, unless back faces are requested") {
    SmallWorld world;
    world.MeshAt({}, Square());
    world.MeshAt({10, 0, 0}, Cube());
    CHECK(!Physics::Raycast({0.3f, -5, 0}, Up));
    CHECK(!Physics::Raycast({10.1f, 0, 0}, Up)); // from inside a closed one
    RaycastHit hit;
    CHECK(!Physics::SphereCast({0.3f, -5, 0}, 0.2f, Up, hit));
    {
        // The scope matters: the cast after the closing brace checks that the destructor has
        // turned back faces off again.
        Physics::HitBackFaces back;
        REQUIRE(Physics::Raycast({0.3f, -5, 0}, Up, hit));
        CHECK(Near(hit.normal, Up));
    }
    CHECK(!Physics::Raycast({0.3f, -5, 0}, Up));
    CHECK(Physics::CheckSphere({0.3f, -0.1f, 0}, 0.2f)); // overlaps ignore sides
}

TEST_CASE("a ball gets as far as rough ground lets it, whichever way it flies") {
    SmallWorld world;
    world.MeshAt({}, Ground(20, [](float x, float z) { return Sin(3 * x) * Cos(2 * z) / 2; }));
    Random random(1);
    int hits = 0;
    for (int round = 0; round < 1000; ++round) {
        constexpr float Far = 5, Radius = 0.2f, Hair = 1e-3f;
        // The ground is at most 0.5 high and the ball's lowest point at least 0.8 - 0.2 = 0.6, so
        // no cast starts in contact, where the ground would be ignored.
        Vector3 from{random.Float(0, 5), random.Float(0.8f, 3), random.Float(0, 5)}, way = random.OnSphere();
        // A miss is expected to leave this distance alone, so the walk below then covers the whole
        // path.
        RaycastHit hit{.distance = Far};
        bool found = Physics::SphereCast(from, Radius, way, hit, Far);
        // Tests 21 places along the path with a ball smaller by a hair, which must be free. At the
        // stop, a ball larger by a hair must touch.
        for (int i = 0; i <= 20; ++i)
            if (Physics::CheckSphere(from + way * (hit.distance * float(i) / 20), Radius - Hair))
                FAIL("passed the ground");
        if (found && !Physics::CheckSphere(from + way * hit.distance, Radius + Hair))
            FAIL("stopped in the air");
        hits += found;
    }
    // Without enough hits, the checks above would prove little.
    CHECK(hits > 100);
}

TEST_CASE("layers, triggers, a filter and the buffer's size determine the results") {
    SmallWorld world;
    for (int i = 0; i < 5; ++i) world.Box({0, float(i) * 2, 0}, {1, 1, 1});
    Collider& ignored = world.Box({0, 20, 0}, {1, 1, 1});
    ignored.gameObject.SetLayer(2);
    Collider& trigger = world.Box({0, 18, 0}, {1, 1, 1});
    trigger.SetTrigger(true);
    trigger.gameObject.SetLayer(5);

    std::array<RaycastHit, 4> few;
    std::array<RaycastHit, 16> many;
    Vector3 top{0, 30, 0};
    CHECK(Physics::RaycastAll(top, Down, few) == 4);
    // Five boxes and the trigger. The default layers leave out the box on layer 2, which ~0u
    // brings back as the seventh.
    CHECK(Physics::RaycastAll(top, Down, many) == 6);
    CHECK(Physics::RaycastAll(top, Down, many, Physics::Anywhere, ~0u) == 7);
    CHECK(Physics::RaycastAll(top, Down, many, Physics::Anywhere, ~0u, Physics::Triggers::Ignore) == 6);
    CHECK(Physics::RaycastAll(top, Down, many, Physics::Anywhere, 1u << 5) == 1);
    trigger.SetEnabled(false);
    CHECK(Physics::RaycastAll(top, Down, many, Physics::Anywhere, 1u << 5) == 0);
    // A disabled collider is out of queries but still knows its bounds.
    CHECK(trigger.GetBounds().max.y == doctest::Approx(18.5));

    auto isLow = [](const RaycastHit& hit) { return hit.point.y < 5; };
    RaycastHit hit;
    // The hits at 20.5, 18.5, 8.5 and 6.5 are refused, and the cast goes on to the top of the box
    // at y = 4.
    REQUIRE(Physics::Raycast(top, Down, hit, Physics::Anywhere, ~0u, Physics::Triggers::Hit, isLow));
    CHECK(hit.point.y == doctest::Approx(4.5));
    // The ray ends at y = 5, just above the first hit that the filter would accept.
    CHECK_FALSE(Physics::Raycast(top, Down, 25, ~0u, Physics::Triggers::Hit, isLow));
}

TEST_CASE("overlaps, closest points and penetration") {
    SmallWorld world;
    Collider& box = world.Box({}, {2, 2, 2}, Quaternion::Euler(0, 45, 0)); // reaches x = 1.414
    Collider& ball = world.Ball({5, 0, 0}, 1);
    Collider& mesh = world.MeshAt({10, 0, 0}, Cube());

    std::array<Collider*, 4> found;
    // The sphere reaches down to x = 1.4, inside the corner at 1.414. From 1.93 it reaches only
    // 1.43.
    CHECK(Physics::OverlapSphere({1.9f, 0, 0}, 0.5f, found) == 1);
    CHECK(found[0] == &box);
    CHECK(Physics::OverlapSphere({1.93f, 0, 0}, 0.5f, found) == 0);
    // The turned box covers |x| + |z| <= 1.414. The nearest corner here is (0.8, 0.8), with a sum
    // of 1.6. Below it is (0.6, 0.6), with 1.2.
    CHECK(!Physics::CheckBox({1.2f, 0, 1.2f}, {0.4f, 1, 0.4f})); // bounds touch, shapes don't
    CHECK(Physics::CheckBox({1.2f, 0, 1.2f}, {0.6f, 1, 0.6f}));
    // With its radius the capsule reaches x = 9.8, past the cube's side at 9.5. The next one ends
    // at 9.4.
    CHECK(Physics::OverlapCapsule({1, 0, 0}, {9.7f, 0, 0}, 0.1f, found) == 3);
    CHECK(Physics::OverlapCapsule({1, 0, 0}, {9.3f, 0, 0}, 0.1f, found) == 2);

    CHECK(Near(ball.ClosestPoint({9, 0, 0}), {6, 0, 0}));
    // A point inside a solid is its own closest point.
    CHECK(ball.ClosestPoint({5.5f, 0, 0}) == Vector3{5.5f, 0, 0});
    CHECK(Near(box.ClosestPoint({0, 7, 0}), {0, 1, 0}));
    CHECK(Near(mesh.ClosestPoint({10.2f, 0.1f, 3}), {10.2f, 0.1f, 0.5f}));

    Vector3 direction;
    float distance;
    // Only the poses passed in count, not where the colliders stand, so a collider can be tested
    // against itself and the box is unturned here. `b` is at the origin. For example, balls of
    // radius 1 that are 1.5 apart overlap by 2 - 1.5 = 0.5.
    struct {
        const char* what;
        Collider &a, &b;
        Vector3 positionA;
        Vector3 way;
    } cases[] = {{"ball on ball", ball, ball, {1.5f, 0, 0}, {0.5f, 0, 0}},
                 {"ball in a box's top", ball, box, {0, 1.8f, 0}, {0, 0.2f, 0}},
                 {"ball's middle inside the box", ball, box, {0, 0.9f, 0}, {0, 1.1f, 0}},
                 {"box over box", box, box, {0, 1.5f, 0.2f}, {0, 0.5f, 0}},
                 {"mesh under a ball", mesh, ball, {0, -1.4f, 0}, {0, -0.1f, 0}}};
    for (auto& c : cases) {
        INFO(std::string(c.what));
        REQUIRE(Physics::ComputePenetration(c.a, c.positionA, {}, c.b, {}, {}, direction, distance));
        Vector3 way = direction * distance;
        INFO(fmt::format("{} {} {}", way.x, way.y, way.z));
        CHECK(Near(way, c.way, 0.01f));
        // Moving 2% further than the answer must end the overlap.
        CHECK(!Physics::ComputePenetration(c.a, c.positionA + way * 1.02f, {}, c.b, {}, {}, direction,
                                           distance));
    }
}

TEST_CASE("queries see every pose that code has set, and bodies where they are") {
    SmallWorld world;
    Collider& box = world.Box({}, {1, 1, 1});
    GameObject& parent = GameObject::Create("Parent");
    box.transform.SetParent(&parent.transform);
    // Only the parent moves, and no step runs before the casts: the change must reach the child's
    // collider by itself.
    parent.transform.SetPosition({7, 0, 0});
    CHECK(Physics::Raycast({7, 5, 0}, Down));
    CHECK(!Physics::Raycast({0, 5, 0}, Down));
    parent.transform.SetLocalScale({4, 1, 1});
    // Four times as wide, the box reaches from x = 5 to 9.
    CHECK(Physics::Raycast({8.9f, 5, 0}, Down));

    Rigidbody& body = SmallWorld::Free(world.Ball({0, 0, 0}, 0.5f));
    body.interpolate = true;
    body.useGravity = false;
    body.SetVelocity({0, 0, 10});
    world.peer.Frame(0.03); // one step, drawn halfway to it
    CHECK(body.transform.Position().z == doctest::Approx(0.1));
    CHECK(body.Position().z == doctest::Approx(0.2));
    RaycastHit hit;
    REQUIRE(Physics::Raycast({0, 0, 5}, {0, 0, -1}, hit));
    // The ray meets the simulated ball, at 0.2 + 0.5, and not the drawn one, whose surface is at
    // 0.6.
    CHECK(hit.point.z == doctest::Approx(0.7));
    body.transform.SetPosition({0, 3, 0});
    CHECK(Physics::Raycast({-5, 3, 0}, Right));
    Destroy(body.gameObject);
    CHECK(!Physics::Raycast({-5, 3, 0}, Right));
}

TEST_CASE("a mesh as thin as a needle has no hull") {
    auto needle = std::make_shared<Mesh>();
    // The third point is only about 0.00001 off the line between the others. That still makes a
    // triangle, but no volume for a hull.
    needle->positions = {{0, 0, 0}, {1, 1, 1}, {0.50001f, 0.5f, 0.5f}};
    needle->indices = {0, 1, 2};
    CHECK(MeshShape::Cook(needle, false));
    CHECK(!MeshShape::Cook(needle, true));
}

TEST_CASE("an assigned mesh arrives with the next step, and a rebuilt one after assigning null") {
    SmallWorld world;
    auto mesh = Square();
    MeshCollider& collider = world.MeshAt({}, mesh);
    auto height = [&] {
        RaycastHit hit;
        return Physics::Raycast({0.5f, 9, 0}, Down, hit) ? hit.point.y : -99;
    };
    // Changes the points of a mesh that the collider already has. Assigning the same mesh again
    // doesn't rebuild the shape, so the height stays 0 even after a step.
    for (Vector3& point : mesh->positions) point.y = 2;
    mesh->Changed();
    collider.SetMesh(mesh);
    world.Run(0.02);
    CHECK(height() == doctest::Approx(0));
    collider.SetMesh(nullptr);
    collider.SetMesh(mesh);
    // Until the next step the old shape remains, even though null was assigned in between.
    CHECK(height() == doctest::Approx(0));
    world.Run(0.02);
    CHECK(height() == doctest::Approx(2));
    collider.SetMesh(nullptr);
    world.Run(0.02);
    CHECK(height() == -99);
}
