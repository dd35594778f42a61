#include "engine/physics/character/CharacterMotor.h"

#include "engine/math/Random.h"
#include "engine/physics/character/Walker.h"

#include <doctest/doctest.h>

COMPONENT_CLASS(Walker) { type.Requires<CharacterMotor>(); }

namespace {
struct Course : SmallWorld {
    Collider& floor = Box({0, -0.5f, 0}, {100, 1, 100});
    // Walks along x for that long; returns where it ends up.
    Vector3 Walk(Walker& walker, double seconds, Vector3 wanted = {3, 0, 0}) {
        walker.wanted = wanted;
        walker.airborne = 0;
        Run(seconds);
        return walker.motor.Position();
    }
};

class Ferry : public Component, public MoverController {
    COMPONENT(Ferry, Component);

public:
    Vector3 speed;
    float turn = 0; // degrees a second
    bool fails = false;
    void Awake() override { gameObject.Get<Mover>()->controller = this; }
    void UpdateMovement(Vector3& position, Quaternion& rotation, float deltaTime) override {
        if (fails) throw std::runtime_error("no fuel");
        position += speed * deltaTime;
        rotation = Quaternion::Euler(0, turn * deltaTime, 0) * rotation;
    }
};
COMPONENT_CLASS(Ferry) { type.Requires<Mover>(); }
}

TEST_CASE("a character lands, stands still, and its controller is called in order") {
    Course course;
    Walker& walker = Walker::Create({0, 1, 0});
    course.Run(1);
    CHECK(walker.calls == std::vector<std::string>{"before", "grounding", "rotation", "velocity", "after"});
    CHECK(walker.motor.Ground().isStable);
    CHECK(walker.motor.Ground().collider == &course.floor);
    Vector3 place = walker.motor.Position();
    CHECK(Abs(place.y) < 0.004f);
    course.Run(1);
    CHECK(walker.motor.Position() == place);

    walker.jump = 5;
    course.Run(0.3);
    CHECK(walker.motor.Position().y > 0.9f);
    CHECK(!walker.motor.Ground().foundAny);
    course.Run(1);
    CHECK(walker.motor.Ground().isStable);
}

TEST_CASE("what a character can climb") {
    struct {
        const char* what;
        float step, slope; // height of each of ten steps, or degrees
        bool climbs;
    } cases[] = {{"low steps", 0.15f, 0, true},       {"high steps", 0.35f, 0, true},
                 {"too high steps", 0.45f, 0, false}, {"a ramp", 0, 30, true},
                 {"a steep ramp", 0, 58, true},       {"too steep a ramp", 0, 62, false}};
    for (auto& c : cases) {
        INFO(std::string(c.what));
        Course course;
        if (c.step > 0)
            for (int i = 0; i < 10; ++i)
                course.Box({2 + float(i) * 0.4f + 5, float(i + 1) * c.step - 5, 0}, {10, 10, 4});
        else
            course.Box({2 + 5 * Cos(c.slope * DegToRad) + 0.5f * Sin(c.slope * DegToRad),
                        5 * Sin(c.slope * DegToRad) - 0.5f * Cos(c.slope * DegToRad), 0},
                       {10, 1, 4}, Quaternion::Euler(0, 0, c.slope));
        Walker& walker = Walker::Create({0, 0.01f, 0});
        Vector3 top = course.Walk(walker, 2);
        if (!c.climbs) {
            CHECK(top.y < 0.1f);
            CHECK(top.x < 2.2f);
            continue;
        }
        float height = c.step > 0 ? c.step * 9 : Sin(c.slope * DegToRad) * 3;
        CHECK(top.y > height);
        CHECK(walker.airborne <= 2);
        // And back down, without a hop.
        Vector3 bottom = course.Walk(walker, 2.5, {-3, 0, 0});
        CHECK(bottom.y < 0.01f);
        CHECK(walker.airborne == 0);
    }
}

