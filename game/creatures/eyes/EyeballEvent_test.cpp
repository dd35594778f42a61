/*
 * Plays the eyeball event with a simulated crew and compares what its members see. The first test
 * follows the eyes through opening, staring, a blow, a late join and an end by time, then starts a
 * second run that ends by blows. The other two dig hollows behind a single hole and use
 * SeesAllEyes to require a free line from some head to each eye. Requests take time to act, so the
 * crew runs on between steps.
 */
#include "game/creatures/eyes/EyeballEvent.h"

#include "engine/objects/Layers.h"
#include "game/creatures/eyes/Eyeball.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/player/Player.h"
#include "game/tools/ToolStrike.h"
#include "game/tools/testing/AtTheEgg.h"

namespace {
// Returns a copy, so a caller can keep looping over it while blows change the event's own list.
std::vector<Ref<Eyeball>> EyesOf(PlayingMember& member) {
    return member.Do([] { return GameObject::Find<EyeballEvent>()->Eyes(); });
}
int CountEyes(PlayingMember& member) {
    return member.Do([] { return int(GameObject::FindAll<Eyeball>().size()); });
}

// Opens the eyes, and returns whether each is seen from one of the places.
bool SeesAllEyes(PlayerCrew& crew, PlayingMember& host, const std::vector<Vector3>& heads) {
    auto& event = *host.Do([] { return GameObject::Find<EyeballEvent>(); });
    crew.RunUntil([&] { return host.Do([&] { return event.ServerCanRun(); }); }, 10);
    REQUIRE(host.Do([&] { return EventDirector::Instance()->ServerDebugRunExclusive(event); }));
    crew.RunUntil([&] { return !event.Eyes().empty(); }, 30);
    crew.Run(3);
    return host.Do([&] {
        return std::ranges::all_of(event.Eyes(), [&](const Ref<Eyeball>& eye) {
            return std::ranges::any_of(heads, [&](Vector3 head) {
                RaycastHit hit; // any tool hanging there
                // The first thing the ray meets within 20 units must belong to an eye; if flesh or
                // shell comes first, the next head is tried.
                return Physics::Raycast(head, eye->transform.Position() - head, hit, 20,
                                        ~Layers::Mask({"Items"})) &&
                       hit.collider->gameObject.GetInParents<Eyeball>();
            });
        });
    });
}
}

TEST_CASE("eyes open for all, stare at anyone who comes near, and close when they are struck or healed" *
          doctest::test_suite("eyes")) {
    DugEgg egg;
    auto& [crew, host, guest] = egg;
    guest.Stand({0, 0, 13}, DugEgg::Middle); // in front of a hole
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
    crew.RunUntil([&] { return isWatchedOn(host) && isWatchedOn(guest); }, 5);
    CHECK(isWatchedOn(host));
    CHECK(isWatchedOn(guest));
    TakePicture(crew, guest, "eye-near", first + away * 2.6f + Vector3(0, 0.2f, 0), first);
    TakePicture(crew, host, "eyes", away * 14 + Vector3(0, 3, 0), DugEgg::Middle);

    guest.Do([&] {
        RaycastHit hit;
        // Starts 2 units outside the eye and ends at its centre, so it meets the front surface on
        // the way.
        REQUIRE(Physics::Raycast(first + away * 2, -away, hit, 2));
        ToolStrike::ReactToContact(hit, SwingToolKind::Hammer);
    });
    crew.RunUntil([&] { return CountEyes(host) == count - 1; }, 3);
    CHECK(CountEyes(host) == count - 1);
    CHECK(CountEyes(guest) == count - 1);
    PlayingMember& late = crew.Join(DugEgg::BadLine);
    crew.RunUntil([&] { return late.HasWorld() && CountEyes(late) > 0; }, 60);
    // Had the event ended during the join, the late member's count would say nothing about the
    // eyes replayed to it.
    REQUIRE(host.Do([&] { return event.IsRunning(); }));
    CHECK(CountEyes(late) == count - 1);
    crew.Leave(late);

    auto flesh = [&] { return host.Do([] { return GameObject::Find<EggTerrain>()->DensityVersion(); }); };
    int before = flesh();
    crew.RunUntil([&] { return !host.Do([&] { return event.IsRunning(); }); }, 40);
    crew.RunUntil([&] { return CountEyes(host) == 0 && CountEyes(guest) == 0; }, 12);
    CHECK(CountEyes(guest) == 0);
    CHECK(CountEyes(host) == 0);
    CHECK(flesh() > before); // their pockets have begun to heal

    // They open on the side where somebody is. Once all are driven off, the event is over.
    guest.Stand(away * -13, DugEgg::Middle);
    egg.Begin<EyeballEvent>();
    crew.Run(2);
    guest.Do([&] {
        CHECK(EyesOf(guest).size() >= 3);
        for (const Ref<Eyeball>& eye : EyesOf(guest)) {
            // The guest stands at -13 along this direction, so eyes on the far side give clearly
            // positive values. The limit of 2 leaves room for pockets near the middle.
            CHECK(Dot(eye->transform.Position(), away) < 2); // none on its far side
            eye->Struck();
        }
    });
    // With a default lifetime of 20 seconds, an end within these 3 must come from the blows and
    // not from the clock.
    crew.RunUntil([&] { return !host.Do([&] { return event.IsRunning(); }); }, 3);
    CHECK(!host.Do([&] { return event.IsRunning(); }));
}

