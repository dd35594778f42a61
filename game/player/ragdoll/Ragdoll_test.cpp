// Players who fall, sleep, sit and get up again, as all peers see them.
#include "engine/animation/Animator.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Camera.h"
#include "game/audio/PlaySoundOnStart.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/facility/Bed.h"
#include "game/notices/EyelidUI.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/ragdoll/NetworkRagdollSync.h"
#include "game/player/ragdoll/RagdollStateController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/PlayerOptions.h"

#include <doctest/doctest.h>

namespace {

Vector3 BodyOf(PlayingMember& member, int index) {
    ::Player* player = member.Body(index);
    return member.Do([&] { return player->WorldPosition(); });
}
bool IsLimp(PlayingMember& member, int index) {
    ::Player* player = member.Body(index);
    return member.Do([&] { return player->gameObject.Get<RagdollStateController>()->IsRagdolled(); });
}

// Standing where everyone sees it, and able to walk.
void CheckMoves(PlayerCrew& crew, PlayingMember& member, int index) {
    crew.Run(0.5);
    member.Stand({-30, 0, 5}, {-26, 1.6f, 5});
    crew.Run(0.5);
    member.Hold(Key::W);
    crew.Run(1);
    member.Release(Key::W);
    crew.Run(1);
    CHECK(BodyOf(member, index).x > -28);
    for (size_t i = 0; i < crew.Size(); ++i) {
        CHECK(!IsLimp(crew[i], index));
        CHECK(Distance(BodyOf(crew[i], index), BodyOf(member, index)) < 0.05f);
    }
}

Chair* FindChair(const char* name) {
    for (Chair* chair : GameObject::FindAll<Chair>())
        if (chair->gameObject.name == name) return chair;
    return nullptr;
}
}

TEST_CASE("over a bad connection, a fallen player lies in one place for all, and gets up there") {
    PlayerCrew crew(2);
    PlayingMember& member = crew.Join({.delay = 0.1, .loss = 0.1});
    crew.RunUntil([&] { return member.InWorld(); }, 30);
    crew.Run(1);
    member.Stand({12, 6, 3}, {8, 6, 3});
    int thuds[3] = {};
    auto listen = [&] {
        for (size_t i : {0, 1, 2})
            crew[i].Do([&] {
                const GameObject* thud = Assets::LoadTemplate("Effects/Knocks/Body");
                for (PlaySoundOnStart* sound : GameObject::FindAll<PlaySoundOnStart>())
                    thuds[i] += sound->gameObject.Template() == thud;
            });
    };
    auto hasLanded = [&] {
        listen();
        return IsLimp(crew.Host(), 2) && BodyOf(member, 2).y < -1;
    };
    crew.RunUntil(hasLanded, 3);
    for (double end = crew.Now() + 0.6; crew.Now() < end; listen()) crew.Frame();
    for (int count : thuds) CHECK(count > 0);
    auto liesAt = [&](size_t seenBy) { return Distance(BodyOf(crew[seenBy], 2), BodyOf(member, 2)) < 0.1f; };
    crew.RunUntil([&] { return liesAt(0) && liesAt(1); }, 0.5); // once it has come to rest
    REQUIRE(IsLimp(member, 2));
    Vector3 lies = BodyOf(member, 2);

    crew.RunUntil([&] { return !IsLimp(member, 2); }, 3);
    float farthest = 0;
    for (int frame = 0; frame < 60; ++frame) {
        crew.Frame();
        for (size_t i : {0, 1, 2}) farthest = Max(farthest, Distance(BodyOf(crew[i], 2), lies));
    }
    CHECK(farthest < 1.6f);
    CheckMoves(crew, member, 2);
}

TEST_CASE("of two blows to the head the longer sleep counts, and a teleport takes the body along") {
    PlayerCrew crew(2);
    crew.Run(0.5);
    ::Player& sleeper = *crew.Host().Body(1);
    int falls = 0;
    crew.Host().Do([&] {
        Player::ServerFell().AddStatic(&falls, [&](const Connection*) { ++falls; });
        sleeper.ServerKnockOut(2, {0, 0, 60}, sleeper.WorldPosition() + Vector3(0, 1.5f, 0));
        sleeper.ServerKnockOut(0.5f);
        sleeper.ServerRagdoll(0.1f); // doesn't wake sleepers
    });
    CHECK(falls == 1);
    crew.Run(1);
    CHECK(sleeper.IsAsleep());
    REQUIRE(IsLimp(crew[1], 1));
    crew.Host().Do([&] { sleeper.ServerTeleport({-8, 0, 12}, {}); });
    crew.Run(0.8);
    for (size_t i : {0, 1}) CHECK(Distance(BodyOf(crew[i], 1), {-8, 0, 12}) < 1.5f);
    crew.Run(0.5);
    CHECK(!sleeper.IsAsleep());
    CHECK(IsLimp(crew[1], 1)); // its eyes open first
    crew.Run(1.5);
    CheckMoves(crew, crew[1], 1);
}