TEST_CASE("walls, corners and ceilings stop a character, and it slides along them") {
    Course course;
    course.Box({3, 5, 0}, {1, 10, 20}); // its face is at x = 2.5
    Walker& walker = Walker::Create({0, 0.01f, 0});
    Vector3 along = course.Walk(walker, 2, {3, 0, 1});
    CHECK(along.x == doctest::Approx(2.2).epsilon(0.005));
    CHECK(along.z == doctest::Approx(2).epsilon(0.05));
    CHECK(Abs(along.y) < 0.005f);

    course.Box({0, 5, 6}, {20, 10, 1}, Quaternion::Euler(0, 30, 0)); // a sharp corner
    Vector3 corner = course.Walk(walker, 3, {3, 0, 3});
    Vector3 still = course.Walk(walker, 1, {3, 0, 3});
    CHECK(Distance(corner, still) < 0.01f);
    CHECK(
        !Physics::CheckCapsule(still + Vector3{0, 0.35f, 0}, still + Vector3{0, 1.5f, 0}, 0.29f, ~(1u << 7)));

    Walker& tall = Walker::Create({-10, 0.01f, -20});
    auto& beam = course.Box({-8, 2.2f, -20}, {1, 1, 2}); // leaves 1.7
    CHECK(course.Walk(tall, 2).x < -8.7f);
    beam.transform.SetPosition({-8, 2.35f, -20}); // leaves 1.85
    CHECK(course.Walk(tall, 2).x > -5);
    tall.jump = 20;
    course.Walk(tall, 1, {});
    CHECK(tall.motor.Ground().isStable == false);
}

TEST_CASE("a character that jumps into a corner comes down again") {
    Course course;
    course.Box({1.5f, 5, 0}, {1, 10, 10});
    course.Box({0, 5, 1.5f}, {10, 10, 1});
    Walker& walker = Walker::Create({0.65f, 2, 0.65f});
    course.Walk(walker, 1, {3, 0, 2});
    CHECK(walker.motor.Ground().isStable);
}

TEST_CASE("a mesh floor has no seams, and a character can stand in its grooves") {
    Course course;
    auto mesh = Ground(40, [](float, float z) { return z > 5 ? Abs(z - 7.5f) * 2 : 0.0f; });
    course.MeshAt({0, 10, 0}, mesh);
    Walker& walker = Walker::Create({1, 10.01f, 2});
    course.Walk(walker, 0.1);
    Vector3 from = walker.motor.Position(), to = course.Walk(walker, 2);
    CHECK(to.x - from.x == doctest::Approx(6).epsilon(0.002));
    CHECK(Abs(to.y - from.y) < 0.001f);
    CHECK(walker.airborne == 0);

    // The groove's sides rise at 63 degrees.
    Walker& stuck = Walker::Create({1, 12, 7.4f});
    course.Run(2);
    CHECK(stuck.motor.Ground().isStable);
    Vector3 end = course.Walk(stuck, 1);
    CHECK(end.x == doctest::Approx(4).epsilon(0.03));
}

TEST_CASE("a character on rough ground among rocks never gets into either") {
    SmallWorld world;
    world.MeshAt({}, Ground(120, [](float x, float z) {
                     return Sin(x * 1.7f) * Cos(z * 1.3f) + Sin(x * 5 + z * 4) * 0.15f;
                 }));
    Random random(7);
    for (int i = 0; i < 60; ++i) {
        Vector3 place{random.Float(1, 29), random.Float(-0.5f, 1.5f), random.Float(1, 29)};
        world.Box(place,
                  Vector3{0.3f, 0.3f, 0.3f} + random.InSphere() * 0.2f +
                      Vector3::One() * random.Float(0, 1.5f),
                  Quaternion::Euler(random.OnSphere() * 180));
    }
    for (Vector3 side : {Vector3{0, 0, 15}, {30, 0, 15}, {15, 0, 0}, {15, 0, 30}})
        world.Box(side, side.x == 15 ? Vector3{30, 20, 1} : Vector3{1, 20, 30});

    std::vector<Walker*> walkers;
    for (int i = 0; i < 8; ++i) walkers.push_back(&Walker::Create({float(i) * 3 + 3, 4, 15}));
    int inside = 0, below = 0, standing = 0;
    float farthest = 0;
    for (int step = 0; step < 3000; ++step) {
        for (Walker* walker : walkers) {
            if (random.Int(0, 40) == 0)
                walker->wanted = Vector3{random.Float(-1, 1), 0, random.Float(-1, 1)}.Normalized() * 4;
            if (random.Int(0, 100) == 0 && walker->motor.Ground().isStable) walker->jump = 5;
        }
        world.Run(0.02);
        for (Walker* walker : walkers) {
            Vector3 feet = walker->motor.Position();
            std::array<Collider*, 4> found;
            inside += int(
                walker->motor.CharacterOverlap(feet, {}, found, 1, Physics::Triggers::Ignore, -0.02f) > 0);
            below += !Physics::Raycast(feet + Vector3{0, 0.5f, 0}, {0, -1, 0}, 20, 1);
            standing += walker->motor.Ground().isStable;
            farthest = Max(farthest, Max(Abs(feet.x - 15), Abs(feet.z - 15)));
        }
    }
    CHECK(inside == 0);
    CHECK(below == 0);
    CHECK(standing > 3000 * 8 * 2 / 5);
    CHECK(farthest < 15);
    CHECK(farthest > 10);
}

