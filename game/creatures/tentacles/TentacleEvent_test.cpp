#include "game/creatures/tentacles/TentacleEvent.h"

#include "game/creatures/tentacles/Tentacle.h"
#include "game/creatures/tentacles/TentacleTargetWander.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/player/Player.h"
#include "game/services/testing/Earned.h"

namespace {
// Where the arms are on this peer
std::vector<Vector3> Places(PlayingMember& member) {
    return member.Do([] {
        std::vector<Vector3> places;
        if (auto* event = GameObject::Find<TentacleEvent>())
            for (const Ref<Tentacle>& arm : event->Arms()) places.push_back(arm->transform.Position());
        return places;
    });
}
float ThickestRoot(PlayingMember& member) { // 1 is as thick as in the template
    return member.Do([] {
        float thickest = 0;
        for (const Tentacle* arm : GameObject::FindAll<Tentacle>())
            thickest = Max(thickest, arm->transform.FindChild("Joint1")->LocalScale().x);
        return thickest;
    });
}
int CountArms(PlayingMember& member) {
    return member.Do([] { return int(GameObject::FindAll<Tentacle>().size()); });
}
}

TEST_CASE("arms seize anyone who comes near, swallow them, and spit them out elsewhere" *
          doctest::test_suite("tentacles")) {
    DugEgg egg;
    auto& [crew, host, guest] = egg;
    auto isLimp = [&] { return guest.Body()->IsRagdolled(); };
    auto depth = [&] { // of the guest, as its own peer knows it
        return guest.Do([&] { return Distance(guest.Body()->WorldPosition(), DugEgg::Middle); });
    };
    Vector3 hole, away;
    auto comeNear = [&] { // to the lowest arm, until it has somebody
        std::vector<Vector3> places = Places(host);
        hole =
            *std::min_element(places.begin(), places.end(), [](Vector3 a, Vector3 b) { return a.y < b.y; });
        away = hole.Flat().Normalized();
        guest.Stand(away * 5, hole);
        crew.RunUntil(isLimp, 8);
    };

    std::string earned;
    HearEarned(guest, earned);
    egg.Begin<TentacleEvent>();
    crew.RunUntil([&] { return !Places(guest).empty(); }, 5);
    CHECK(ThickestRoot(guest) < 0.01f); // or it would stick out on the egg's far side
    crew.Run(2.6);
    CHECK(ThickestRoot(guest) > 0.9f);
    CHECK(Places(host).size() >= 2);
    CHECK(Places(guest) == Places(host));
    PlayingMember& late = crew.Join(DugEgg::BadLine);
    crew.RunUntil([&] { return late.HasWorld() && !Places(late).empty(); }, 60);
    CHECK(Places(late) == Places(host));
    crew.Leave(late);

    comeNear();
    float farthest = 0; // other peers must see the arm hold the victim too, and pull it into the hole
    for (int i = 0; i < 40; ++i) {
        crew.Run(0.05);
        if (i == 14) TakePicture(crew, host, "tentacle-hold", away * 14 + Vector3(0, 3, 0), hole);
        if (i == 14) TakePicture(crew, guest, "tentacle-held");
        float nearest = 99;
        host.Do([&] {
            for (Tentacle* arm : GameObject::FindAll<Tentacle>())
                nearest = Min(nearest, Distance(arm->Tip().transform.Position(),
                                                host.Body(1)->GrabAnchor().Position()));
        });
        if (i >= 4) farthest = Max(farthest, nearest);
    }
    CHECK(farthest < 1.3f);
    crew.RunUntil([&] { return depth() < 4.5f; }, 4);
    crew.RunUntil([&] { return depth() > 7; }, 20); // out of another hole, and down from the egg
    crew.RunUntil([&] { return !isLimp(); }, 12);
    CHECK(earned == "SWALLOWED ");
    crew.RunUntil([&] { return CountArms(guest) + CountArms(host) == 0; }, 30);

    // Nobody stays inside if it ends early.
    crew.Run(4);
    egg.Begin<TentacleEvent>();
    crew.Run(3.5);
    comeNear();
    crew.RunUntil([&] { return depth() < 4.5f; }, 4);
    host.Do([] { EventDirector::Instance()->ServerEndAll("the test", false); });
    crew.RunUntil([&] { return !isLimp(); }, 6);
    CHECK(depth() > 5);
    crew.RunUntil([&] { return CountArms(guest) + CountArms(host) == 0; }, 5);
}

TEST_CASE("an arm doesn't drag a player it holds through the floor" * doctest::test_suite("tentacles")) {
    constexpr float Pit = -1.5f;
    DugEgg egg;
    egg.Begin<TentacleEvent>();
    egg.crew.Run(2.6);
    Tentacle& arm = *egg.guest.Do([] {
        return std::ranges::min(GameObject::FindAll<Tentacle>(), {},
                                [](const Tentacle* each) { return each->transform.Position().y; });
    });
    egg.guest.Do([&] {
        arm.target->Get<TentacleTargetWander>()->SetEnabled(false);
        arm.target->transform.SetPosition(arm.transform.Position().Flat() - Vector3{0, 5, 0});
        arm.SetGrabTarget(nullptr, true);
    });
    egg.crew.Run(1);
    CHECK(egg.guest.Do([&] { return arm.Tip().transform.Position().y; }) > Pit + 0.9f);
}
