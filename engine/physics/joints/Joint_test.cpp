/*
 * Builds small worlds, lets them run for some seconds and checks where the bodies end up. Fixed,
 * hinge and configurable joints are tried alone, in chains and in a whole figure. The bounds leave
 * some room, since the solver repairs errors only gradually. A joint takes its rest in the first
 * step, so the starting poses are set before the first Run and the angles are read after it.
 */
#include "engine/physics/Testing.h"
#include "engine/physics/joints/ConfigurableJoint.h"
#include "engine/physics/joints/FixedJoint.h"
#include "engine/physics/joints/HingeJoint.h"

#include <doctest/doctest.h>

namespace {
Rigidbody& Bar(SmallWorld& world, Vector3 place) {
    // It is 1 long in x, so an anchor at x = -0.5 is its left end.
    return SmallWorld::Free(world.Box(place, {1, 0.2f, 0.2f}));
}
}

TEST_CASE("fixed bodies stick together, and fall when the joint goes") {
    SmallWorld world;
    Rigidbody* last = nullptr;
    for (int i = 0; i < 4; ++i) {
        Rigidbody& bar = Bar(world, {float(i), 0, 0});
        auto& joint = bar.gameObject.Add<FixedJoint>();
        joint.anchor = {-0.5f, 0, 0};
        // Null for the first bar, which is thus fixed to the world and carries the others.
        joint.connected = last;
        last = &bar;
    }
    world.Run(3);
    CHECK(last->Position().y > -0.25f);
    Destroy(last->gameObject.Get<FixedJoint>());
    world.Run(1);
    // A second of free fall is about 4.9.
    CHECK(last->Position().y < -3);
}

TEST_CASE("a hinge turns only around its axis, within its limits, and with its motor") {
    SmallWorld world;
    Rigidbody& door = Bar(world, {0.5f, 0, 0});
    auto& hinge = door.gameObject.Add<HingeJoint>();
    hinge.anchor = {-0.5f, 0, 0};
    hinge.axis = {0, 0, 1};
    hinge.useLimits = true;
    hinge.minAngle = -30;
    hinge.maxAngle = 45;
    // Pushes along the hinge's axis, a direction in which it must not give way.
    door.AddForce({0, 0, 5}, ForceMode::VelocityChange);
    world.Run(3); // it drops to its lower limit
    CHECK(hinge.Angle() == doctest::Approx(-30).epsilon(0.03));
    CHECK(Abs(door.transform.Forward().z) > 0.999f);
    CHECK(Distance(door.transform.ToWorldPoint(hinge.anchor), {}) < 0.01f);

    hinge.motorForce = 100;
    hinge.motorSpeed = 90;
    world.Run(0.5);
    // From -30, half a second at 90 degrees a second leads to 15. The next full second would lead
    // to 105, but the limit stops it at 45.
    CHECK(hinge.Angle() == doctest::Approx(15).epsilon(0.1));
    world.Run(1);
    CHECK(hinge.Angle() == doctest::Approx(45).epsilon(0.03));
}

TEST_CASE("a rope of limited joints lets its ends go as far apart as it is long") {
    SmallWorld world;
    Rigidbody* last = nullptr;
    for (int i = 0; i < 5; ++i) {
        Rigidbody& ball = SmallWorld::Free(world.Ball({0, 0, 0.1f * float(i)}, 0.05f));
        auto& joint = ball.gameObject.Add<ConfigurableJoint>();
        joint.xMotion = joint.yMotion = joint.zMotion = JointMotion::Limited;
        joint.linearLimit = 0.5f;
        // Leaves the connected anchors at zero, so lengths count from centre to centre and, for
        // the first ball, from the world's origin.
        joint.findsConnectedAnchor = false;
        joint.connected = last;
        last = &ball;
    }
    world.Run(0.3);
    // Free fall for 0.3 s is about 0.44, still within the 0.5 of the first joint.
    CHECK(last->Position().y < -0.4f); // slack: it falls
    world.Run(6);
    // Five joints of 0.5 each, hanging straight down.
    CHECK(last->Position().y == doctest::Approx(-2.5).epsilon(0.02));
}

