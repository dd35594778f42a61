// The body that follows a moving capsule: where its feet, hands and face are.
#include "engine/objects/Assets.h"
#include "engine/physics/Testing.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/render/Texture.h"
#include "game/player/body/GroundShadow.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerFootIK.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/body/PlayerLadderLimbs.h"
#include "game/player/motor/Ladder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/services/TimelapseRender.h"

#include <doctest/doctest.h>

namespace {

struct Stage : SmallWorld {
    Collider& floor = Box({0, -5, 0}, {200, 10, 200});
    PlayerCharacter& character =
        *Instantiate(*Assets::LoadTemplate("Prefabs/PF_Player")).Get<PlayerCharacter>();
    PlayerCharacterModel& model = *character.GetModel();
    Animator& animator = *model.gameObject.Get<Animator>();
    PlayerFootIK& feet = *model.gameObject.Get<PlayerFootIK>();
    CharacterInput input;

    Stage() { character.Init(true); }
    void Go(double seconds) {
        for (int frames = int(seconds * 50 + 0.5); frames > 0; --frames) {
            character.UpdateInput(input);
            model.UpdateModel(character.GetState(), input.move, input.sprint, input.rotation, 0.02f);
            Run(0.02);
        }
    }
    Vector3 Bone(HumanBone bone) const { return animator.Bone(bone)->Position(); }
};
}

TEST_CASE("players who push against a wall don't walk on the spot") {
    for (Vector2 move : {Vector2(0, 1), Vector2(0.3f, 0.3f), Vector2(0, 0.3f)})
        for (bool crouches : {false, true}) {
            CAPTURE(move.x);
            CAPTURE(move.y);
            CAPTURE(crouches);
            Stage stage;
            stage.Box({0, 1, 1.2f}, {9, 2, 1});
            stage.Box({1.2f, 1, 0}, {1, 2, 9});
            stage.input.move = move;
            stage.input.crouch = crouches;
            stage.Go(3);
            Vector3 left = stage.Bone(HumanBone::LeftFoot);
            float farthest = 0;
            for (int i = 0; i < 20; ++i) {
                stage.Go(0.06);
                farthest = Max(farthest, Distance(stage.Bone(HumanBone::LeftFoot), left));
            }
            CHECK(farthest < 0.03f);
        }
}

TEST_CASE("players who turn back don't stop walking in between") {
    Stage stage;
    stage.input.move = {1, 0};
    stage.Go(2);
    stage.input.move = {-1, 0};
    float slowest = 1;
    for (int i = 0; i < 20; ++i) {
        stage.Go(0.02);
        slowest = Min(slowest, stage.animator.GetFloat("Speed"));
    }
    CHECK(slowest > 0.49f);
}

TEST_CASE("a resting body keeps its feet on uneven ground, and turns them in steps") {
    Stage stage;
    stage.Box({0.3f, 0.06f, 0}, {0.5f, 0.12f, 2}); // under the right foot only
    stage.Go(1);
    Vector3 left = stage.Bone(HumanBone::LeftFoot), right = stage.Bone(HumanBone::RightFoot);
    CHECK(left.y == doctest::Approx(0.09).epsilon(0.1));
    CHECK(right.y - left.y == doctest::Approx(0.12).epsilon(0.1));

    stage.input.rotation = Quaternion::Euler(0, 50, 0); // only the head follows
    stage.Go(1);
    CHECK(Distance(stage.Bone(HumanBone::LeftFoot), left) < 0.03f);
    CHECK(stage.animator.Bone(HumanBone::Head)->EulerAngles().y > 25);

    int steps = 0;
    stage.feet.LeftFootReplanted.Add(&stage.feet, [&](Vector3) { ++steps; });
    stage.feet.RightFootReplanted.Add(&stage.feet, [&](Vector3) { ++steps; });
    stage.input.rotation = Quaternion::Euler(0, 170, 0);
    stage.Go(2);
    CHECK(stage.model.transform.EulerAngles().y == doctest::Approx(140).epsilon(0.02));
    CHECK(steps >= 2);
    CHECK(Distance(stage.Bone(HumanBone::LeftFoot), left) > 0.1f);
}

