// Doors of all kinds, as seen by a host and by a client over a bad connection.
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/DeviceStandIn.h"
#include "game/facility/PushButton.h"
#include "game/facility/QuartersDoor.h"
#include "game/facility/QuartersRoom.h"
#include "game/facility/SwingDoor.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tools/Pickaxe.h"
#include "game/tools/Shovel.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

namespace {
GameObject& Find(const char* id) { return GameObject::FindById(id)->GetInChildren<Door>(true)->gameObject; }
}

TEST_CASE(
    "the lobby's button opens its door for everyone and begins the shift, and the door crushes nobody") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.Run(1);
    auto door = [](PlayingMember& member) -> GarageDoor& {
        return member.Do([]() -> GarageDoor& { return *Find("lobby-door").Get<GarageDoor>(); });
    };
    auto height = [&](PlayingMember& member) {
        return member.Do([&] { return door(member).transform.FindChild("Panel")->LocalPosition().y; });
    };
    auto phase = [](PlayingMember& member) { return member.Do([] { return BreakManager::Phase(); }); };
    CHECK(height(guest) == 0);
    CHECK(phase(guest) == BreakManager::State::WaitingForStart);

    auto& button = *guest.Do([&] { return door(guest).transform.FindChild("InnerButton"); });
    Vector3 place = guest.Do([&] { return button.ToWorldPoint({0, 0, 1}); });
    guest.Stand({place.x, 0, place.z}, guest.Do([&] { return button.Position(); }));
    crew.Run(0.5);
    guest.Tap(Key::E);
    crew.Run(1.5);
    CHECK(height(guest) == doctest::Approx(2.55));
    CHECK(phase(guest) == BreakManager::State::Work);

    guest.Stand({0, 0, -18.2f}, {0, 1.5f, 0});
    crew.Run(0.5);
    host.Do([&] { CHECK_FALSE(door(host).ServerClose()); });
    guest.Stand({0, 0, -15}, {0, 1.5f, 0});
    crew.Run(0.5);
    host.Do([&] { CHECK(door(host).ServerClose()); });
    crew.Run(1);
    CHECK(height(guest) == 0);
}

TEST_CASE("a work order opens its door") {
    PlayerCrew crew(1);
    crew.Run(0.5);
    auto isOpen = [&] {
        return crew.Host().Do([] { return Find("shop-door").Get<GarageDoor>()->IsOpen(); });
    };
    CHECK_FALSE(isOpen());
    crew.Host().Do([] {
        DailyTaskManager::Instance()->ServerBeginShift();
        CHECK(DailyTaskManager::Instance()->ServerCompleteStep());
    });
    crew.Run(0.5);
    CHECK(isOpen());
}

TEST_CASE("players who join while doors are open see them as the others do, even when they close") {
    PlayerCrew crew(1);
    crew.Run(0.5);
    auto doors = [](PlayingMember& member) {
        return member.Do([] { return GameObject::FindAll<SwingDoor>(); });
    };
    PlayingMember& host = crew.Host();
    host.Do([&] {
        for (SwingDoor* door : doors(host)) door->ServerOpen();
    });
    crew.Run(2);
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    auto compare = [&] {
        crew.Run(2);
        std::vector<SwingDoor*> ours = doors(host), theirs = doors(late);
        REQUIRE(ours.size() == theirs.size());
        for (size_t i = 0; i < ours.size(); ++i)
            CHECK(Angle(ours[i]->transform.Rotation(), theirs[i]->transform.Rotation()) < 1);
    };
    compare();
    host.Do([&] {
        for (SwingDoor* door : doors(host)) door->ServerClose();
    });
    compare();
}

TEST_CASE(
    "players in the way of a swinging door can walk out through it, and it is solid again once closed") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.AwaitWorlds();
    constexpr Vector3 Behind{18.9f, 0, 5.1f}, Before{18.9f, 0, 2.5f};
    auto move = [&](bool open) {
        crew.Host().Do([&] {
            Door& door = *Find("office-door").Get<Door>();
            open ? door.ServerOpen() : void(door.ServerClose());
        });
        crew.Run(1);
    };
    auto walk = [&](Vector3 from, Vector3 to) {
        guest.Stand(from, to + Vector3{0, 1.6f, 0});
        crew.Run(0.3);
        guest.Hold(Key::W);
        crew.Run(1.5);
        guest.Release(Key::W);
        return Distance(guest.Body()->WorldPosition(), from);
    };
    guest.Stand(Behind, Before);
    crew.Run(0.5);
    move(true);
    CHECK(walk(Behind, Before) > 2);
    move(false);
    CHECK(walk({19.3f, 0, 4}, {16, 0, 4}) < 1.2f);
}

