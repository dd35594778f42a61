// A crew member with a physical body stands, is pushed, falls limp and gets up.
#include "engine/animation/ragdoll/RagdollAnimator.h"
#include "engine/animation/ragdoll/RagdollSettings.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"

#include <doctest/doctest.h>

namespace {

struct Room {
    Peer peer{{}};
    Peer::Scope scope{peer};
    GameObject& crew = [&]() -> GameObject& {
        GameObject::Create("Floor").Add<BoxCollider>().SetBox({0, -0.5f, 0}, {20, 1, 20});
        return Instantiate(*Assets::LoadTemplate("Prefabs/Crew/Crew"));
    }();
    RagdollAnimator& ragdoll = *crew.GetInChildren<RagdollAnimator>();
    Animator& animator = *ragdoll.animator;

    void Run(double seconds) {
        for (int frames = int(seconds * 60 + 0.5); frames > 0; --frames) peer.Frame(1.0 / 60);
    }
    Vector3 Seen(HumanBone bone) { return animator.Bone(bone)->Position(); }
    Vector3 Animated(HumanBone bone) {
        Vector3 position;
        Quaternion rotation;
        CHECK(ragdoll.AnimatedPose(bone, position, rotation));
        return position;
    }
    Rigidbody& Body(HumanBone number) {
        for (const RagdollBone& bone : ragdoll.Bones())
            if (bone.bone == number) return *bone.body;
        throw std::runtime_error("no such body");
    }
};

// Keeps the head from following.
class StiffNeck : public Component, public BoneProfileModifier {
    COMPONENT(StiffNeck, Component);

public:
    size_t bones = 0;
    int heads = 0;
    void Initialize(std::span<const RagdollBone> all) override { bones = all.size(); }
    void Modify(BoneProfile& profile, const RagdollBone& bone, float) override {
        if (bone.bone == HumanBone::Head) profile.rotationAlpha = 1, ++heads;
    }
};
COMPONENT_CLASS(StiffNeck) {}
}

TEST_CASE("a driven body stands as it is animated, and comes back after a push") {
    Room room;
    StiffNeck& neck = room.ragdoll.gameObject.Add<StiffNeck>();
    room.Run(1);
    for (HumanBone bone : {HumanBone::Head, HumanBone::LeftHand, HumanBone::RightFoot})
        CHECK(Distance(room.Seen(bone), room.Animated(bone)) < 0.02f);
    CHECK(neck.bones == 15);
    CHECK(neck.heads == 50);

    room.Body(HumanBone::Chest).AddForce({0, 0, -120}, ForceMode::Impulse);
    float farthest = 0;
    for (int frame = 0; frame < 60; ++frame) {
        room.Run(1.0 / 60);
        farthest = Max(farthest, Distance(room.Seen(HumanBone::Head), room.Animated(HumanBone::Head)));
    }
    CHECK(farthest > 0.01f);
    CHECK(farthest < 0.4f);
    CHECK(Distance(room.Seen(HumanBone::Head), room.Animated(HumanBone::Head)) < 0.02f);

    // What is seen keeps up with a moving body.
    for (int frame = 0; frame < 30; ++frame) {
        room.crew.transform.SetPosition({0, 0, float(frame) * 0.08f});
        room.Run(1.0 / 60);
        CHECK(Distance(room.Seen(HumanBone::Hips), room.Animated(HumanBone::Hips)) < 0.02f);
    }
}

TEST_CASE("a limp body falls, lies still, and gets up again") {
    Room room;
    room.Run(0.5);
    auto strength = [&](const char* profile) {
        auto& settings = *room.ragdoll.gameObject.Get<RagdollSettings>();
        settings.powerProfile = Assets::Load<PowerProfile>(profile);
        settings.Apply();
    };
    room.ragdoll.SnapToTargetPose();
    room.ragdoll.masterBlend = 0;
    strength("Ragdolls/Crew/Limp");
    room.Run(4);
    CHECK(room.Seen(HumanBone::Head).y < 0.5f);
    CHECK(room.Seen(HumanBone::Hips).y < 0.5f);
    CHECK(room.Animated(HumanBone::Head).y > 1.4f);
    for (const RagdollBone& bone : room.ragdoll.Bones()) {
        INFO(NameOf(bone.bone));
        CHECK(bone.body->Position().y > 0);
        CHECK(bone.body->Velocity().Length() < 0.15f);
        if (bone.joint) // nothing is torn out
            CHECK(Distance(bone.body->Position(), bone.joint->connected->transform.ToWorldPoint(
                                                      bone.joint->connectedAnchor)) < 0.03f);
        CHECK(Distance(room.Seen(bone.bone), bone.body->Position()) < 0.06f);
    }

    strength("Ragdolls/Crew/Awake");
    for (int frame = 0; frame < 30; ++frame) {
        room.ragdoll.masterBlend = float(frame + 1) / 30;
        room.Run(1.0 / 60);
    }
    room.Run(0.5);
    CHECK(Distance(room.Seen(HumanBone::Head), room.Animated(HumanBone::Head)) < 0.02f);

    // A bone held by code goes exactly where the animation is.
    room.Body(HumanBone::LeftHand).SetKinematic(true);
    room.Run(0.1);
    CHECK(Distance(room.Body(HumanBone::LeftHand).Position(), room.Animated(HumanBone::LeftHand)) < 0.002f);
}
