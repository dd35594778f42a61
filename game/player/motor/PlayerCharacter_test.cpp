#include "game/player/motor/PlayerCharacter.h"

#include "engine/physics/Testing.h"
#include "engine/physics/character/Mover.h"
#include "game/player/motor/Ladder.h"
#include "game/player/motor/PlayerLadder.h"

#include <bit>
#include <doctest/doctest.h>

namespace {

class Tram : public Component, public MoverController {
    COMPONENT(Tram, Component);

public:
    Vector3 speed;
    void Awake() override { gameObject.Get<Mover>()->controller = this; }
    void UpdateMovement(Vector3& position, Quaternion&, float deltaTime) override {
        position += speed * deltaTime;
    }
};
COMPONENT_CLASS(Tram) { type.Requires<Mover>(); }

// A character on a wide floor, with the input that its player would give.
struct Course : SmallWorld {
    Collider& floor = Box({0, -5, 0}, {200, 10, 200});
    PlayerCharacter& character = *[] {
        GameObject& object = GameObject::Create("Character");
        object.SetLayer(7);
        object.Add<CharacterMotor>().SetCapsule(0.3f, 1.8f, 0.9f);
        object.Add<PlayerLadder>();
        auto& made = object.Add<PlayerCharacter>();
        made.Init(true);
        return &made;
    }();
    CharacterInput input;

    void Go(double seconds) {
        for (int frames = int(seconds * 50 + 0.5); frames > 0; --frames) {
            character.UpdateInput(input);
            input.jump = false;
            Run(0.02);
        }
    }
    void Put(Vector3 position) { character.SetPositionAndRotation(position, {}, true); }
    Vector3 Position() const { return character.transform.Position(); }
    const CharacterState& State() const { return character.GetState(); }
};
}

TEST_CASE("how fast a character goes in each direction") {
    struct {
        const char* what;
        Vector2 move;
        bool sprint, crouch;
        float speed;
    } cases[] = {{"ahead", {0, 1}, false, false, 3.5f},
                 {"ahead and aside", {1, 1}, false, false, 3.5f * 0.97f},
                 {"aside", {-1, 0}, false, false, 3.5f * 0.9f},
                 {"back", {0, -1}, false, false, 3.5f * 0.75f},
                 {"slowly", {0, 0.5f}, false, false, 1.75f},
                 {"running", {0, 1}, true, false, 6},
                 {"nobody runs backwards", {0, -1}, true, false, 3.5f * 0.75f},
                 {"crouching", {0, 1}, false, true, 1.8f},
                 {"nobody runs crouching", {0, 1}, true, true, 1.8f}};
    for (const auto& each : cases) {
        INFO(std::string(each.what));
        Course course;
        course.input = {.rotation = Quaternion::Euler(30, 0, 0),
                        .move = each.move,
                        .sprint = each.sprint,
                        .crouch = each.crouch};
        course.Go(1);
        CHECK(course.State().velocity.Length() == doctest::Approx(each.speed).epsilon(0.04));
        CHECK(course.State().grounded);
    }
}

TEST_CASE("when a jump counts") {
    Course course;
    int jumps = 0;
    course.character.Jumped.Add(&course.character, [&] { ++jumps; });
    auto press = [&](double wait) {
        course.input.jump = true;
        course.Go(wait);
    };
    SUBCASE("on the ground, and higher with the button held") {
        float highest[2] = {};
        for (bool held : {false, true}) {
            course.input.jumpSustain = held;
            press(0);
            for (int i = 0; i < 50; ++i) {
                course.Go(0.02);
                highest[held] = Max(highest[held], course.Position().y);
            }
        }
        CHECK(jumps == 2);
        CHECK(highest[0] == doctest::Approx(1.07).epsilon(0.02));
        CHECK(highest[1] > 1.2f);
    }
    SUBCASE("shortly after the edge, once") {
        course.Box({0, 1, 0}, {4, 2, 4});
        for (double late : {0.06, 0.3}) {
            course.input.move = {};
            course.Put({0, 2, 1.9f});
            course.Go(0.1);
            course.input.move = {0, 1};
            while (course.State().grounded) course.Go(0.02);
            course.Go(late);
            press(0.02);
            CHECK(jumps == 1);
            press(0.02);
            CHECK(jumps == 1); // none in the air
            course.Go(1);
        }
    }
    SUBCASE("shortly before landing") {
        for (float height : {1.5f, 0.6f}) {
            course.Put({0, height, 0});
            course.Go(0.2);
            press(0.7);
            CHECK(jumps == (height < 1));
        }
    }
    SUBCASE("never after lying limp or sitting") {
        course.input.jump = true;
        course.character.UpdateInput(course.input);
        course.character.SetRagdoll();
        press(0.1);
        course.character.ClearRagdoll();
        course.Go(0.1);

        course.character.EnterStation({0, 0, 1}, {});
        press(0.5);
        course.character.ExitStation(nullptr);
        course.Go(0.1);
        CHECK(jumps == 0);
    }
}

