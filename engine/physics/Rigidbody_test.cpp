#include "engine/physics/Rigidbody.h"

#include "engine/objects/Layers.h"
#include "engine/physics/Testing.h"

#include <doctest/doctest.h>

#include <thread>

TEST_CASE("things fall, rest where they seem to rest, and sleep") {
    SmallWorld world;
    world.Box({0, -0.5f, 0}, {50, 1, 50});
    Rigidbody* bodies[] = {&SmallWorld::Free(world.Box({0, 2, 0}, {0.4f, 0.4f, 0.4f})),
                           &SmallWorld::Free(world.Ball({3, 2, 0}, 0.2f)),
                           &SmallWorld::Free(world.MeshAt({6, 2, 0}, Cube(), true))};
    world.Run(5);
    float heights[] = {0.2f, 0.2f, 0.5f};
    for (int i = 0; i < 3; ++i) {
        CAPTURE(i);
        CHECK(Abs(bodies[i]->Position().y - heights[i]) < 0.012f);
        CHECK(bodies[i]->Velocity().Length() < 0.01f);
        CHECK(bodies[i]->IsSleeping());
    }

    std::vector<Rigidbody*> tower;
    for (int i = 0; i < 8; ++i)
        tower.push_back(&SmallWorld::Free(world.Box({10, 0.25f + float(i) * 0.5f, 0}, {0.5f, 0.5f, 0.5f})));
    world.Run(10);
    for (size_t i = 0; i < tower.size(); ++i)
        CHECK(Distance(tower[i]->Position(), {10, 0.25f + float(i) * 0.5f, 0}) < 0.03f);
}

TEST_CASE("what is on another layer now meets what it passed before, and the other way round") {
    Peer peer{{.contentFolder = "content"}};
    Peer::Scope scope{peer};
    auto run = [&] {
        for (int i = 0; i < 50; ++i) peer.Frame(0.02);
    };
    GameObject &floor = GameObject::Create("Floor"), &box = GameObject::Create("Box");
    floor.Add<BoxCollider>().SetBox({}, {10, 1, 10});
    box.transform.SetPosition({0, 1, 0});
    box.Add<BoxCollider>().SetBox({}, {1, 1, 1});
    auto& body = box.Add<Rigidbody>();
    run();
    CHECK(Abs(body.Position().y - 1) < 0.02f);
    floor.SetLayer(Layers::Number("ScaffoldBlocker"));
    run();
    CHECK(body.Position().y < -1);
    body.Teleport({0, 2, 0}, {});
    box.SetLayer(Layers::Number("Tentacle"));
    run();
    CHECK(Abs(body.Position().y - 1) < 0.02f);
}

TEST_CASE("what lies on something falls when that is taken away") {
    SmallWorld world;
    world.Box({0, -0.5f, 0}, {10, 1, 10});
    Rigidbody &below = SmallWorld::Free(world.Box({0, 0.5f, 0}, {1, 1, 1})),
              &above = SmallWorld::Free(world.Box({0, 1.15f, 0}, {0.3f, 0.3f, 0.3f}));
    world.Run(8);
    REQUIRE(above.IsSleeping());
    below.SetKinematic(true);
    below.detectCollisions = false;
    world.Run(1);
    CHECK(above.Position().y < 0.2f);
}

TEST_CASE("a moving giant holds up nothing, and is back to normal when it shrinks") {
    SmallWorld world;
    world.MeshAt({-10, 0, -10}, Ground(80));
    Rigidbody& body = SmallWorld::Free(world.MeshAt({0, 1, 0}, Cube(), true));
    body.transform.SetLocalScale(Vector3::One() * 1000);
    world.Run(0.5);
    CHECK(Abs(body.Position().y) < 0.1f); // its middle stays above the ground
    body.transform.SetLocalScale(Vector3::One());
    body.Teleport({0, 1, 0}, {});
    world.Run(3);
    CHECK(Abs(body.Position().y - 0.5f) < 0.02f);
}

