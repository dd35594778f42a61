// The whole way of a friend's game: opened in the menu, played in the facility, and left again.
#include "game/menus/GameMenu.h"
#include "game/menus/testing/MenuVisitor.h"
#include "game/player/Player.h"
#include "game/services/testing/Gamer.h"

#include <doctest/doctest.h>

TEST_CASE("a stranger joins the game that a host opens to everybody in the menu") {
    TemporaryFolder platform("hosted");
    MenuVisitor host(std::make_unique<SharedPlatform>(platform.path));
    Gamer guest({.platform = platform.path, .circle = "strangers"});
    auto runUntil = [&](const std::function<bool()>& condition) {
        for (int i = 0; i < 3000 && !condition(); ++i) host.Run(0.02), guest.Frame();
        return condition();
    };
    host.Break("Host");
    host.Click("Public");
    host.Break("Play");
    std::vector<uint64_t> found;
    auto search = [&] {
        guest.Do([&] {
            guest.Platform().FindLobbies({.data = {{"type", "public"}}, .freeSeats = 1},
                                         [&](const auto& lobbies) { found = *lobbies; });
        });
        return !found.empty();
    };
    CHECK(runUntil(search));
    REQUIRE(Player::Local()); // strangers find it when the world is there
    CHECK(guest.Platform().LobbyData(found[0], "chill") == "0");

    guest.Do([&] { SteamLobby::Instance()->JoinLobby(found[0]); });
    REQUIRE(runUntil([&] { return guest.Players() == 2; }));
    CHECK(guest.Error() == "");

    GameObject::Find<GameMenu>()->Open();
    host.Run(0.5);
    host.Break("Leave");
    CHECK(runUntil([&] { return guest.Error() == "Error_HostLeft"; }));
    host.Run(1);
    CHECK(Scenes::Active().name == "MainMenu");
    CHECK(SteamLobby::Instance()->currentLobbyID == 0);
}