TEST_CASE("a loose thing that tips up under a character doesn't lift it") {
    Course course;
    course.Put({0, 0.01f, 0});
    course.Go(0.1);
    SmallWorld::Free(course.Box({0, 0.13f, 0}, {0.4f, 0.24f, 0.4f})).mass = 2;
    float highest = 0;
    for (int i = 0; i < 25; ++i) {
        course.Go(0.02f);
        highest = Max(highest, course.Position().y);
    }
    CHECK(highest < 0.05f);
}

TEST_CASE("loose things carry whoever stands on them, on a lift too") {
    Course course;
    Tram& lift = GameObject::Create("Lift").Add<Tram>();
    lift.gameObject.Add<BoxCollider>().SetBox({0, -0.5f, 0}, {4, 1, 4});
    lift.transform.SetPosition({0, 5, 0});
    SmallWorld::Free(course.Box({0, 5.15f, 0}, {0.5f, 0.3f, 0.5f})).mass = 2;
    course.Put({0.05f, 5.32f, 0});
    course.Go(0.5);
    for (float speed : {1.0f, -1.0f}) {
        lift.speed.y = speed;
        course.Go(1);
        CHECK(course.Position().y > lift.transform.Position().y + 0.25f);
    }
}

TEST_CASE("whoever stands on the edge of a loose thing doesn't fall through it") {
    Course course;
    SmallWorld::Free(course.Box({0.4f, 0.15f, 5}, {0.5f, 0.3f, 0.5f})).mass = 4;
    course.Go(0.5);
    course.Put({0, 0.35f, 5});
    course.Go(1);
    CHECK(course.Position().y > 0.2f);
}

TEST_CASE("most stacks hold whoever lands hard on them") {
    int falls = 0;
    for (float aside : {0.0f, 0.05f, 0.1f, 0.15f, 0.2f})
        for (float ahead : {0.0f, 0.08f}) {
            Course course;
            for (int i = 0; i < 4; ++i) {
                Vector3 place(0, 0.126f + 0.252f * float(i), 5);
                SmallWorld::Free(course.Box(place, {0.5f, 0.25f, 0.25f})).mass = 4;
            }
            course.Put({10, 0, 0});
            course.Go(0.5);
            course.Put({aside, 3, 5 + ahead});
            course.Go(1.5);
            falls += course.Position().y < 0.1f;
        }
    CHECK(falls <= 3);
}

TEST_CASE("whoever pushes a thing on a moving floor doesn't get faster and faster") {
    Course course;
    Tram& tram = GameObject::Create("Tram").Add<Tram>();
    tram.gameObject.Add<BoxCollider>().SetBox({0, -0.5f, 0}, {4, 1, 40});
    tram.transform.SetPosition({0, 5, 0});
    tram.speed.z = 2;
    SmallWorld::Free(course.Box({0, 5.26f, 1.2f}, {0.5f, 0.5f, 0.5f})).mass = 5;
    course.Put({0, 5.01f, 0});
    course.input.move = {0, 1};
    float fastest = 0;
    for (int i = 0; i < 75; ++i) {
        course.Go(0.02);
        fastest = Max(fastest, course.State().velocity.Length());
    }
    CHECK(fastest < 3.5f + 2.1f);
}

