// How a crew's members see each other.
#include "game/player/Player.h"

#include "engine/animation/Animator.h"
#include "engine/effects/CameraShaker.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/render/Camera.h"
#include "engine/render/Texture.h"
#include "engine/services/PlayersPlatform.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/facility/testing/Doors.h"
#include "game/player/PlayerController.h"
#include "game/player/body/JerseyTextBaker.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerNameplate.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/Ladder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/TakePicture.h"
#include "game/services/SteamManager.h"
#include "game/settings/PlayerOptions.h"

#include <doctest/doctest.h>

namespace {

Vector3 PlaceOf(PlayingMember& member, int index) {
    ::Player* body = member.Body(index);
    return member.Do([&] { return body->transform.Position(); });
}
}

TEST_CASE("others see a walk without jumps or slides, over a connection with 80 ms and losses") {
    PlayerCrew crew(1);
    PlayingMember& walker = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return walker.InWorld(); }, 30);
    crew.Run(1);
    for (size_t i : {0, 1}) crew[i].Do(&TakeDoorsOut);

    // Out of the room and across the lobby, with a stop on the way.
    const Animator& body = *crew.Host().Body(1)->gameObject.GetInChildren<Animator>();
    Vector3 start = PlaceOf(walker, 1), seen = PlaceOf(crew.Host(), 1), speed, foot, footStep;
    float roughest = 0, slide = 0, jerk = 0;
    int walking = 0;
    for (int frame = 0; frame < 200; ++frame) {
        if (frame % 100 == 0) walker.Hold(Key::W);
        if (frame % 100 == 60) walker.Release(Key::W);
        crew.Frame();
        Vector3 now = PlaceOf(crew.Host(), 1), step = (now - seen) / float(crew.frameSeconds);
        roughest = Max(roughest, Distance(step, speed));
        seen = now, speed = step;

        Vector3 next = crew.Host().Do([&] { return body.Bone(HumanBone::LeftFoot)->Position(); });
        walking = step.Length() > 3.4f ? walking + 1 : 0;
        if (walking > 5 && Max(next.y, foot.y) < 0.092f) slide = Max(slide, Distance(next, foot));
        if (frame > 0) jerk = Max(jerk, Distance(next - foot, footStep));
        footStep = frame > 0 ? next - foot : Vector3();
        foot = next;
    }
    CHECK(roughest < 2);  // in m/s from frame to frame; some losses are slightly visible
    CHECK(slide < 0.02f); // of a foot on the ground, while the body moves by 0.07
    CHECK(jerk < 0.1f);   // between a foot's movements in two frames
    crew.Run(0.5);
    CHECK(Distance(PlaceOf(walker, 1), start) > 7);
    CHECK(Distance(PlaceOf(crew.Host(), 1), PlaceOf(walker, 1)) < 0.01f);
}

TEST_CASE("others see a jump begin and end when the body does") {
    PlayerCrew crew(1);
    PlayingMember& jumper = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return jumper.InWorld(); }, 30);
    crew.Run(1);
    const ::Player& body = *crew.Host().Body(1);
    const PlayerCharacterModel& model = *body.GetCharacter()->GetModel();
    float highest = 0, apart = 0;
    for (int frame = 0; frame < 100; ++frame) {
        jumper.Hold(Key::Space, frame < 5);
        crew.Frame();
        crew.Host().Do([&] {
            highest = Max(highest, body.transform.Position().y);
            apart = Max(apart, Distance(model.GetSteadyPosition(), body.transform.Position()));
        });
    }
    CHECK(highest > 1);
    CHECK(apart < 0.25f); // even when the landing pose is lost
}

TEST_CASE("others see feet on a ladder for as long as the body is there") {
    PlayerCrew crew(1);
    PlayingMember& climber = crew.Join({.delay = 0.08});
    crew.RunUntil([&] { return climber.InWorld(); }, 30);
    climber.Do([] {
        const Ladder& ladder = *GameObject::Find<Ladder>();
        Vector3 foot = ladder.transform.Position() + ladder.FaceNormal() * 0.8f,
                inward = -ladder.FaceNormal();
        Player::Local()->GetCharacter()->SetPositionAndRotation({foot.x, 0, foot.z}, {}, true);
        Player::Local()->GetCamera()->SetEulerAngles({0, Atan2(inward.x, inward.z) * RadToDeg, 0});
    });
    crew.Run(1);
    const Animator& body = *crew.Host().Body(1)->gameObject.GetInChildren<Animator>();
    Vector3 foot, step;
    float jerk = 0;
    climber.Hold(Key::W);
    for (int frame = 0; frame < 250; ++frame) {
        crew.Frame();
        Vector3 next = crew.Host().Do([&] { return body.Bone(HumanBone::RightFoot)->Position(); });
        if (frame > 1) jerk = Max(jerk, Distance(next - foot, step));
        step = next - foot, foot = next;
    }
    CHECK(foot.y > 5);
    CHECK(jerk < 0.2f); // between a foot's movements in two frames
}