TEST_CASE("hands and feet hold the rungs of a ladder, and move one after the other") {
    // The owner knows its ladder; a copy on another peer only has the stance and must find the ladder.
    for (bool isOwner : {true, false}) {
        INFO(isOwner);
        Stage stage;
        GameObject& ladder = GameObject::Create("Ladder");
        ladder.transform.SetPose({0, 3, 1}, Quaternion::Euler(0, 180, 0));
        auto& rungs = ladder.Add<BoxCollider>();
        rungs.SetBox({}, {0.6f, 6, 0.04f});
        rungs.SetTrigger(true);
        ladder.Add<Ladder>();
        stage.input.move = {0, 1};
        if (isOwner) stage.model.LadderLimbs().SetLadder(stage.character.GetLadder());
        stage.Go(1);
        REQUIRE(stage.character.GetState().stance == Stance::Ladder);

        int steps = 0;
        stage.model.LadderLimbs().LeftLadderFootStepped.Add(&stage.model, [&] { ++steps; });
        float height = stage.character.transform.Position().y, lowest = 9;
        for (int i = 0; i < 20; ++i) {
            stage.Go(0.04);
            for (HumanBone hand : {HumanBone::LeftHand, HumanBone::RightHand})
                lowest = Min(lowest, stage.Bone(hand).y - stage.character.transform.Position().y);
        }
        CHECK(lowest > 0.95f); // they keep up with the body
        CHECK(stage.character.transform.Position().y > height + 1.4f);
        CHECK(steps >= 2);

        stage.input.move = {};
        stage.Go(1.5);
        for (HumanBone hand : {HumanBone::LeftHand, HumanBone::RightHand}) {
            Transform& wrist = *stage.animator.Bone(hand);
            Vector3 held = wrist.ToWorldPoint(PlayerHandIK::ToHandle(PlayerHandIK::HandleRadius));
            CHECK(Abs(held.y - stage.model.LadderLimbs().SnapToRung(held.y - 0.04f)) < 0.01f);
            CHECK(held.z == doctest::Approx(1).epsilon(0.01));
            Vector3 fingers = wrist.Children()[0]->Forward(); // closed around the rung
            CHECK(fingers.y < -0.75f);
        }
        stage.character.SetRagdoll();
        stage.character.ClearRagdoll();
        stage.Go(2);
        CHECK(stage.Bone(HumanBone::LeftHand).y < 1.2f); // the hands hang down again
    }
}

TEST_CASE("a shadow is on the ground under the body, and fades as the body rises") {
    Stage stage;
    Renderer& shadow = *stage.model.gameObject.GetInChildren<GroundShadow>()->gameObject.Get<Renderer>();
    float last = 1;
    for (float height : {0.0f, 0.8f, 3.0f}) {
        stage.character.SetFlyMode(true);
        stage.character.SetPosition({2, height, 1}, true);
        stage.Go(0.1);
        CHECK(shadow.forcedOff == (height > 2));
        if (shadow.forcedOff) continue;
        CHECK(Distance(shadow.transform.Position(), {2, 0, 1}) < 0.1f);
        CHECK(std::exchange(last, shadow.Overrides().GetFloat("_Strength")) >
              shadow.Overrides().GetFloat("_Strength"));
    }
}

TEST_CASE("pictures for other eyes show the player's own body completely") {
    Stage stage;
    auto fade = [&] { return stage.model.coatRenderer->Overrides().GetFloat("_FadeEnd", -1); };
    float during = -1;
    TimelapseRender::Begun().AddStatic(&during, [&](Camera&) { during = fade(); });
    RenderTexture picture(4, 4);
    TimelapseRender::Render(&GameObject::Create("Eye").Add<Camera>(), &picture);
    CHECK(during == 0);
    CHECK(fade() == -1); // as in the first-person material
}

TEST_CASE("stairs don't jolt the body, and it stops rising when they end") {
    SteadyHeight steady;
    float highest = 0, jolt = 0, last = 0, speed = 0;
    for (int frame = 0; frame < 120; ++frame) {
        float stairs = Min(float(frame / 5) * 0.25f, 1.5f);
        float shown = stairs + steady.Follow(stairs, true, 1 / 60.0f), next = (shown - last) * 60;
        jolt = Max(jolt, Abs(next - speed));
        highest = Max(highest, shown);
        last = shown, speed = next;
    }
    CHECK(highest < 1.6f);
    CHECK(jolt < 1.5f);                 // in m/s from frame to frame; the stairs alone cause 15
    steady.Follow(20, true, 1 / 60.0f); // another floor
    CHECK(Abs(steady.Follow(20, true, 1 / 60.0f)) < 0.01f);
}

TEST_CASE("how jumps and falls are animated") {
    Stage stage;
    stage.Go(0.5);
    stage.input.jump = true;
    stage.Go(0.06);
    CHECK(stage.animator.GetBool("Grounded")); // a hop isn't a fall
    stage.input.jump = false;
    stage.Go(0.14);
    CHECK(!stage.animator.GetBool("Grounded"));
    CHECK(stage.animator.GetFloat("Vertical_Speed") < 0.4f);
    stage.Go(0.4);
    CHECK(stage.animator.GetFloat("Vertical_Speed") > 0.6f);
    stage.Go(1);
    CHECK(stage.animator.GetBool("Grounded"));

    stage.input.move = {0.7071f, 0.7071f}; // a stick's diagonal becomes a full one
    stage.Go(1);
    CHECK(stage.animator.GetFloat("Move_X") == doctest::Approx(1).epsilon(0.01));
    CHECK(stage.animator.GetFloat("Speed") == doctest::Approx(0.5).epsilon(0.01));
}