TEST_CASE("stairs, slopes and low ceilings") {
    Course course;
    course.input.move = {0, 1};
    SUBCASE("up and down stairs at a run, without leaving them") {
        for (int i = 0; i < 12; ++i)
            course.Box({0, float(i) * 0.25f - 1, 2 + float(i) * 0.3f + 5}, {4, 2.5f, 10});
        course.input.sprint = true;
        int airborne = 0;
        for (bool down : {false, true}) {
            if (down) course.input.rotation = Quaternion::Euler(0, 180, 0);
            for (int i = 0; i < 75; ++i) {
                course.Go(0.02);
                airborne += !course.State().grounded;
            }
            CHECK(course.Position().y == doctest::Approx(down ? 0 : 3).epsilon(0.01));
        }
        CHECK(airborne == 0);

        course.Box({1.5f, 3, 5}, {1, 6, 20});
        for (float slant : {20.0f, 70.0f}) { // along a wall, pressed against it
            course.Put({0.5f, 0.01f, 0});
            course.input = {.rotation = Quaternion::Euler(0, slant, 0), .move = {0, 1}};
            course.Go(slant < 45 ? 3 : 7);
            CHECK(course.Position().y == doctest::Approx(3).epsilon(0.01));
        }
    }
    SUBCASE("slopes up to 60 degrees") {
        for (float slope : {58.0f, 62.0f}) {
            float up = slope * DegToRad;
            Collider& ramp = course.Box({0, 5 * Sin(up) - 0.5f * Cos(up), 2 + 5 * Cos(up) + 0.5f * Sin(up)},
                                        {8, 1, 10}, Quaternion::Euler(-slope, 0, 0));
            course.Put({0, 0.01f, 0});
            course.Go(2);
            CHECK((course.Position().y > 2) == (slope < 60));
            Destroy(ramp.gameObject);
            course.Go(0.1);
        }
    }
    SUBCASE("who crouches under a beam stands up behind it") {
        course.Box({0, 2.2f, 3}, {4, 2, 2}); // leaves 1.2 m between z = 2 and 4
        course.Go(1.5);
        CHECK(course.Position().z < 1.75f);
        course.input.crouch = true;
        course.Go(1);
        REQUIRE(course.Position().z > 2.2f);
        course.input.crouch = false;
        course.Go(0.1);
        CHECK(course.State().stance == Stance::Crouch);
        course.Go(1.5);
        CHECK(course.State().stance == Stance::Stand);
        CHECK(course.Position().z > 4);
    }
    SUBCASE("so does the edge of a door frame") {
        course.Box({0, 1, 3}, {8, 4, 1});
        course.Box({-0.6f, 1, 2.95f}, {0.16f, 4, 1}); // 5 cm in front of the wall
        course.input.rotation = Quaternion::Euler(0, -11, 0);
        course.Put({-0.3f, 0.01f, 1.5f});
        course.Go(2);
        Vector3 corner = course.Position();
        for (int i = 0; i < 20; ++i) {
            course.Go(0.02);
            CHECK(Distance(course.Position(), corner) < 0.001f);
        }
    }
    SUBCASE("a corner holds still who runs into it") {
        course.Box({1.3f, 1, 3}, {4, 4, 1}, Quaternion::Euler(0, 50, 0));
        course.Box({-1.3f, 1, 3}, {4, 4, 1}, Quaternion::Euler(0, -50, 0));
        course.input.sprint = true;
        course.Go(2);
        Vector3 corner = course.Position();
        course.Go(1);
        CHECK(Distance(course.Position(), corner) < 0.005f);
    }
}

TEST_CASE("a lift carries a character along, and a jump keeps the lift's speed") {
    Course course;
    Tram& tram = GameObject::Create("Tram").Add<Tram>();
    tram.gameObject.Add<BoxCollider>().SetBox({0, -0.5f, 0}, {4, 1, 4});
    tram.transform.SetPosition({0, 3, 0});
    tram.speed = {2, 0, 0};
    course.Put({0, 3, 0});
    course.Go(1);
    Vector3 seat = course.Position() - tram.transform.Position();
    course.Go(2);
    CHECK(course.State().grounded);
    CHECK(Distance(course.Position() - tram.transform.Position(), seat) < 0.01f);
    CHECK(course.State().ownVelocity.Length() < 0.01f);
    course.input.jump = true;
    course.Go(0.4);
    CHECK(!course.State().grounded);
    CHECK(course.State().velocity.x == doctest::Approx(2).epsilon(0.02));
}