TEST_CASE("a test's player looks where they should, and each tap and click counts once") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.Run(2);
    int jumps = 0, clicks = 0;
    auto& input = me.Do([]() -> auto& { return *Player::Local()->GameplayInput(); });
    for (Vector3 place : {Vector3(-12.6f, 0.5f, 25), Vector3(-16, 2.2f, 20)}) {
        me.Stand({-12.6f, 0, 22}, place);
        crew.Run(0.3);
        me.Do([&] {
            const Transform& eyes = Camera::PlayerView()->transform;
            Vector3 way = place - eyes.Position();
            CHECK(Distance(eyes.Position() + eyes.Forward() * way.Length(), place) < 0.02f);
        });
        me.Tap(Key::Space), me.Click();
        for (int frame = 0; frame < 3; ++frame) {
            crew.Frame();
            me.Do([&] {
                jumps += input.Jump.WasPressed();
                clicks += input.LeftHandUse.WasPressed();
            });
        }
        crew.Run(1);
    }
    CHECK(jumps == 2);
    CHECK(clicks == 2);
}

TEST_CASE("a button steps to the next pocket once per press, a wheel once per notch") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.Run(1);
    auto slot = [&] { return me.Do([] { return Player::Local()->GetItemHolder()->HighlightedSlot(); }); };
    auto steps = [&](int frames) {
        int count = 0;
        for (int last = slot(); frames > 0; --frames, last = slot()) {
            crew.Frame();
            count += slot() != last;
        }
        return count;
    };
    me.Press("rightShoulder");
    CHECK(steps(20) == 1);
    me.Press("rightShoulder", false);
    crew.Frame();
    me.Press("rightShoulder"), me.Press("rightShoulder", false); // between two frames
    CHECK(steps(20) == 1);

    auto turnWheel = [&](int frames, float notches) {
        int count = 0;
        for (int frame = 0; frame < frames; ++frame) {
            me.Do([&] {
                for (auto& device : Input::Current().Devices())
                    if (device->layout.Is("Mouse")) device->Set("scroll", {0, notches});
            });
            count += steps(1);
        }
        return count;
    };
    CHECK(turnWheel(3, -1) == 3);
    CHECK(turnWheel(20, -0.125f) == 2); // a touchpad
    CHECK(turnWheel(1, 1) == 1);

    me.Do([] {
        InputAction& step = Player::Local()->GameplayInput()->ScrollStep;
        for (size_t i = 0; i < step.Bindings().size(); ++i)
            if (step.Bindings()[i].path == "<Mouse>/scroll/down") step.Override(i, "<Keyboard>/g");
    });
    me.Hold(Key::G);
    CHECK(steps(20) == 1);
}

TEST_CASE("players who run into each other aren't thrown back") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &member = crew.Join({.delay = 0.08});
    crew.RunUntil([&] { return member.InWorld(); }, 30);
    host.Stand({-26, 0, 5}, {-30, 1.6f, 5}), member.Stand({-30, 0, 5}, {-26, 1.6f, 5});
    crew.Run(0.5);
    host.Hold(Key::W), member.Hold(Key::W);
    float farthest = -30, back = 0;
    for (int frame = 0; frame < 150; ++frame) {
        crew.Frame();
        float x = PlaceOf(member, 1).x;
        farthest = Max(farthest, x);
        back = Max(back, farthest - x);
    }
    CHECK(back < 0.15f);
    CHECK(farthest > -26); // they got past each other
}

TEST_CASE("where players look and how they stand is visible to everyone, including late joiners") {
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    host.MoveMouse({300, 200}); // 30 degrees to the right and 20 up
    host.Hold(Key::LeftCtrl);   // crouching is toggled, not held
    crew.Run(0.1);
    host.Release(Key::LeftCtrl);
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(1);
    Vector3 view = host.Do([] { return Camera::PlayerView()->transform.Forward(); });
    for (PlayingMember* other : {&crew[1], &late}) {
        ::Player* body = other->Body(0);
        other->Do([&] {
            CHECK(Angle(body->ViewRotation().Forward(), view) < 1);
            CHECK(body->gameObject.Get<CapsuleCollider>()->Height() == doctest::Approx(1.1));
            CHECK(!body->IsInputReady());
            CHECK(Camera::PlayerView() == Player::Local()->ViewCamera());
            CHECK(CameraShaker::Current());
        });
    }
}

TEST_CASE("a teleport moves a player on all peers at once") {
    PlayerCrew crew(2);
    PlayingMember& member = crew[1];
    Vector3 home = PlaceOf(member, 1);
    member.Hold(Key::W);
    crew.Run(1.5);
    member.Release(Key::W);
    crew.Run(0.5);
    REQUIRE(Distance(PlaceOf(member, 1), home) > 3);

    member.Do([] { Player::Local()->Unstuck(); });
    Vector3 before = PlaceOf(crew.Host(), 1);
    for (int i = 0; i < 20; ++i) {
        crew.Frame();
        Vector3 now = PlaceOf(crew.Host(), 1);
        CHECK(std::min(Distance(now, before), Distance(now, home)) < 0.01f); // never in between
    }
    CHECK(Distance(PlaceOf(member, 1), home) < 0.01f);
    CHECK(Distance(PlaceOf(crew.Host(), 1), home) < 0.01f);
}

