#include "engine/physics/Testing.h"
#include "engine/physics/joints/ConfigurableJoint.h"
#include "engine/physics/joints/FixedJoint.h"
#include "engine/physics/joints/HingeJoint.h"

#include <doctest/doctest.h>

namespace {
Rigidbody& Bar(SmallWorld& world, Vector3 place) {
    return SmallWorld::Free(world.Box(place, {1, 0.2f, 0.2f}));
}
}

TEST_CASE("fixed bodies hang together, and fall when the joint goes") {
    SmallWorld world;
    Rigidbody* last = nullptr;
    for (int i = 0; i < 4; ++i) {
        Rigidbody& bar = Bar(world, {float(i), 0, 0});
        auto& joint = bar.gameObject.Add<FixedJoint>();
        joint.anchor = {-0.5f, 0, 0};
        joint.connected = last;
        last = &bar;
    }
    world.Run(3);
    CHECK(last->Position().y > -0.25f);
    Destroy(last->gameObject.Get<FixedJoint>());
    world.Run(1);
    CHECK(last->Position().y < -3);
}

TEST_CASE("a hinge turns around its axis only, within its limits, and by its motor") {
    SmallWorld world;
    Rigidbody& door = Bar(world, {0.5f, 0, 0});
    auto& hinge = door.gameObject.Add<HingeJoint>();
    hinge.anchor = {-0.5f, 0, 0};
    hinge.axis = {0, 0, 1};
    hinge.useLimits = true;
    hinge.minAngle = -30;
    hinge.maxAngle = 45;
    door.AddForce({0, 0, 5}, ForceMode::VelocityChange);
    world.Run(3); // it falls to its lower limit
    CHECK(hinge.Angle() == doctest::Approx(-30).epsilon(0.03));
    CHECK(Abs(door.transform.Forward().z) > 0.999f);
    CHECK(Distance(door.transform.ToWorldPoint(hinge.anchor), {}) < 0.01f);

    hinge.motorForce = 100;
    hinge.motorSpeed = 90;
    world.Run(0.5);
    CHECK(hinge.Angle() == doctest::Approx(15).epsilon(0.1));
    world.Run(1);
    CHECK(hinge.Angle() == doctest::Approx(45).epsilon(0.03));
}

TEST_CASE("a rope of limited joints lets its ends go as far as it is long") {
    SmallWorld world;
    Rigidbody* last = nullptr;
    for (int i = 0; i < 5; ++i) {
        Rigidbody& ball = SmallWorld::Free(world.Ball({0, 0, 0.1f * float(i)}, 0.05f));
        auto& joint = ball.gameObject.Add<ConfigurableJoint>();
        joint.xMotion = joint.yMotion = joint.zMotion = JointMotion::Limited;
        joint.linearLimit = 0.5f;
        joint.findsConnectedAnchor = false;
        joint.connected = last;
        last = &ball;
    }
    world.Run(0.3);
    CHECK(last->Position().y < -0.4f); // slack: it falls
    world.Run(6);
    CHECK(last->Position().y == doctest::Approx(-2.5).epsilon(0.02));
}

TEST_CASE("a drive turns a bone to its target, strong or weak, and goes limp when it is told") {
    for (float spring : {30.0f, 300.0f, 30000.0f}) {
        CAPTURE(spring);
        SmallWorld world;
        Rigidbody& bone = Bar(world, {0.5f, 0, 0});
        auto& joint = bone.gameObject.Add<ConfigurableJoint>();
        joint.anchor = {-0.5f, 0, 0};
        joint.drive = {spring, spring / 20};
        joint.targetRotation = Quaternion::Euler(0, 40, 60);
        world.Run(3);
        float sag = 4.9f / spring * RadToDeg; // gravity pulls at the arm
        CHECK(Angle(joint.Turn(), joint.targetRotation) < sag + 1);
        CHECK(bone.AngularVelocity().Length() < 0.05f);
        joint.drive = {};
        world.Run(0.5);
        CHECK(bone.AngularVelocity().Length() > 1);
    }
}

TEST_CASE("swing and twist stop at their limits") {
    SmallWorld world;
    Rigidbody& arm = Bar(world, {0.5f, 0, 0});
    auto& joint = arm.gameObject.Add<ConfigurableJoint>();
    joint.anchor = {-0.5f, 0, 0};
    joint.xAngle = joint.yAngle = joint.zAngle = JointMotion::Limited;
    joint.minTwist = -10;
    joint.maxTwist = 20;
    joint.ySwing = 30;
    joint.zSwing = 50;
    arm.AddTorque({5, 0, 0}, ForceMode::VelocityChange);
    world.Run(3);
    CHECK(Angle(arm.transform.Right(), {1, 0, 0}) == doctest::Approx(50).epsilon(0.05)); // hangs
    arm.useGravity = false;
    for (int i = 0; i < 50; ++i) {
        arm.AddTorque({2, 5, 0});
        world.Run(0.02);
    }
    CHECK(Angle(arm.transform.Right(), {1, 0, 0}) < 52);
    Quaternion turn = joint.Turn();
    CHECK(2 * Atan2(turn.x, turn.w) * RadToDeg < 22);
}

TEST_CASE("the copy of a bent arm keeps the rest of its joints") {
    SmallWorld world;
    Rigidbody& arm = Bar(world, {0.5f, 0, 0});
    auto& hinge = arm.gameObject.Add<HingeJoint>();
    hinge.anchor = {-0.5f, 0, 0};
    hinge.axis = {0, 0, 1};
    hinge.damper = 3;
    world.Run(1);
    REQUIRE(hinge.Angle() < -20);
    auto& copy = Instantiate(hinge);
    Physics::IgnoreCollision(*arm.gameObject.Get<Collider>(), *copy.gameObject.Get<Collider>());
    CHECK(copy.Angle() == doctest::Approx(hinge.Angle()));
    world.Run(1);
    CHECK(copy.Angle() == doctest::Approx(hinge.Angle()).epsilon(0.05));
}
