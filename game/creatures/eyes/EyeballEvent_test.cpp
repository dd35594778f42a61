#include "game/creatures/eyes/EyeballEvent.h"

#include "game/creatures/eyes/Eyeball.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/player/Player.h"
#include "game/tools/ToolStrike.h"

namespace {
std::vector<Ref<Eyeball>> EyesOf(PlayingMember& member) {
    return member.Do([] { return GameObject::Find<EyeballEvent>()->Eyes(); });
}
int CountEyes(PlayingMember& member) {
    return member.Do([] { return int(GameObject::FindAll<Eyeball>().size()); });
}
}

TEST_CASE("eyes open for all, stare at who comes near, and shut when they are struck or healed" *
          doctest::test_suite("eyes")) {
    DugEgg egg;
    auto& [crew, host, guest] = egg;
    EyeballEvent& event = egg.Begin<EyeballEvent>();
    crew.Run(3.5);
    int count = CountEyes(host);
    CHECK(count >= 4);
    REQUIRE(CountEyes(guest) == count);
    auto eyes = EyesOf(guest);
    CHECK(guest.Do(
        [&] { return std::all_of(eyes.begin(), eyes.end(), [](auto& eye) { return eye->IsOpen(); }); }));

    Vector3 first = guest.Do([&] { return eyes[0]->transform.Position(); });
    Vector3 away = first.Flat().Normalized();
    auto isWatchedOn = [](PlayingMember& member) {
        return member.Do([&] { return std::ranges::any_of(EyesOf(member), &Eyeball::Watched); });
    };
    for (float aside = 0; aside < 360 && !isWatchedOn(host); aside += 30) { // some look sideways
        guest.Stand(Quaternion::Euler(0, aside, 0) * away * 10, first);
        crew.Run(1.5);
    }
    CHECK(isWatchedOn(host));
    CHECK(isWatchedOn(guest));
    TakePicture(crew, guest, "eye-near", first + away * 2.6f + Vector3(0, 0.2f, 0), first);
    TakePicture(crew, host, "eyes", away * 14 + Vector3(0, 3, 0), DugEgg::Middle);

    guest.Do([&] {
        RaycastHit hit;
        REQUIRE(Physics::Raycast(first + away * 2, -away, hit, 2));
        ToolStrike::ReactToContact(hit, SwingToolKind::Hammer);
    });
    crew.RunUntil([&] { return CountEyes(host) == count - 1; }, 3);
    CHECK(CountEyes(host) == count - 1);
    CHECK(CountEyes(guest) == count - 1);
    PlayingMember& late = crew.Join(DugEgg::BadLine);
    crew.RunUntil([&] { return late.HasWorld() && CountEyes(late) > 0; }, 60);
    REQUIRE(host.Do([&] { return event.IsRunning(); }));
    CHECK(CountEyes(late) == count - 1);
    crew.Leave(late);

    auto flesh = [&] { return host.Do([] { return GameObject::Find<EggTerrain>()->DensityVersion(); }); };
    int before = flesh();
    crew.RunUntil([&] { return !host.Do([&] { return event.IsRunning(); }); }, 25);
    crew.RunUntil([&] { return CountEyes(host) == 0 && CountEyes(guest) == 0; }, 12);
    CHECK(CountEyes(guest) == 0);
    CHECK(CountEyes(host) == 0);
    CHECK(flesh() > before); // their pockets have begun to heal

    // The first ones open where they are seen. Once all are driven off, it is over.
    guest.Stand(away * -13, DugEgg::Middle);
    egg.Begin<EyeballEvent>();
    crew.Run(2);
    guest.Do([&] {
        for (size_t i = 0; i < 3; ++i) CHECK(Dot(EyesOf(guest).at(i)->transform.Position(), away) < 0);
        for (const Ref<Eyeball>& eye : EyesOf(guest)) eye->Struck();
    });
    crew.RunUntil([&] { return !host.Do([&] { return event.IsRunning(); }); }, 3);
    CHECK(!host.Do([&] { return event.IsRunning(); }));
}