TEST_CASE("things roll and slide over the seams of a mesh, even if it moves") {
    SmallWorld world;
    MeshCollider& floor = world.MeshAt({}, Ground(80));
    for (bool moving : {false, true}) {
        CAPTURE(moving);
        if (moving) SmallWorld::Free(floor).SetKinematic(true);
        Rigidbody* bodies[] = {&SmallWorld::Free(world.Ball({1, 0.205f, 3.1f}, 0.2f)),
                               &SmallWorld::Free(world.Box({1, 0.105f, 6.1f}, {0.3f, 0.2f, 0.3f}))};
        bodies[1]->gameObject.Get<Collider>()->friction = 0;
        bodies[1]->gameObject.Get<Collider>()->frictionCombine = Collider::Combine::Minimum;
        for (Rigidbody* body : bodies) {
            body->angularDrag = 0;
            body->SetVelocity({5, 0, 0});
        }
        bodies[0]->SetAngularVelocity({0, 0, -25});
        float highest = 0;
        for (int i = 0; i < 100; ++i) {
            world.Run(0.02);
            highest = Max(highest, Max(bodies[0]->Position().y - 0.2f, bodies[1]->Position().y - 0.1f));
        }
        CHECK(highest < 0.012f);
        for (Rigidbody* body : bodies) {
            CHECK(body->Velocity().x == doctest::Approx(5).epsilon(0.04));
            CHECK(Abs(body->Position().z - Round(body->Position().z) - 0.1f) < 0.15f);
            DestroyNow(body->gameObject);
        }
    }
}

TEST_CASE("long, round things roll no farther than their push takes them, and stay where they lie") {
    SmallWorld world;
    world.Box({0, -0.5f, 0}, {60, 1, 60});
    world.MeshAt({-10, 0.2f, -10}, Ground(80));
    for (Vector3 place : {Vector3{0, 0.08f, -20}, {1, 0.28f, 1}})
        for (float speed : {0.0f, 0.3f, 3.0f}) {
            CAPTURE(place.x);
            CAPTURE(speed);
            auto& collider = GameObject::Create("Bone").Add<CapsuleCollider>();
            collider.SetCapsule({}, 0.07f, 0.74f);
            collider.transform.SetPose(place, Quaternion::Euler(90, 0, 0)); // lies
            Rigidbody& body = SmallWorld::Free(collider);
            body.mass = 8;
            body.angularDrag = 1.5f;
            body.SetVelocity({speed, 0, 0});
            world.Run(25);
            CHECK(body.Velocity().Length() < 0.01f);
            CHECK(body.IsSleeping());
            CHECK(body.Position().x - place.x < 0.02f + 2 * speed);
            DestroyNow(collider.gameObject);
        }
}

TEST_CASE("a heap on uneven ground falls asleep") {
    SmallWorld world;
    world.MeshAt({}, Ground(40, [](float x, float z) {
                     float wall = Max(Max(Abs(x - 5), Abs(z - 5)) - 3, 0.0f);
                     return 0.1f * std::sin(x * 4) * std::cos(z * 3) + wall * 2;
                 }));
    const Vector3 sizes[] = {
        {0.12f, 0.06f, 0.12f}, {0.3f, 0.1f, 0.3f}, {0.1f, 0.1f, 0.8f}, {0.25f, 0.2f, 0.3f}};
    std::vector<Rigidbody*> bodies;
    for (int i = 0; i < 250; ++i) {
        Vector3 place{4 + float(i % 5) * 0.45f, 0.6f + float(i / 25) * 0.4f, 4 + float(i / 5 % 5) * 0.45f};
        bodies.push_back(&SmallWorld::Free(
            world.Box(place, sizes[i % 4], Quaternion::Euler(float(i * 7), float(i * 31), 0))));
    }
    int seconds = 0;
    auto sleeps = [](Rigidbody* body) { return body->IsSleeping(); };
    for (; !std::all_of(bodies.begin(), bodies.end(), sleeps) && seconds < 60; ++seconds) world.Run(1);
    CHECK(seconds < 30);
}

TEST_CASE("things squeezed by walls come to rest, until the walls are gone") {
    SmallWorld world;
    auto inward = Cube();
    for (size_t i = 0; i < inward->indices.size(); i += 3)
        std::swap(inward->indices[i], inward->indices[i + 1]);
    inward->Changed();
    for (float width : {0.36f, 0.44f, 0.48f}) {
        CAPTURE(width);
        MeshCollider& room = world.MeshAt({}, inward);
        room.transform.SetLocalScale({width, width * 1.1f, width * 0.9f});
        room.transform.SetRotation(Quaternion::Euler(20, 20, 0));
        Rigidbody& ball = SmallWorld::Free(world.Ball({0.02f, 0, 0.01f}, 0.25f));
        world.Run(10);
        CHECK(ball.IsSleeping());
        DestroyNow(room.gameObject);
        world.Run(1);
        CHECK(ball.Position().y < -1);
        DestroyNow(ball.gameObject);
    }
}