TEST_CASE("ladders") {
    Course course;
    course.Box({0, 2, 12}, {8, 4, 20}); // 4 m high, with its face at z = 2
    GameObject& ladder = GameObject::Create("Ladder");
    ladder.transform.SetPose({0.2f, 2, 2}, Quaternion::Euler(0, 180, 0));
    auto& rungs = ladder.Add<BoxCollider>();
    rungs.SetBox({0, 0.25f, 0}, {0.6f, 4.5f, 0.04f});
    rungs.SetTrigger(true);
    ladder.Add<Ladder>();
    course.input.move = {0, 1};

    SUBCASE("up and over the top") {
        course.Go(1.2);
        CHECK(course.State().stance == Stance::Ladder);
        CHECK(course.Position().x == doctest::Approx(0.2).epsilon(0.06)); // in front of its middle
        CHECK(course.Position().z == doctest::Approx(2 - 0.45).epsilon(0.01));
        float height = course.Position().y;
        course.input.move = {};
        course.Go(1);
        CHECK(course.Position().y == doctest::Approx(height).epsilon(0.1)); // it is hanging there
        course.input.move = {0, 1};
        course.Go(2);
        CHECK(course.State().stance == Stance::Stand);
        CHECK(course.State().grounded);
        CHECK(course.Position().y == doctest::Approx(4).epsilon(0.01));
    }
    SUBCASE("no farther than its top when there is no floor behind it") {
        ladder.transform.SetPose({20, 2, 2}, Quaternion::Euler(0, 180, 0));
        course.Put({20, 0, 1});
        course.Go(4);
        CHECK(course.State().stance == Stance::Ladder);
        CHECK(course.Position().y == doctest::Approx(4).epsilon(0.02));
        CHECK(course.Position().z < 2);
        course.input.move = {0, -1};
        course.Go(2);
        CHECK(course.State().grounded);
    }
    SUBCASE("down to the ground, and a jump away from it") {
        course.Go(1.2);
        course.input.move = {0, -1};
        course.Go(1.5);
        CHECK(course.State().stance == Stance::Stand);
        CHECK(course.Position().z < 1);

        course.input.move = {0, 1};
        course.Go(1.2);
        REQUIRE(course.State().stance == Stance::Ladder);
        course.input.move = {};
        course.Put({0, 0, -5}); // teleporting lets go of the ladder
        course.Go(0.1);
        CHECK(course.State().stance == Stance::Stand);
        CHECK(course.State().grounded);

        for (float climbing : {0.0f, 1.0f}) {
            course.Put({0, 0, 1});
            course.input.move = {0, 1};
            course.Go(1.5);
            REQUIRE(course.State().stance == Stance::Ladder);
            course.input.move = {0, climbing};
            course.input.jump = true;
            course.Go(0.1);
            CHECK(course.State().velocity.z < -1);
            CHECK(course.State().velocity.y > 3);
            course.Go(0.1);
            CHECK(course.State().stance == Stance::Stand);
        }
    }
    SUBCASE("a seat, a flight or a fall takes one off it, and it can be climbed again") {
        for (int way = 0; way < 3; ++way) {
            course.Put({0, 0, 1});
            course.input.move = {0, 1};
            course.Go(1.2);
            REQUIRE(course.State().stance == Stance::Ladder);
            if (way == 0) course.character.EnterStation({0, 0, -3}, {});
            if (way == 1) course.character.SetFlyMode(true);
            if (way == 2) course.character.SetRagdoll();
            CHECK(!course.character.GetLadder()->IsOnLadder());
            course.input.move = {};
            course.Go(0.5);
            if (way == 0) course.character.ExitStation(nullptr);
            if (way == 1) course.character.SetFlyMode(false);
            if (way == 2) course.character.ClearRagdoll();
        }
    }
    SUBCASE("nobody grabs one in passing or crouching, or through another player") {
        course.input.crouch = true;
        course.Go(1);
        CHECK(course.State().stance == Stance::Crouch);
        course.Put({-2, 0, 1.6f});
        course.input = {.move = {1, 0}};
        for (int i = 0; i < 60; ++i) {
            course.Go(0.02);
            CHECK(course.State().stance == Stance::Stand);
        }
        for (bool runs : {true, false}) { // brushing along the wall, even with a leap
            course.Put({-2, 0, 1.6f});
            course.input = {
                .rotation = Quaternion::Euler(0, 50, 0), .move = {0, 1}, .jump = runs, .sprint = runs};
            bool climbs = false;
            for (int i = 0; i < 100; ++i) {
                course.Go(0.02);
                climbs |= course.State().stance == Stance::Ladder;
            }
            CHECK(climbs != runs);
        }
        course.Put({0.2f, 0, 0}); // into it, and past it
        course.input = {.move = {0, 1}, .sprint = true};
        course.Go(0.4);
        CHECK(course.Position().z > 1.5);
        course.input.rotation = Quaternion::Euler(0, 90, 0);
        course.Go(0.3);
        CHECK(course.State().stance == Stance::Stand);
        CHECK(course.Position().x > 1);
        course.Put({0.2f, 0, 0});
        course.input.rotation = {};
        course.Go(1);
        CHECK(course.State().stance == Stance::Ladder);
    }
}