TEST_CASE("a ledge carries a character until it is past it, and a runner flies straight off") {
    Course course;
    course.Box({0, 4, 0}, {4, 2, 4}); // ends at x = 2, y = 5
    Walker& walker = Walker::Create({1.9f, 5.01f, 0});
    course.Run(1);
    CHECK(walker.motor.Ground().isStable);
    course.Walk(walker, 0.5, {0.3f, 0, 0});
    CHECK(walker.motor.Position().y > 4.8f);
    course.Walk(walker, 2, {0.3f, 0, 0});
    CHECK(walker.motor.Position().y < 3);

    Walker& runner = Walker::Create({0, 5.01f, 0});
    course.Walk(runner, 0.5, {5, 0, 0});
    CHECK(runner.motor.Velocity().x > 4.9f);
    course.Run(0.1);
    CHECK(runner.motor.Velocity().x > 4.9f);
    CHECK(runner.motor.Velocity().y > -2.5f);
}

TEST_CASE("movers carry characters along, around and up, and give their speed to those who jump") {
    Course course;
    auto& deck = course.Box({0, 1, 0}, {6, 0.5f, 6});
    Ferry& ferry = deck.gameObject.Add<Ferry>();
    Walker& walker = Walker::Create({2, 1.3f, 0});
    course.Run(0.5);
    REQUIRE(walker.motor.Ground().isStable);
    auto& mover = *deck.gameObject.Get<Mover>();
    Rigidbody& crate = SmallWorld::Free(course.Box({-1, 1.45f, 1}, {0.4f, 0.4f, 0.4f}));

    ferry.speed = {2, 1, 0};
    course.Run(1);
    CHECK(crate.Velocity().x == doctest::Approx(2).epsilon(0.01)); // bodies ride along by friction
    CHECK(crate.Position().y == doctest::Approx(2.45).epsilon(0.01));
    CHECK(mover.Position().x == doctest::Approx(2));
    CHECK(walker.motor.Position().x == doctest::Approx(4).epsilon(0.01));
    CHECK(walker.motor.Position().y == doctest::Approx(2.25).epsilon(0.01));
    CHECK(walker.motor.Velocity().x == doctest::Approx(2).epsilon(0.01));
    CHECK(walker.motor.baseVelocity.Length() < 0.01f);

    ferry.speed = {0, -1, 0};
    ferry.turn = 90;
    course.Run(1);
    CHECK(Distance(walker.motor.Position(), {2, 1.25f, -2}) < 0.05f);
    CHECK(walker.airborne < 20);
    CHECK(walker.motor.Rotation().EulerAngles().y == doctest::Approx(90).epsilon(0.01));

    ferry.turn = 0;
    ferry.speed = {-2, 0, 0};
    course.Run(0.1);
    walker.jump = 3;
    course.Run(0.1);
    CHECK(walker.motor.Velocity().x == doctest::Approx(-2).epsilon(0.01));

    // A failing controller holds up nobody else.
    ferry.fails = true;
    walker.jump = 3;
    course.Run(0.04);
    CHECK(walker.jump == 0);

    mover.Place({50, 1, 0}, {});
    CHECK(deck.GetBounds().Center().x == doctest::Approx(50));
}

