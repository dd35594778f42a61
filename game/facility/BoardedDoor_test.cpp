// The archive's door: nailed shut, knocked free by two players, and remembered.
#include "game/facility/BoardedDoor.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/facility/DoorNail.h"
#include "game/facility/SwingDoor.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("boards fall when their nails are out, for joiners too, and saves nail them up again") {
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
          bodies + 3); // nails and board

    crew[1].Do([&] { guests.RequestToggle(); }); // not yet
    crew.Run(0.2);
    CHECK_FALSE(door.Door()->IsOpen());
    auto saved = crew.Host().Do([] { return BoardedDoor::CollectSaveData(); });
    REQUIRE(saved.doors.size() == 1);
    CHECK(saved.doors[0].nailHits == std::vector<int32_t>{3, 3, 0, 0, 0, 0});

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
