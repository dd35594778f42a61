/*
 * Runs small worlds step by step and compares what a counting component was told with what should
 * have happened. The trigger tests share a room whose trigger surrounds the origin, and the last
 * test drops a ball on the ground to check contacts from both sides.
 */
#include "engine/physics/Listeners.h"
#include "engine/physics/Testing.h"

#include <doctest/doctest.h>

namespace {

// Counts what it is told.
class Ear : public Component, public TriggerListener, public ContactListener {
    COMPONENT(Ear, Component);

public:
    int enters = 0, stays = 0, exits = 0, begins = 0, contactStays = 0;
    Vector3 normal, velocity;
    // Clears the trigger counts, so each call covers only what came since the last one; the
    // contact counts keep adding up. The number of stays is left out because it depends on the
    // number of steps.
    std::string Heard() {
        std::string heard = fmt::format("{} in, {} out", enters, exits);
        if (stays) heard += ", stays";
        enters = stays = exits = 0;
        return heard;
    }

    void OnTriggerEnter(Collider&) override { ++enters; }
    void OnTriggerStay(Collider&) override { ++stays; }
    void OnTriggerExit(Collider&) override { ++exits; }
    void OnContactBegin(const Contact& contact) override {
        ++begins;
        // A reported contact has at least one point, since manifolds without any are skipped.
        normal = contact.points[0].normal;
        velocity = contact.relativeVelocity;
    }
    void OnContactStay(const Contact&) override { ++contactStays; }
};
COMPONENT_CLASS(Ear) {}

// The box is 2 wide, so it reaches 1 to each side of the origin. `ear` is created on `trigger`, so
// their order here matters.
struct Room : SmallWorld {
    Collider& trigger = Box({0, 0, 0}, {2, 2, 2});
    Ear& ear = trigger.gameObject.Add<Ear>();
    Room() { trigger.SetTrigger(true); }

    Collider& Floating(Vector3 place) {
        Collider& ball = Ball(place, 0.2f);
        // Without gravity the ball stays where a test puts it.
        Free(ball).useGravity = false;
        return ball;
    }
};
}

TEST_CASE("a trigger reports what comes, stays and goes") {
    Room room;
    room.Ball({0, 0, 0}, 0.3f); // doesn't move, so there is nothing to report
    Collider& ball = room.Floating({0, 0, 0.5f});
    room.Run(0.02);
    CHECK(room.ear.Heard() == "1 in, 0 out");
    room.Run(10);
    REQUIRE(ball.Body()->IsSleeping());
    room.ear.SetEnabled(false); // it is told all the same
    // Throws away what was counted while the ball came to rest, so the next check covers a
    // sleeping ball only.
    room.ear.Heard();
    room.Run(0.02);
    CHECK(room.ear.Heard() == "0 in, 0 out, stays");

    // doctest repeats the test from its start for each subcase, so every way of leaving begins
    // with the ball inside.
    SUBCASE("moved out") { ball.transform.SetPosition({0, 0, 3}); }
    SUBCASE("switched off") { ball.SetEnabled(false); }
    SUBCASE("its object switched off") { ball.gameObject.SetActive(false); }
    SUBCASE("no longer there for others") { ball.Body()->detectCollisions = false; }
    room.Run(0.02);
    CHECK(room.ear.Heard() == "0 in, 1 out");
}

TEST_CASE("things destroyed inside go without a notice, and ones that turn into triggers stay inside") {
    Room room;
    Collider &one = room.Floating({0, 0, 0.5f}), &two = room.Floating({0, 0, -0.5f});
    room.Run(0.04);
    room.ear.Heard();
    one.SetTrigger(true);
    Destroy(two.gameObject);
    room.Run(0.02);
    // Heard() clears the count, so the exact number has to be checked first.
    CHECK(room.ear.stays == 1);
    CHECK(room.ear.Heard() == "0 in, 0 out, stays");
}

TEST_CASE("each collider of a kinematic body counts, and a body's trigger notices unmoving things") {
    Room room;
    Rigidbody& cart = GameObject::Create("Cart").Add<Rigidbody>();
    cart.SetKinematic(true);
    for (float x : {-0.5f, 0.5f}) room.Ball({x, 0, 0}, 0.1f).transform.SetParent(&cart.transform);
    room.Run(0.02);
    CHECK(room.ear.Heard() == "2 in, 0 out");

    room.trigger.gameObject.Add<Rigidbody>().SetKinematic(true);
    // It has no body, but reaches down to 0.7 and so into the trigger, which now moves itself and
    // therefore notices it.
    room.Ball({0, 0.9f, 0}, 0.2f);
    room.Run(0.02);
    CHECK(room.ear.Heard() == "1 in, 0 out, stays");
}

TEST_CASE("a fast body triggers whatever it passes between two steps, even when code moves it") {
    Room room;
    auto& hoop = room.Box({0, 10, 0}, {1, 0.05f, 1});
    hoop.SetTrigger(true);
    Ear& ear = hoop.gameObject.Add<Ear>();

    Collider& ball = room.Floating({0, 12, 0});
    // In 0.02 this covers 1.2, so a ball 0.4 wide can skip a hoop 0.05 thick without ever
    // overlapping it.
    ball.Body()->SetVelocity({0, -60, 0});
    room.Run(0.2);
    CHECK(ear.Heard() == "1 in, 1 out");

    ball.Body()->SetFollowing(true);
    ball.Body()->Teleport({0, 12, 0}, {}); // it passes nothing
    room.Run(0.02);
    CHECK(ear.Heard() == "0 in, 0 out");
    // The places are 11.4, 10.5, 9.6 and 8.7. The ball touches the hoop at none of them, but
    // crosses it between 10.5 and 9.6.
    for (float y = 11.4f; y > 8; y -= 0.9f) {
        ball.transform.SetPosition({0, y, 0});
        room.Run(0.02);
    }
    CHECK(ear.Heard() == "1 in, 1 out");
}

TEST_CASE("contacts tell both sides how they met") {
    SmallWorld world;
    auto& ground = world.Box({0, -0.5f, 0}, {50, 1, 50});
    Ear& below = ground.gameObject.Add<Ear>();
    Collider& ball = world.Ball({0, 2, 0}, 0.2f);
    Rigidbody& body = SmallWorld::Free(ball);
    Ear& ear = body.gameObject.Add<Ear>();
    ball.bounciness = 1;
    // Maximum ranks above the ground's Average, so the ball's full bounciness applies.
    ball.bounceCombine = Collider::Combine::Maximum;
    world.Run(0.7);
    CHECK(ear.begins == 1);
    CHECK(ear.normal.y > 0.99f);
    // Falling 1.8 gives sqrt(2 * 9.81 * 1.8), about 5.9. It is positive because, seen from the
    // ball, the ground comes up.
    CHECK(ear.velocity.y == doctest::Approx(5.9).epsilon(0.05));
    CHECK(below.normal.y < -0.99f);
    CHECK(below.velocity.y == doctest::Approx(-5.9).epsilon(0.05));
    CHECK(body.Velocity().y > 4);

    ball.bounciness = 0;
    ball.bounceCombine = Collider::Combine::Minimum;
    world.Run(10);
    REQUIRE(body.IsSleeping());
    CHECK(ear.contactStays > 20);
    int stays = ear.contactStays;
    world.Run(0.1);
    // Once both sides rest, no further stays are told.
    CHECK(ear.contactStays == stays);
    // One for the bounce and one for the landing that followed it.
    CHECK(ear.begins == 2);
}
