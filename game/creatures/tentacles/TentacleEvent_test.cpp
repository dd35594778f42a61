#include "game/creatures/tentacles/TentacleEvent.h"

#include "game/creatures/tentacles/Tentacle.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/player/Player.h"

namespace {
// Where the arms stand here.
std::vector<Vector3> Places(PlayingMember& member) {
    return member.Do([] {
        std::vector<Vector3> places;
        if (auto* event = GameObject::Find<TentacleEvent>())
            for (const Ref<Tentacle>& arm : event->Arms()) places.push_back(arm->transform.Position());
        return places;
    });
}
int CountArms(PlayingMember& member) {
    return member.Do([] { return int(GameObject::FindAll<Tentacle>().size()); });
}
}

TEST_CASE("arms seize who comes near, swallow them, and spit them out elsewhere") {
    DugEgg egg;
    auto& [crew, host, guest] = egg;
    egg.Begin<TentacleEvent>();
    crew.RunUntil([&] { return !Places(guest).empty(); }, 5);
    crew.Run(2.6);
    std::vector<Vector3> places = Places(host);
    CHECK(places.size() >= 2);
    CHECK(Places(guest) == places);
    PlayingMember& late = crew.Join(DugEgg::BadLine);
    crew.RunUntil([&] { return late.HasWorld() && !Places(late).empty(); }, 60);
    CHECK(Places(late) == Places(host));
    crew.Leave(late);

    // Below the lowest hole.
    Vector3 hole =
        *std::min_element(places.begin(), places.end(), [](Vector3 a, Vector3 b) { return a.y < b.y; });
    Vector3 away = Vector3(hole.x, 0, hole.z).Normalized();
    guest.Stand(away * 6.5f, hole);
    crew.Run(0.5);
    auto isLimp = [&] { return guest.Body()->IsRagdolled(); };
    auto depth = [&] {
        return guest.Do([&] { return Distance(guest.Body()->WorldPosition(), DugEgg::Middle); });
    };
    crew.RunUntil(isLimp, 6);
    REQUIRE(isLimp());
    crew.Run(0.9);
    TakePicture(crew, host, "tentacle-hold", away * 13 + Vector3(0, 3, 0), hole);
    crew.RunUntil([&] { return depth() < 4.5f; }, 4);
    CHECK(depth() < 4.5f);
    crew.RunUntil([&] { return depth() > 7; }, 6);
    CHECK(depth() > 7);
    crew.RunUntil([&] { return !isLimp(); }, 12);
    CHECK(!isLimp());
    crew.RunUntil([&] { return CountArms(guest) == 0 && CountArms(host) == 0; }, 30);
    CHECK(CountArms(guest) == 0);
    CHECK(CountArms(host) == 0);
}
