#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "game/facility/QuartersRoom.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/save/testing/KeptWorld.h"

#include <doctest/doctest.h>

TEST_CASE("players who crash and come back at once wake up in their own room") {
    PlayerCrew crew(2);
    crew.Run(1);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    int room = guest.Player()->index;
    guest.transport.Line().loss = 1; // nobody notices that the guest has gone
    crew.Run(0.1);
    guest.Do([] { MyNetworkManager::Instance()->StopClient(); });
    crew.Run(2.5);
    guest.transport.Line().loss = 0;
    guest.Do([&] { MyNetworkManager::Instance()->Join(host.transport.Host()); });
    crew.RunUntil([&] { return guest.Player() && guest.Player()->steamId != 0u && guest.InWorld(); }, 30);
    crew.Run(3);
    CHECK(guest.Player()->index == room);
    CHECK(
        host.Do([&] { return QuartersRoom::Get(room)->ContainsPosition(host.Body(room)->WorldPosition()); }));
}

TEST_CASE("players who come back are led to what they had, unless somebody else has taken it") {
    PlayerCrew crew(2);
    crew.BeginShift();
    crew.Run(1);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto give = [&](const char* id, int player) {
        host.Do([&] {
            host.Body(player)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(FindItem(id));
        });
        crew.Run(0.5);
    };
    give("kit-pickaxe-1", 1);
    guest.Tap(Key::Digit2);
    crew.Run(0.5);
    give("kit-bucket-1", 1);
    guest.Stand({4, 0, -15}, {0, 1, 0});
    crew.Run(1);
    auto leave = [&] {
        guest.Do([] { MyNetworkManager::Instance()->StopClient(); });
        crew.RunUntil([&] { return !host.Body(1); }, 5);
        crew.Run(1);
    };
    auto comeBack = [&] {
        guest.Do([&] { MyNetworkManager::Instance()->Join(host.transport.Host()); });
        crew.RunUntil([&] { return guest.InWorld(); }, 30);
    };
    leave();
    give("kit-bucket-1", 0);
    comeBack();
    auto isLedTo = [&](const std::string& mark) {
        return guest.Do([&] { return HudWaypoints::IsShowing(mark); });
    };
    auto markOf = [&](const char* id) {
        return host.Do([&] { return fmt::format("lost:{}", FindItem(id)->NetId()); });
    };
    crew.RunUntil([&] { return isLedTo(markOf("kit-pickaxe-1")); }, 10);
    crew.Run(1);
    CHECK_FALSE(isLedTo(markOf("kit-bucket-1")));
    CHECK_FALSE(isLedTo("first-tools"));
    leave(); // before getting there
    comeBack();
    crew.RunUntil([&] { return isLedTo(markOf("kit-pickaxe-1")); }, 10);
}

TEST_CASE("friends get their own rooms again when the host starts anew, whoever comes first") {
    constexpr uint64_t Ann = 9223372036854775900u, Ben = Ann + 100, Newcomer = Ben + 100;
    auto come = [](PlayerCrew& crew, std::initializer_list<uint64_t> together) {
        const size_t before = crew.Size();
        for (uint64_t id : together) crew.Join({.delay = 0.08}).BeKnownAs(id);
        for (size_t i = before; i < crew.Size(); ++i)
            crew.RunUntil([&] { return crew[i].Player() && crew[i].Player()->balanceKnown.Get(); }, 60);
        crew.Run(1);
    };
    auto isIn = [](PlayingMember& host, int room, auto&& place) {
        return host.Do([&] { return QuartersRoom::Get(room)->ContainsPosition(place()); });
    };
    auto shovel = [] { return FindItem("kit-shovel-1")->transform.Position(); };
    KeptFiles kept;
    {
        PlayerCrew crew(1);
        come(crew, {Ann});
        come(crew, {Ben});
        REQUIRE(crew[1].Player()->index == 1);
        crew.Host().Do([] {
            HeldItem& left = *FindItem("kit-shovel-1");
            left.ServerRestoreEverHeld(true);
            left.ServerRecoverTo(QuartersRoom::Get(1)->SpawnPoint()->Position(), {});
        });
        crew.Run(2);
        Save(crew);
    }
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.RunUntil([&] { return !host.Do(&SaveManager::LoadInProgress); }, 60);
    SUBCASE("one after the other") {
        come(crew, {Ben});
        come(crew, {Ann});
    }
    SUBCASE("at the same moment") { come(crew, {Ben, Ann}); }
    SUBCASE("after somebody new") {
        come(crew, {Newcomer});
        come(crew, {Ben, Ann});
    }
    PlayingMember &ann = crew[crew.Size() - 1], &ben = crew[crew.Size() - 2];
    CHECK(ann.Player()->index == 1);
    CHECK(ben.Player()->index == 2);
    CHECK(isIn(host, 1, shovel));
    for (int room : {1, 2}) CHECK(isIn(host, room, [&] { return host.Body(room)->WorldPosition(); }));
    for (PlayingMember* member : {&ann, &ben}) // they see the room, not the wall behind them
        member->Do([&] {
            const Transform& bed = *QuartersRoom::Get(member->Player()->index)->SpawnPoint();
            CHECK(Dot(member->Body()->ViewCamera()->transform.Forward(), bed.Forward()) > 0.9f);
        });
}