TEST_CASE("a resting body wakes when its ground disappears") {
    SmallWorld world;
    auto& ground = world.Box({0, -0.5f, 0}, {5, 1, 5});
    Rigidbody& body = SmallWorld::Free(world.Box({0, 0.2f, 0}, {0.4f, 0.4f, 0.4f}));
    world.Run(4);
    REQUIRE(body.IsSleeping());
    Destroy(ground.gameObject);
    world.Run(0.5);
    CHECK(body.Position().y < -0.5f);
}

TEST_CASE("pushes act in the next step, each by its own rule") {
    SmallWorld world;
    struct {
        ForceMode mode;
        float speed; // after one step, for 4 kg pushed by 8
    } cases[] = {{ForceMode::Force, 0.04f},
                 {ForceMode::Impulse, 2},
                 {ForceMode::Acceleration, 0.16f},
                 {ForceMode::VelocityChange, 8}};
    for (auto& c : cases) {
        CAPTURE(int(c.mode));
        Rigidbody& body = SmallWorld::Free(world.Ball({}, 0.5f));
        body.mass = 4;
        body.useGravity = false;
        body.angularDrag = 0;
        body.AddForce({8, 0, 0}, c.mode);
        body.AddTorque({0, 8, 0}, c.mode);
        CHECK(body.Velocity() == Vector3());
        body.SetVelocity({0, 3, 0});
        world.Run(0.02);
        CHECK(body.Velocity().x == doctest::Approx(c.speed));
        CHECK(body.Velocity().y == doctest::Approx(3));
        bool byMass = c.mode == ForceMode::Force || c.mode == ForceMode::Impulse;
        CHECK(body.AngularVelocity().y == doctest::Approx(byMass ? c.speed / (0.4 * 0.25) : c.speed));
        DestroyNow(body.gameObject);
    }
}

TEST_CASE("an explosion pushes away, more weakly with distance, and up on request") {
    SmallWorld world;
    auto speed = [&](Vector3 place, float upward) {
        Rigidbody& body = SmallWorld::Free(world.Ball(place, 0.5f));
        body.useGravity = false;
        body.AddExplosion(10, {}, 5, upward, ForceMode::VelocityChange);
        world.Run(0.02);
        Vector3 velocity = body.Velocity();
        DestroyNow(body.gameObject);
        return velocity;
    };
    CHECK(speed({1.5f, 0, 0}, 0).x == doctest::Approx(8));
    CHECK(speed({3, 0, 0}, 0).x == doctest::Approx(5));
    CHECK(speed({0, 0, 6}, 0) == Vector3());
    CHECK(speed({2, 0, 0}, 2).y > 3);
}

TEST_CASE("a body's child colliders are part of it, and stop moving when they are taken away") {
    SmallWorld world;
    Rigidbody& body = GameObject::Create("Cart").Add<Rigidbody>();
    body.useGravity = false;
    auto& left = world.Box({-1, 0, 0}, {1, 1, 1});
    auto& right = world.Box({1, 0, 0}, {1, 1, 1});
    left.transform.SetParent(&body.transform);
    right.transform.SetParent(&body.transform);
    CHECK(left.Body() == &body);
    CHECK(body.CenterOfMass() == Vector3());
    body.SetVelocity({0, 0, 5});
    world.Run(0.2);
    CHECK(right.GetBounds().Center().z == doctest::Approx(1).epsilon(0.01));

    right.transform.SetParent(nullptr);
    CHECK(!right.Body());
    CHECK(body.CenterOfMass().x == doctest::Approx(-1));
    world.Run(0.2);
    CHECK(right.transform.Position().z == doctest::Approx(1).epsilon(0.01));
    CHECK(left.transform.Position().z == doctest::Approx(2).epsilon(0.01));
}