TEST_CASE("toggled buttons switch off by themselves") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.Run(0.5);
    const PlayerCharacter& character = *me.Do([] { return Player::Local()->GetCharacter(); });
    auto tap = [&](Key key) {
        me.Hold(key);
        crew.Run(0.1);
        me.Release(key);
        crew.Run(0.1);
    };
    me.Do([] { PlayerOptions::Current().ToggleSprintEnabled = true; });

    tap(Key::LeftShift); // ignored while standing still
    me.Hold(Key::W);
    crew.Run(0.2);
    CHECK(!character.IsSprinting());
    tap(Key::LeftShift);
    CHECK(character.IsSprinting());
    tap(Key::LeftCtrl);
    CHECK(character.GetState().stance == Stance::Crouch);
    tap(Key::LeftShift); // standing up again
    CHECK(character.GetState().stance == Stance::Stand);
    CHECK(!character.IsSprinting());
}

TEST_CASE("a character whose controller is unknown waits, and says why") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    ::Player& lost = host.Do([]() {
        GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/PF_Player"));
        NetworkServer::Spawn(object);
        return std::ref(*object.Get<::Player>());
    });
    crew.Run(11);
    CHECK(host.Logged("[PlayerDiag] remote player not initialised after 10s: controller id is 0"));
    host.Do([&] { lost.SetPlayerControllerNetId(Player::Local()->playerController->NetId()); });
    crew.Run(0.1);
    CHECK(host.Logged("[PlayerDiag] player initialised late, after 11s"));
}

TEST_CASE("everyone has their number and name on their back") {
    PlayerCrew crew(1);
    crew.Run(0.5);
    crew.Host().Do([] {
        const JerseyTextBaker& baker = *JerseyTextBaker::Instance();
        CHECK(*baker.numberText->text == "01");
        CHECK(*baker.nameText->text == "WORKER 1");
        Player::Local()->playerController->steamName = "Jörg";
        CHECK(*baker.nameText->text == "JÖRG");
    });
}

TEST_CASE("a picture from the players' platform is printed on its owner's back, and on no other") {
    struct : PlayersPlatform {
        int AvatarOf(uint64_t) override { return -1; } // it comes later
        std::optional<PlatformImage> Image(int) const override {
            PlatformImage image{64, 64, std::vector<uint8_t>(64 * 64 * 4, 255)};
            for (size_t i = 0; i < 64 * 64; ++i) // red at the top, blue at the bottom
                image.rgba[i * 4 + (i < 2048 ? 2 : 0)] = 60, image.rgba[i * 4 + 1] = 60;
            return image;
        }
    } platform;
    constexpr uint64_t Ada = 76561198000000001;
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    crew.Run(0.5);
    host.Do([&] {
        const RawImage& print = *JerseyTextBaker::Instance()->avatarQuad;
        PlayerController &ada = *host.Body(1)->playerController, &other = *Player::Local()->playerController;
        SteamManager::SetPlatform(&platform);
        ada.steamId = Ada;
        CHECK(!print.texture);
        platform.avatarLoaded.Raise(Ada, 7);
        REQUIRE(print.texture);
        CHECK(print.texture->image.At(0, 63)[0] == 255); // the top row comes last
        CHECK(print.texture->image.At(0, 0)[0] == 60);
        other.steamName = "Bea";
        CHECK(!print.texture);
        ada.steamName = "Ada";
        CHECK(print.texture);
        ada.steamId = 0;
        CHECK(!print.texture);
        ada.steamId = Ada; // known by now
        CHECK(print.texture);
    });
    crew[1].Stand({-30, 0, 5}, {-30, 1.6f, 9});
    host.Stand({-30, 0, 3.6f}, {-30, 1.3f, 5});
    crew.Run(1);
    TakePicture(crew, host, "jersey");
    host.Do([] { SteamManager::SetPlatform(nullptr); });
}

TEST_CASE("others can read a player's name above the head, unless it is too far away or lying down") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &other = crew[1];
    crew.Run(0.5);
    other.Do([] { CHECK(!Player::Local()->gameObject.GetInChildren<PlayerNameplate>()); });
    host.Do([&] { host.Body(1)->playerController->steamName = std::string(40, 'x') + "<b>"; });
    const GameObject& plate = host.Body(1)->gameObject.GetInChildren<PlayerNameplate>()->gameObject;
    host.Stand({-30, 0, 5}, {-20, 1.6f, 5});
    auto alpha = [&](Vector3 place, bool limp) {
        other.Stand(place, {-30, 1.6f, 5});
        if (limp) host.Do([&] { host.Body(1)->ServerRagdoll(2); });
        crew.Run(1);
        return plate.Get<CanvasGroup>()->alpha;
    };
    CHECK(alpha({-25, 0, 5}, false) == doctest::Approx(1));
    CHECK(*plate.GetInChildren<UiText>()->text == std::string(28, 'x'));
    CHECK(alpha({-11.5f, 0, 5}, false) == doctest::Approx(0.5).epsilon(0.1));
    CHECK(alpha({-25, 0, 5}, true) == 0);
}