TEST_CASE("a tool on the threshold slides out of a closing door's way") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    auto& door = host.Do([]() -> Door& { return *Find("garage-door").Get<Door>(); });
    host.Do([&] { door.ServerOpen(); });
    crew.Run(1.5);
    GameObject& tool = host.Do([&]() -> GameObject& {
        return Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Shovel"),
                           door.transform.Position() + Vector3{0, 0.1f, 0}, door.transform.Rotation());
    });
    host.Do([&] { NetworkServer::Spawn(tool); });
    crew.Run(1);
    host.Do([&] { CHECK(door.ServerClose()); });
    crew.Run(1.5);
    host.Do([&] {
        Bounds panel = door.transform.FindChild("Panel")->gameObject.Get<Collider>()->GetBounds();
        CHECK_FALSE(panel.Intersects(tool.Get<Collider>()->GetBounds()));
    });
}

TEST_CASE("pressing at a door uses what opens it, or explains how") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    auto press = [&](GameObject& door, Vector3 from, float distance = 1.3f) {
        Vector3 middle = host.Do([&] {
            auto* panel = door.GetInChildren<DeviceStandIn>();
            return panel->gameObject.Get<Collider>()->GetBounds().Center();
        });
        Vector3 way = ProjectOnPlane(from - middle, Vector3::Up()).Normalized();
        host.Stand(ProjectOnPlane(middle, Vector3::Up()) + way * distance, middle);
        crew.Run(0.8);
        host.Tap(Key::E);
        crew.Run(1);
    };
    auto answer = [&] { return LastTip(host); };
    press(host.Do([]() -> GameObject& { return Find("shop-door"); }), {-14.3f, 0, -15});
    CHECK(answer() == "Tip_OpensWithOrder");
    constexpr float AStepAway = 3;
    press(host.Do([]() -> GameObject& { return Find("break-room-door"); }), {15, 0, -7}, AStepAway);
    CHECK(answer() == "Tip_BreakRoomShut");
    press(host.Do([]() -> GameObject& { return *GameObject::FindById("fuse-box"); }), {14.8f, 0, 20.5f});
    CHECK(answer() == "Tip_FuseBox");
    press(host.Do([]() -> GameObject& { return Find("office-door"); }), {15, 0, 4}, AStepAway);
    CHECK(answer() == "Info_OutOfReach");

    int outside = 0; // whoever stands in the door's frame is past its buttons
    host.Do([&] {
        auto* button = GameObject::FindById("office-door")->transform.FindChild("OuterButton");
        button->gameObject.Get<PushButton>()->OnPressed.AddStatic(&outside, [&] { ++outside; });
    });
    press(host.Do([]() -> GameObject& { return Find("office-door"); }), {15, 0, 4}, 0.35f);
    CHECK(outside == 1);

    QuartersDoor& own = *host.Do([] { return QuartersRoom::Get(0)->Door(); });
    for (auto [name, side] : {std::pair("OuterReader", -1), {"InnerReader", 1}}) {
        CAPTURE(side);
        auto& reader = host.Do(
            [&]() -> BadgeReader& { return *own.transform.FindChild(name)->gameObject.Get<BadgeReader>(); });
        press(own.gameObject, host.Do([&] { return own.transform.ToWorldPoint({0, 0, float(side)}); }));
        CHECK(reader.HasBadge());
        CHECK(host.Do([&] { return own.IsOpen(); }));
        host.Do([&] { reader.ServerRemoveBadge(true); });
        crew.RunUntil([&] { return host.Do([&] { return !own.IsOpen(); }); }, 20);
        crew.Run(2); // it shuts
    }

    host.Do([&] { // both need two hands, and there are two pockets, but the day begins all the same
        auto& hands = *host.Body()->gameObject.Get<NetworkItemSync>();
        hands.ServerGiveItem(GameObject::Find<Shovel>());
        hands.ServerPutInPocket(GameObject::Find<Pickaxe>());
    });
    press(host.Do([]() -> GameObject& { return Find("lobby-door"); }), {0, 0, -22});
    CHECK(host.Do([] { return Find("lobby-door").Get<GarageDoor>()->IsOpen(); }));
}