TEST_CASE("a kinematic body stays, pushes things out of its way, and flies on when released") {
    SmallWorld world;
    Rigidbody& pusher = SmallWorld::Free(world.Box({}, {1, 1, 1}));
    pusher.SetKinematic(true);
    Rigidbody& pushed = SmallWorld::Free(world.Ball({1.2f, 0, 0}, 0.5f));
    pushed.useGravity = false;
    world.Run(0.2);
    CHECK(pusher.Position() == Vector3());
    for (int i = 1; i <= 10; ++i) {
        pusher.MoveTo({float(i) * 0.1f, 0, 0}, {});
        world.Run(0.02);
        CHECK(pusher.Velocity().x == doctest::Approx(5));
    }
    CHECK(pushed.Velocity().x > 4.5f);

    // A slow machine pushes no harder.
    pushed.Teleport({2.02f, 0, 0}, {});
    pushed.SetVelocity({});
    for (int i = 1; i <= 3; ++i) {
        pusher.transform.SetPosition({1 + float(i) * 0.2f, 0, 0});
        world.peer.Frame(0.1);
    }
    CHECK(pushed.Velocity().x > 1);
    CHECK(pushed.Velocity().x < 2.5f);

    pusher.SetFollowing(true);
    pusher.SetKinematic(false);
    CHECK(pusher.IsKinematic()); // until this peer moves it
    pusher.SetFollowing(false);
    world.Run(0.5);
    CHECK(pusher.Position().y < -1);
}

TEST_CASE("a body with a parent moves on its own, but comes along when code moves the parent") {
    SmallWorld world;
    world.Box({0, -0.5f, 0}, {50, 1, 50});
    for (bool interpolate : {false, true}) {
        CAPTURE(interpolate);
        Rigidbody& upper = SmallWorld::Free(world.Ball({0, 2, 0}, 0.2f));
        Rigidbody& lower = SmallWorld::Free(world.Ball({1, 0.2f, 0}, 0.2f));
        Rigidbody& held = SmallWorld::Free(world.Ball({-1, 2, 0}, 0.2f));
        lower.transform.SetParent(&upper.transform);
        held.transform.SetParent(&upper.transform);
        held.SetKinematic(true);
        upper.interpolate = interpolate;
        for (int i = 0; i < 40; ++i) world.peer.Frame(0.0127);
        CHECK(upper.Position().y < 1.5f);
        CHECK(lower.Position().y == doctest::Approx(0.2).epsilon(0.02));
        CHECK(lower.transform.Position().y == doctest::Approx(0.2).epsilon(0.02));
        CHECK(held.Position().y == doctest::Approx(held.transform.Position().y));
        CHECK(held.Position().y < 1.5f);
        Vector3 before = lower.Position();
        upper.transform.SetPosition(upper.transform.Position() + Vector3{0, 5, 0});
        CHECK(lower.Position().y == doctest::Approx(before.y + 5));
        DestroyNow(upper.gameObject);
    }
}

TEST_CASE("a fast continuous body stops at a thin wall, even if its own mesh turned convex in flight") {
    SmallWorld world;
    world.Box({10, 0, 0}, {0.05f, 5, 5});
    for (bool mesh : {false, true}) {
        Collider& collider = mesh ? static_cast<Collider&>(world.MeshAt({}, Cube())) : world.Ball({}, 0.2f);
        Rigidbody& body = SmallWorld::Free(collider);
        body.useGravity = false;
        body.continuous = true;
        body.SetVelocity({100, 0, 0});
        world.Run(0.04);
        if (mesh) static_cast<MeshCollider&>(collider).SetConvex(true);
        world.Run(0.4);
        CHECK(body.Position().x < 10);
        DestroyNow(body.gameObject);
    }
}

TEST_CASE("fast continuous bodies of any shape come to rest on a thin floor") {
    SmallWorld world;
    world.Box({0, 0, 0}, {50, 0.1f, 50});
    auto spike = std::make_shared<Mesh>();
    spike->positions = {{0, 0.15f, 0}, {0.1f, -0.05f, 0}, {-0.05f, -0.05f, 0.1f}, {-0.05f, -0.05f, -0.1f}};
    spike->indices = {0, 2, 1, 0, 3, 2, 0, 1, 3, 1, 2, 3};
    spike->Changed();
    std::vector<Rigidbody*> bodies;
    for (int i = 0; i < 40; ++i) {
        Rigidbody& body = SmallWorld::Free(world.MeshAt({float(i % 8), 3, float(i / 8)}, spike, true));
        body.transform.SetRotation(Quaternion::Euler(float(i * 47), float(i * 31), float(i * 83)));
        body.continuous = true;
        body.SetVelocity({1, -12, 0});
        bodies.push_back(&body);
    }
    world.Run(2);
    for (Rigidbody* body : bodies) {
        CHECK(body->Position().y > 0.05f);
        CHECK(body->Position().y < 0.3f);
    }
}