TEST_CASE("between steps a character is drawn on its way, and placing it leaves no trail") {
    Course course;
    Walker& walker = Walker::Create({0, 0.01f, 0});
    course.Walk(walker, 1);
    float x = walker.motor.Position().x;
    course.peer.Frame(0.01);
    CHECK(walker.transform.Position().x == doctest::Approx(x - 0.03).epsilon(1e-4));
    course.peer.Frame(0.01);
    CHECK(walker.transform.Position().x == doctest::Approx(x).epsilon(1e-4));
    walker.motor.Place({0, 0, 20});
    CHECK(walker.transform.Position() == Vector3{0, 0, 20});
    course.peer.Frame(0.001);
    CHECK(walker.transform.Position() == Vector3{0, 0, 20});
}

TEST_CASE("what the motor passes through, pushes and overlaps") {
    Course course;
    Walker& walker = Walker::Create({0, 0.01f, 0});
    auto& gate = course.Box({2, 1, 0}, {0.5f, 2, 5});
    std::array<Collider*, 4> found;
    auto overlaps = [&](Vector3 place, float inflation) {
        return walker.motor.CharacterOverlap(place, {}, found, walker.motor.collidableLayers,
                                             Physics::Triggers::Ignore, inflation);
    };
    CHECK(overlaps({1.4f, 0.1f, 0}, 0) == 0);
    CHECK(overlaps({1.4f, 0.1f, 0}, 0.08f) == 1);
    CHECK(overlaps({1.5f, 0.1f, 0}, 0) == 1);
    CHECK(overlaps({1.5f, 0.1f, 0}, -0.08f) == 0);

    CHECK(course.Walk(walker, 1).x < 1.5f);
    walker.passes = &gate;
    CHECK(course.Walk(walker, 1).x > 3.5f);

    for (float size : {0.6f, 0.15f}) {
        CAPTURE(size);
        Rigidbody& crate = SmallWorld::Free(
            course.Box(walker.motor.Position() + Vector3{1, size / 2, 0}, {size, size, size}));
        crate.mass = 10;
        float x = crate.Position().x;
        course.Walk(walker, 1.5);
        CHECK(crate.Position().x > x + 1.5f);
        CHECK(walker.motor.Position().x > x + 1);
        CHECK(walker.motor.Position().y < 0.01f);
        CHECK(crate.Position().y < size);
        DestroyNow(crate.gameObject);
    }

    // A character inside another one leaves sideways, instead of climbing it for ever.
    Walker& other = Walker::Create(walker.motor.Position());
    walker.wanted = {};
    course.Run(1);
    CHECK(Distance(other.motor.Position(), walker.motor.Position()) > 0.59f);
    CHECK(Max(other.motor.Position().y, walker.motor.Position().y) < 0.01f);

    // If disabled, it goes where its transform is put, and kicks nothing away there.
    Rigidbody& ball = SmallWorld::Free(course.Ball({0, 0.1f, 30.3f}, 0.1f));
    walker.motor.SetEnabled(false);
    walker.transform.SetPosition({0, 0, 30});
    course.Run(0.1);
    CHECK(Physics::CheckSphere({0, 1, 30}, 0.1f, 1u << 7));
    CHECK(ball.Velocity().Length() < 5);
    DestroyNow(ball.gameObject);
    walker.motor.SetEnabled(true);
    course.Run(0.1);
    CHECK(walker.motor.Position().z == doctest::Approx(30));
}

TEST_CASE("a character who turns on the spot wakes nothing") {
    Course course;
    Walker& walker = Walker::Create({0, 0.01f, 0});
    Rigidbody& beside = SmallWorld::Free(course.Box({0.45f, 0.1f, 0}, {0.2f, 0.2f, 0.2f}));
    course.Run(3);
    REQUIRE(beside.IsSleeping());
    for (int i = 0; i < 50; ++i) {
        walker.motor.Place(walker.motor.Position(), Quaternion::Euler(0, float(i) * 7, 0));
        course.Run(0.02);
        CHECK(beside.IsSleeping());
    }
}