TEST_CASE("leaving a seat leads to a spot with room and a floor, and never through a wall") {
    Course course;
    Transform& exit = GameObject::Create("Exit").transform;
    course.character.EnterStation({0, 0.5f, 0}, Quaternion::Euler(0, 90, 0));
    course.Go(0.1);
    CHECK(course.character.IsSnappingToStation());
    course.Go(0.5);
    CHECK(Distance(course.Position(), {0, 0.5f, 0}) < 0.01f);
    CHECK(!course.character.IsMotorEnabled());

    exit.SetPosition({3, 0, 0});
    course.Box({3, 1, 0}, {0.8f, 2, 6}); // there would be room behind it, too
    course.character.ExitStation(&exit);
    course.Go(0.6);
    CHECK(course.State().stance == Stance::Stand);
    CHECK(course.State().grounded);
    CHECK(course.Position().x == doctest::Approx(2.3).epsilon(0.05));

    // Not even from a closet, where there is no room next to the seat.
    for (float side : {-1.0f, 1.0f}) {
        course.Box({side * 0.9f, 1, 0}, {0.6f, 2, 2.4f});
        course.Box({0, 1, side * 0.9f}, {2.4f, 2, 0.6f});
    }
    exit.SetPosition({2.9f, 0, 0});
    course.character.EnterStation({0, 0.1f, 0}, {});
    course.Go(0.5);
    course.character.ExitStation(&exit);
    course.Go(0.6);
    CHECK(Distance(course.Position(), {}) < 0.4f);

    // Players who fall on the way out stay down.
    course.character.EnterStation({0, 0.5f, 0}, {});
    course.Go(0.5);
    course.character.ExitStation(&exit);
    course.character.SetRagdoll();
    course.Go(1);
    CHECK(course.State().stance == Stance::Ragdoll);
    course.character.ClearRagdoll();
    course.Go(0.5);
    CHECK(course.State().grounded);
}

TEST_CASE("looking up or down doesn't change which way a character walks") {
    for (float pitch : {-85.0f, 0.0f, 60.0f, 89.0f}) {
        Course course;
        course.input = {.rotation = Quaternion::Euler(pitch, 0, 0), .move = {1, 1}};
        course.Go(1);
        CHECK(course.Position().x == doctest::Approx(course.Position().z).epsilon(0.001));
        CHECK(course.State().velocity.Length() == doctest::Approx(3.5 * 0.97).epsilon(0.01));
    }
}

// Peers must agree on what a character does, so all builds must produce exactly the same path.
TEST_CASE("the same input gives the same path on every build") {
    Course course;
    for (int i = 0; i < 40; ++i) {
        float angle = float(i) * 0.7f;
        course.Box({Sin(angle) * float(i) * 0.4f, 0.1f * float(i % 5), Cos(angle) * float(i) * 0.4f},
                   {1, 0.2f + 0.1f * float(i % 7), 1.5f},
                   Quaternion::Euler(float(i % 4) * 9, float(i) * 31, 0));
    }
    uint32_t hash = 0;
    for (int i = 0; i < 1500; ++i) {
        course.input = {.rotation = Quaternion::Euler(10, float(i) * 0.9f, 0),
                        .move = {Sin(float(i) * 0.05f), 1},
                        .jump = i % 70 == 0,
                        .jumpSustain = i % 140 < 20,
                        .sprint = i % 300 > 150,
                        .crouch = i % 400 > 350};
        course.Go(0.02);
        Vector3 position = course.Position();
        for (float part : {position.x, position.y, position.z})
            hash = hash * 31 + std::bit_cast<uint32_t>(part);
    }
    CHECK(Distance(course.Position(), {}) < 40);
    CHECK(hash == 729805529);
}