TEST_CASE("players who fall over don't look through the floor") {
    PlayerCrew crew(1);
    PlayingMember& faller = crew.Host();
    faller.Do([] { PlayerOptions::Current().HorizontalFov = PlayerOptions::MaxFov; });
    crew.Run(0.5);
    for (float turn : {0.0f, 90.0f, 180.0f}) {
        CAPTURE(turn);
        faller.Stand({-30, 0, 2}, {-30, 1.2f, 5});
        crew.Run(0.7);
        faller.Do([&] {
            faller.Body()->ServerRagdoll(2, Quaternion::Euler(0, turn, 0) * Vector3{0, 20, 60},
                                         faller.Body()->WorldPosition() + Vector3{0, 1.4f, 0});
        });
        float lowest = 9;
        for (double end = crew.Now() + 1.8; crew.Now() < end;) {
            crew.Frame();
            lowest = Min(lowest, faller.Do([] { return Camera::Viewer()->transform.Position().y; }));
        }
        CHECK(lowest > 0.1f);
        crew.Run(3);
    }
}

TEST_CASE("a creature that holds a player carries it off and throws it, and others see it fly") {
    PlayerCrew crew(2);
    crew.Run(0.5);
    PlayingMember& victim = crew[1];
    GameObject& tip = victim.Do([]() -> GameObject& { return GameObject::Create("tip"); });
    victim.Stand({-26, 0, 5}, {-30, 1.6f, 5});
    victim.Do([&] {
        tip.transform.SetPosition({-26, 3, 5});
        Player::Local()->BeginTentacleHold(tip, false);
    });
    crew.Run(1.5);
    for (size_t i : {0, 1}) CHECK(Distance(BodyOf(crew[i], 1), {-26, 3, 5}) < 0.3f);
    victim.Do([] { Player::Local()->EndTentacleHold({-3, 2, 0}, 2); });
    crew.Run(1.5);
    for (size_t i : {0, 1}) {
        CHECK(BodyOf(crew[i], 1).x < -27.5f);
        CHECK(BodyOf(crew[i], 1).y < 0.6f);
    }
    crew.Run(1.5);
    CheckMoves(crew, victim, 1);
}

TEST_CASE("players who are hit or caught while waking up stay down until that is over") {
    PlayerCrew crew(2);
    crew.Run(0.5);
    PlayingMember& victim = crew[1];
    GameObject& tip = victim.Do([]() -> GameObject& { return GameObject::Create("tip"); });
    tip.transform.SetPosition({-30, 2, 5});
    for (bool isCaught : {false, true}) {
        CAPTURE(isCaught);
        victim.Stand({-30, 0, 5}, {-26, 1.6f, 5});
        crew.Run(0.6);
        crew.Host().Do([&] { crew.Host().Body(1)->ServerKnockOut(1); });
        crew.Run(1.3);
        REQUIRE(!victim.Body()->IsAsleep());
        REQUIRE(IsLimp(victim, 1));
        if (isCaught)
            victim.Do([&] { Player::Local()->BeginTentacleHold(tip, false); });
        else
            crew.Host().Do([&] { crew.Host().Body(1)->ServerRagdoll(4); });
        crew.Run(3.5);
        CHECK(IsLimp(victim, 1));
        CHECK(!victim.Do([] { return EyelidUI::Instance()->IsClosed(); }));
        if (isCaught) victim.Do([] { Player::Local()->EndTentacleHold({}, 0.5f); });
        crew.Run(1.5);
        CheckMoves(crew, victim, 1);
    }
}

TEST_CASE("new crew members wake up in their rooms") {
    PlayingMember::beginsAsleep = true;
    PlayerCrew crew(1);
    PlayingMember::beginsAsleep = false;
    crew.Run(0.5);
    Vector3 bedside = BodyOf(crew.Host(), 0);
    CHECK(IsLimp(crew.Host(), 0));
    CHECK(crew.Host().Do([] { return EyelidUI::Instance()->IsClosed(); }));
    crew.Run(1.8); // the eyes open before it gets up
    CHECK(IsLimp(crew.Host(), 0));
    CHECK(!crew.Host().Do([] { return EyelidUI::Instance()->IsClosed(); }));
    crew.Run(2.2);
    CHECK(Distance(BodyOf(crew.Host(), 0), bedside) < 2);
    CheckMoves(crew, crew.Host(), 0);
}

