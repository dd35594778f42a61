#include "engine/objects/GameObject.h"
#include "game/facility/QuartersRoom.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"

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
