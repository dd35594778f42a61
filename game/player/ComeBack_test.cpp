#include "engine/objects/GameObject.h"
#include "game/facility/QuartersRoom.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("whoever crashes and comes back at once wakes up in his own room") {
    PlayerCrew crew(2);
    crew.Run(1);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    int room = guest.Player()->index;
    guest.transport.Line().loss = 1; // nobody hears that he has gone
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