TEST_CASE("a drive turns a bone to its target, weakly or strongly, and can be made to go limp") {
    for (float spring : {30.0f, 300.0f, 30000.0f}) {
        CAPTURE(spring);
        SmallWorld world;
        Rigidbody& bone = Bar(world, {0.5f, 0, 0});
        auto& joint = bone.gameObject.Add<ConfigurableJoint>();
        joint.anchor = {-0.5f, 0, 0};
        joint.drive = {spring, spring / 20};
        joint.targetRotation = Quaternion::Euler(0, 40, 60);
        world.Run(3);
        // A weight of 9.8 at an arm of 0.5 is a torque of 4.9. A spring of 30 balances it at 0.16
        // radians, about 9 degrees, and one of 300 at about 1 degree.
        float sag = 4.9f / spring * RadToDeg; // gravity pulls at the arm
        CHECK(Angle(joint.Turn(), joint.targetRotation) < sag + 1);
        CHECK(bone.AngularVelocity().Length() < 0.05f);
        // Without spring and damper the drive adds no rows, so gravity swings the bone freely.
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
        // Pushes against the twist and the y swing at once, away from where the arm hung.
        arm.AddTorque({2, 5, 0});
        world.Run(0.02);
    }
    // No point of the ellipse is farther out than its larger swing, 50 degrees; the other 2 are
    // slack.
    CHECK(Angle(arm.transform.Right(), {1, 0, 0}) < 52);
    Quaternion turn = joint.Turn();
    // The joint's axes are the body's own here, so x and w alone give the twist, which may reach
    // 20.
    CHECK(2 * Atan2(turn.x, turn.w) * RadToDeg < 22);
}

TEST_CASE("a copy of a bent arm keeps its joints' rest") {
    SmallWorld world;
    Rigidbody& arm = Bar(world, {0.5f, 0, 0});
    auto& hinge = arm.gameObject.Add<HingeJoint>();
    hinge.anchor = {-0.5f, 0, 0};
    hinge.axis = {0, 0, 1};
    hinge.damper = 3;
    world.Run(1);
    REQUIRE(hinge.Angle() < -20);
    auto& copy = Instantiate(hinge);
    // Both arms fill the same place and would push each other away.
    Physics::IgnoreCollision(*arm.gameObject.Get<Collider>(), *copy.gameObject.Get<Collider>());
    // The copy starts out bent. Had it taken that pose as its rest, its angle would be 0.
    CHECK(copy.Angle() == doctest::Approx(hinge.Angle()));
    world.Run(1);
    CHECK(copy.Angle() == doctest::Approx(hinge.Angle()).epsilon(0.05));
}