TEST_CASE("frozen axes, limits and surfaces work") {
    SmallWorld world;
    world.Box({0, -0.5f, 0}, {50, 1, 50});
    Rigidbody& upright = SmallWorld::Free(world.Box({0, 0.5f, 0}, {0.2f, 1, 0.2f}));
    upright.freezeRotation = {1, 0, 1};
    upright.freezePosition = {0, 0, 1};
    upright.AddForceAt({3, 0, 3}, {0, 1, 0}, ForceMode::VelocityChange);
    Rigidbody& fast = SmallWorld::Free(world.Ball({0, 20, 0}, 0.2f));
    fast.maxSpeed = 2;
    Rigidbody& ghost = SmallWorld::Free(world.Ball({5, 1, 0}, 0.2f));
    ghost.detectCollisions = false;

    auto slide = [&](float friction, Collider::Combine rule) {
        auto& box = world.Box({0, 0.25f, 10}, {0.5f, 0.5f, 0.5f});
        box.friction = friction;
        box.frictionCombine = rule;
        Rigidbody& body = SmallWorld::Free(box);
        body.SetVelocity({4, 0, 0});
        world.Run(1);
        float way = body.Position().x;
        DestroyNow(body.gameObject);
        return way;
    };
    float rough = slide(0.6f, Collider::Combine::Average), ice = slide(0, Collider::Combine::Minimum);
    CHECK(rough == doctest::Approx(16 / (2 * 0.6 * 9.81)).epsilon(0.1));
    CHECK(ice == doctest::Approx(4).epsilon(0.03));

    CHECK(upright.transform.Up().y > 0.999f);
    CHECK(Abs(upright.Position().z) < 0.001f);
    CHECK(upright.Position().x > 0.1f);
    CHECK(fast.Velocity().Length() <= 2.001f);
    CHECK(ghost.Position().y < -5);
}

TEST_CASE("colliders that ignore each other pass through, and so do those on layers that don't touch") {
    SmallWorld world;
    auto& ground = world.Box({0, -0.5f, 0}, {50, 1, 50});
    auto &ghost = world.Ball({0, 0.3f, 0}, 0.2f), &solid = world.Ball({2, 0.3f, 0}, 0.2f);
    SmallWorld::Free(ghost), SmallWorld::Free(solid);
    Physics::IgnoreCollision(ghost, ground);
    CHECK(Physics::IsIgnored(ground, ghost));
    world.Run(1);
    CHECK(ghost.transform.Position().y < -1);
    CHECK(solid.transform.Position().y > 0.1f);
    Physics::IgnoreCollision(solid, ground);
    world.Run(1);
    CHECK(solid.transform.Position().y < -1);
}

TEST_CASE("the same start gives the same end, on every thread") {
    auto run = [](std::vector<Vector3>& ends) {
        SmallWorld world;
        world.Box({0, -0.5f, 0}, {50, 1, 50});
        std::vector<Rigidbody*> bodies;
        for (int i = 0; i < 60; ++i) {
            Vector3 place{float(i % 3) * 0.3f, 0.5f + float(i) * 0.4f, float(i % 2) * 0.2f};
            Collider& collider = i % 2 ? static_cast<Collider&>(world.Box(place, {0.4f, 0.3f, 0.5f}))
                                       : world.Ball(place, 0.2f);
            bodies.push_back(&SmallWorld::Free(collider));
        }
        world.Run(3);
        for (Rigidbody* body : bodies) ends.push_back(body->Position());
    };
    std::vector<std::vector<Vector3>> ends(4);
    std::vector<std::thread> threads;
    for (auto& each : ends) threads.emplace_back(run, std::ref(each));
    for (auto& thread : threads) thread.join();
    for (auto& each : ends) CHECK(each == ends[0]);
}