TEST_CASE("players who go to bed lie on it, head on the pillow, wherever they were") {
    PlayerCrew crew(2);
    PlayingMember& sleeper = crew[1];
    crew.Host().BeginShift();
    crew.Run(1);
    crew.Host().Do([] { BreakManager::Clock()->SetTime(20, 0); });
    const Transform& bed = *sleeper.Do([] { return Bed::GetForPlayer(1)->SleepPoint(); });
    for (float along : {-0.6f, 0.6f}) {
        CAPTURE(along);
        sleeper.Stand({bed.Position().x + along, 0, bed.Position().z + 1.1f}, bed.Position());
        crew.Run(0.7);
        sleeper.Tap(Key::E);
        float bent = 0; // at the hips: it sits down before it lies back
        for (double end = crew.Now() + 3; crew.Now() < end;) {
            crew.Frame();
            const Animator& body = *sleeper.Body()->gameObject.GetInChildren<Animator>();
            Vector3 hips = body.Bone(HumanBone::Hips)->Position();
            bent = Max(bent, Angle(hips - body.Bone(HumanBone::Neck)->Position(),
                                   body.Bone(HumanBone::RightFoot)->Position() - hips));
        }
        CHECK(bent > 45);
        for (size_t i : {0, 1}) {
            const Animator& body = *crew[i].Body(1)->gameObject.GetInChildren<Animator>();
            auto place = [&](HumanBone bone) { return bed.ToLocalPoint(body.Bone(bone)->Position()); };
            CHECK(Distance(place(HumanBone::Head), {0, 0, 0.7f}) < 0.25f);
            for (HumanBone foot : {HumanBone::LeftFoot, HumanBone::RightFoot})
                CHECK(Distance(place(foot), {0, 0, -0.8f}) < 0.3f);
        }
        crew.Host().Do([&] { crew.Host().Body(1)->ServerWakeUp(); });
        crew.Run(3);
        CHECK(!IsLimp(crew.Host(), 1));
    }
}

TEST_CASE("of two who press at once, the first gets the chair, and a leaver's is free again") {
    PlayerCrew crew(1);
    PlayingMember& slow = crew.Join({.delay = 0.15});
    crew.RunUntil([&] { return slow.InWorld(); }, 30);
    PlayingMember& late = crew.Join({.delay = 0.02});
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(0.5);
    auto sit = [](PlayingMember& member) {
        member.Do([] { FindChair("Armchair1")->RequestEnter(*Player::Local()); });
    };
    auto sits = [&](size_t peer, int index) {
        return crew[peer].Do([&] { return crew[peer].Body(index)->CurrentStation() != nullptr; });
    };
    Vector3 chair = slow.Do([] { return FindChair("Armchair1")->SeatPoint()->Position(); });
    auto come = [&](PlayingMember& member, float aside) {
        member.Stand({chair.x + aside, 0, chair.z + 1.2f}, chair);
        crew.Run(0.7);
    };
    come(slow, -0.4f), come(late, 0.4f);
    sit(slow);
    crew.Run(0.06);
    sit(late); // whose request arrives first
    CHECK(sits(2, 2));
    crew.Run(1);
    for (size_t peer : {0, 1, 2}) {
        CHECK(sits(peer, 1));
        CHECK(!sits(peer, 2));
        Vector3 seat = crew[peer].Do([] { return FindChair("Armchair1")->SeatPoint()->Position(); });
        CHECK(Distance(BodyOf(crew[peer], 1), seat) < 0.01f);
    }
    CheckMoves(crew, late, 2);

    // A player who gets up before the server has confirmed the entry stays up.
    slow.Tap(Key::E);
    crew.Run(1);
    sit(slow);
    crew.Run(0.25);
    slow.Tap(Key::E);
    crew.Run(0.04);
    for (int i = 0; i < 40; ++i) {
        REQUIRE(!sits(1, 1));
        crew.Frame();
    }
    sit(slow);
    crew.Run(1);
    for (size_t peer : {0, 1, 2}) CHECK(sits(peer, 1));

    crew.Leave(slow);
    come(late, 0);
    sit(late);
    crew.Run(0.5);
    CHECK(crew.Host().Do([] { return FindChair("Armchair1")->Occupant() == Player::All().back(); }));
    late.Tap(Key::E);
    const Animator& body = *late.Body()->gameObject.GetInChildren<Animator>();
    float highest = 0;
    for (double end = crew.Now() + 1; crew.Now() < end;) {
        crew.Frame();
        highest = Max(highest, body.Bone(HumanBone::RightHand)->Position().y -
                                   body.Bone(HumanBone::Hips)->Position().y);
    }
    CHECK(highest < 0.1f); // players who get up don't reach for anything
    CheckMoves(crew, late, 2);
}

TEST_CASE("nonsense about a limp body isn't passed on") {
    PlayerCrew crew(2);
    crew.Run(0.5);
    ::Player& victim = *crew.Host().Body(1);
    crew.Host().Do([&] { victim.ServerKnockOut(5); });
    crew.Run(2);
    Vector3 lies = BodyOf(crew.Host(), 1);
    crew[1].Do([&] {
        for (const auto& bone : Player::Local()->gameObject.Get<RagdollStateController>()->Bones()) {
            bone->SetKinematic(true);
            bone->transform.SetPosition({0, 1e30f, 0});
        }
    });
    crew.Run(1);
    CHECK(Distance(BodyOf(crew.Host(), 1), lies) < 0.1f);
}