TEST_CASE(
    "who stands before the only hole in the shell sees each eye, though the flesh is dug away around it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    host.BeginShift();
    crew.Run(1);
    Vector3 hole = OpenTheEgg(crew, host, 3);
    // Nine directions, 15 degrees apart, at two slopes each make 18 pits. An eye in one that can't
    // be seen through the hole would fail the check below.
    for (float around = -60; around <= 60; around += 15)
        for (float down : {8, 33})
            host.Do([&] { DugEgg::Dig(Quaternion::Euler(down, 180 + around, 0).Forward()); });
    host.Stand({1, -1.5f, hole.z - 3}, hole);
    CHECK(SeesAllEyes(crew, host, {host.Body()->WorldPosition() + Vector3(0, 1.6f, 0)}));
    TakePicture(crew, host, "eyes-in-a-hole");
}

TEST_CASE("eyes open in a crater that is wider than the hole in the shell in front of it") {
    constexpr float Small = 0.8f;
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    host.BeginShift();
    crew.Run(1);
    RaycastHit hit;
    // Hits the same spot until its chunk can be peeled, then peels it. The crew also runs once
    // after the peeling, and `hit` keeps the place for the digging below.
    for (bool isOpen = false; !isOpen; crew.Run(0.3))
        host.Do([&] {
            REQUIRE(Physics::Raycast({0, 1.2f, -9}, {0, 0, 1}, hit, 9));
            auto* chunk = hit.collider->gameObject.Get<EggShellChunk>();
            auto& shell = *GameObject::Find<EggShellSync>();
            isOpen = chunk->CanBePeeled();
            isOpen ? shell.RequestPeelChunk(chunk->ChunkId(), nullptr)
                   : shell.RequestHitChunk(chunk->ChunkId(), Small);
        });
    host.Do([&] { DugEgg::Dig((hit.point - DugEgg::Middle).Normalized()); });
    std::vector<Vector3> heads; // on the floor, and on something
    // Nine places across at three heights give 27 heads, 1.5 units in front of the hole; each eye
    // needs only one of them.
    for (float aside = -2; aside <= 2; aside += 0.5f)
        for (float up : {-1, 0, 1}) heads.push_back(hit.point + Vector3(aside, up, -1.5f));
    CHECK(SeesAllEyes(crew, host, heads));
    TakePicture(crew, host, "eyes-in-a-crater", hit.point + Vector3(1, -1, -1.5f), hit.point);
}
