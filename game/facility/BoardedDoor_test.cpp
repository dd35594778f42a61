// The archive's door and the tunnel's entrance: nailed shut, opened by the crew, and remembered.
#include "game/facility/BoardedDoor.h"

#include "engine/audio/AudioSource.h"
#include "engine/navigation/Navigation.h"
#include "engine/net/NetworkClient.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/broadcast/PAHistory.h"
#include "game/facility/DoorNail.h"
#include "game/facility/SwingDoor.h"
#include "game/notices/testing/Told.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/player/testing/TakePicture.h"
#include "game/session/SessionMessages.h"
#include "game/settings/DebugConsole.h"

#include <algorithm>
#include <doctest/doctest.h>

TEST_CASE("boards fall when their nails are out, even for joiners, and loading a save nails them up again") {
    PlayerCrew crew(2);
    auto doorOf = [](PlayingMember& member) -> BoardedDoor& {
        return member.Do([]() -> BoardedDoor& { return *GameObject::Find<BoardedDoor>(); });
    };
    BoardedDoor &door = doorOf(crew.Host()), &guests = doorOf(crew[1]);
    auto boardsUp = [](PlayingMember& member, const BoardedDoor& of) {
        return member.Do([&] {
            int up = 0;
            for (const char* name : {"Low", "Middle", "High"})
                up += of.transform.FindChild(name)->gameObject.IsActive();
            return up;
        });
    };
    auto hit = [&](int nail, int times) {
        for (int i = 0; i < times; ++i) crew[1].Do([&] { guests.RequestHitNail(nail); });
        crew.Run(0.2);
    };
    crew.Run(0.5);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // so that nobody has to go there

    hit(0, 2);
    auto nails = crew[1].Do([&] { return guests.gameObject.GetAllInChildren<DoorNail>(); });
    REQUIRE(nails.size() == 6);
    CHECK(nails[0]->Progress() == doctest::Approx(2 / 3.0));
    CHECK(nails[0]->CanPull());
    size_t bodies = crew[1].Do([] { return GameObject::FindAll<Rigidbody>().size(); });
    hit(0, 1);
    hit(1, 5); // two too many
    CHECK_FALSE(nails[0]->CanPull());
    CHECK(boardsUp(crew[1], guests) == 2);
    CHECK(crew[1].Do([] { return GameObject::FindAll<Rigidbody>().size(); }) ==
          bodies + 3); // nails and a board

    crew[1].Do([&] { guests.RequestToggle(); }); // not yet
    crew.Run(0.2);
    CHECK_FALSE(door.Door()->IsOpen());
    auto saved = crew.Host().Do([] { return BoardedDoor::CollectSaveData(); });
    auto archive = std::ranges::find(saved.doors, "storage", &BoardedDoorSaveData::doorId);
    REQUIRE(archive != saved.doors.end());
    CHECK(archive->nailHits == std::vector<int32_t>{3, 3, 0, 0, 0, 0});

    for (int nail = 2; nail < 6; ++nail) hit(nail, 3);
    crew[1].Do([&] { guests.RequestToggle(); });
    crew.Run(0.2);
    CHECK(door.Door()->IsOpen());
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    CHECK(boardsUp(late, doorOf(late)) == 0);

    crew.Host().Do([&] { BoardedDoor::ApplySaveData(&saved); });
    crew.Run(1);
    CHECK(boardsUp(late, doorOf(late)) == 2);
    CHECK_FALSE(doorOf(late).Door()->IsOpen());
}

TEST_CASE("players can open and close the archive's door once its boards are off") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    me.BeginShift();
    crew.Run(150); // until the announcer has said good morning
    std::string earned;
    me.Do([&] {
        NetworkClient::OnMessage<AchievementMessage>(
            [&](const AchievementMessage& message) { earned += message.id; });
    });
    BoardedDoor& door = me.Do([]() -> BoardedDoor& { return *GameObject::Find<BoardedDoor>(); });
    auto press = [&](Vector3 from, Vector3 to) {
        auto [feet, face] = me.Do(
            [&] { return std::pair(door.transform.ToWorldPoint(from), door.transform.ToWorldPoint(to)); });
        me.Stand({feet.x, 0, feet.z}, face);
        crew.Run(0.8);
        me.Tap(Key::E);
        crew.Run(1.5);
    };
    press({0.1f, 0, 1.6f}, {0.1f, 1.35f, 0.2f}); // between two boards
    CHECK_FALSE(door.Door()->IsOpen());
    CHECK(LastTip(me) == "Tip_NailedShut");
    for (int nail = 0; nail < 6; ++nail)
        for (int i = 0; i < 3; ++i) me.Do([&] { door.RequestHitNail(nail); });
    crew.Run(3);
    press({0.1f, 0, 1.6f}, {0.1f, 1.35f, 0.2f});
    CHECK(door.Door()->IsOpen());
    CHECK(earned == "STAFF_ONLY");
    CHECK(me.Do([] {
        return std::ranges::any_of(GameObject::FindAll<AudioSource>(), [](const AudioSource* source) {
            return source->IsPlaying() && source->clip->name == "Unlocked";
        });
    }));
    crew.Run(40);
    CHECK(me.Do([] { return PAHistory::TimesSaid("SecretDoorOpened"); }) == 1);
    press({0.6f, 0, 1.2f}, {-0.75f, 1.2f, 0.75f}); // the open door's leaf
    CHECK_FALSE(door.Door()->IsOpen());
}

TEST_CASE("the tunnel is boarded up until all nails are out") {
    PlayerCrew crew(2);
    crew.Run(0.5);
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // so that nobody has to go there
    PlayingMember& guest = crew[1];
    BoardedDoor& cover = guest.Do([]() -> BoardedDoor& {
        auto all = GameObject::FindAll<BoardedDoor>();
        return **std::ranges::find(all, "vent", &BoardedDoor::SaveId);
    });
    auto isShut = [&] { // at a player's height, through the middle
        return guest.Do([] { return Physics::Raycast({-16, 1.08f, 12}, {-1, 0, 0}, 2.4f); });
    };
    auto hasWay = [&] { // for agents
        return crew.Host().Do([] {
            NavigationPath path;
            return Navigation::FindPath({-14, 0, 12}, {-21, 0, 12}, ~0u, path) &&
                   path.status == NavigationPath::Complete;
        });
    };
    TakePicture(crew, guest, "tunnel-shut", {-13, 1.6f, 10}, {-18, 1.2f, 12});
    CHECK(isShut());
    CHECK_FALSE(hasWay());
    size_t nails = guest.Do([&] { return cover.gameObject.GetAllInChildren<DoorNail>().size(); });
    for (int nail = 0; nail < int(nails); ++nail)
        for (int i = 0; i < 3; ++i) guest.Do([&] { cover.RequestHitNail(nail); });
    crew.Run(3);
    CHECK_FALSE(isShut());
    CHECK(hasWay());
    TakePicture(crew, guest, "tunnel-open", {-13, 1.6f, 10}, {-18, 1.2f, 12});
}