TEST_CASE("a body made of bones falls, comes to rest in one piece, and holds a pose when powered") {
    SmallWorld world;
    world.Box({0, -0.5f, 0}, {50, 1, 50});
    world.Box({0.3f, 0.2f, 0}, {0.4f, 0.4f, 0.4f}); // something to fall over
    struct Bone {
        const char* name;
        int parent;
        Vector3 from, to;
        float radius, mass;
    } bones[] = {{"hips", -1, {0, 1, 0}, {0, 1.1f, 0}, 0.13f, 12},
                 {"chest", 0, {0, 1.2f, 0}, {0, 1.4f, 0}, 0.14f, 18},
                 {"head", 1, {0, 1.6f, 0}, {0, 1.7f, 0}, 0.1f, 5},
                 {"left arm", 1, {-0.2f, 1.45f, 0}, {-0.45f, 1.45f, 0}, 0.05f, 2.5f},
                 {"left hand", 3, {-0.5f, 1.45f, 0}, {-0.75f, 1.45f, 0}, 0.04f, 1.5f},
                 {"right arm", 1, {0.2f, 1.45f, 0}, {0.45f, 1.45f, 0}, 0.05f, 2.5f},
                 {"right hand", 5, {0.5f, 1.45f, 0}, {0.75f, 1.45f, 0}, 0.04f, 1.5f},
                 {"left leg", 0, {-0.1f, 0.9f, 0}, {-0.1f, 0.55f, 0}, 0.07f, 8},
                 {"left foot", 7, {-0.1f, 0.5f, 0}, {-0.1f, 0.1f, 0}, 0.05f, 4},
                 {"right leg", 0, {0.1f, 0.9f, 0}, {0.1f, 0.55f, 0}, 0.07f, 8},
                 {"right foot", 9, {0.1f, 0.5f, 0}, {0.1f, 0.1f, 0}, 0.05f, 4}};
    std::vector<Rigidbody*> bodies;
    std::vector<ConfigurableJoint*> joints;
    for (const Bone& bone : bones) {
        // Parents come before their children in the table, so their bodies exist by now.
        Transform* parent = bone.parent < 0 ? nullptr : &bodies[size_t(bone.parent)]->transform;
        GameObject& object = GameObject::Create(bone.name, parent);
        Vector3 along = bone.to - bone.from;
        // The object's origin is the start of the bone, where the joint's default anchor lies, and
        // its y axis runs along the bone.
        object.transform.SetPose(bone.from + Vector3{0, 0.5f, 0},
                                 Quaternion::FromToRotation({0, 1, 0}, along));
        auto& capsule = object.Add<CapsuleCollider>();
        capsule.SetCapsule({0, along.Length() / 2, 0}, bone.radius, along.Length() + bone.radius);
        bodies.push_back(&object.Add<Rigidbody>());
        bodies.back()->mass = bone.mass;
        if (!parent) continue;
        auto& joint = object.Add<ConfigurableJoint>();
        joint.connected = bodies[size_t(bone.parent)];
        // The twist goes around the bone. The secondary axis has to change too, as its default is
        // also y.
        joint.axis = {0, 1, 0};
        joint.secondaryAxis = {1, 0, 0};
        joint.xAngle = joint.yAngle = joint.zAngle = JointMotion::Limited;
        joint.minTwist = -20, joint.maxTwist = 20;
        joint.ySwing = joint.zSwing = 50;
        joints.push_back(&joint);
    }
    // Makes sense only after a step, as the connected anchors are found from the rest.
    auto widestGap = [&] {
        float widest = 0;
        for (ConfigurableJoint* joint : joints)
            widest = Max(widest, Distance(joint->transform.ToWorldPoint(joint->anchor),
                                          joint->connected->transform.ToWorldPoint(joint->connectedAnchor)));
        return widest;
    };
    float widest = 0;
    // Two seconds, measured every 0.02, so that a brief stretch on impact shows up.
    for (int i = 0; i < 100; ++i) {
        world.Run(0.02);
        widest = Max(widest, widestGap());
    }
    CHECK(widest < 0.08f); // even on impact
    world.Run(6);
    CHECK(widestGap() < 0.01f);
    for (Rigidbody* body : bodies) {
        INFO(body->gameObject.name);
        CHECK(body->Velocity().Length() < 0.05f);
        CHECK(body->Position().y > 0);
        // The ground's top is at 0, and in a figure that still stood, the head would be far above
        // 0.9.
        CHECK(body->Position().y < 0.9f);
    }

    // Hung up by its hips and powered, it holds its limbs as they were at rest.
    bodies[0]->SetKinematic(true);
    // The hips were created unturned, so this gives them back their first rotation.
    bodies[0]->Teleport({0, 2, 0}, {});
    for (ConfigurableJoint* joint : joints) joint->drive = {2000, 100};
    world.Run(4);
    for (ConfigurableJoint* joint : joints) {
        INFO(joint->gameObject.name);
        // No target is set, so the limbs are compared with their rest, where Turn gives no
        // rotation; 6 degrees are left for sagging.
        CHECK(Angle(joint->Turn(), {}) < 6);
    }
    for (Rigidbody* body : bodies) CHECK(body->Velocity().Length() < 0.02f);
}
