// A game's whole life on the platform: opened in one menu, found in another, played, and left again.
#include "engine/services/SharedPlatform.h"
#include "game/hosting/SteamLobby.h"
#include "game/menus/GameMenu.h"
#include "game/menus/PlayerKickItem.h"
#include "game/menus/UIShatter.h"
#include "game/menus/lobbies/PublicJoinItem.h"
#include "game/menus/testing/MenuVisitor.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

#include <doctest/doctest.h>

// Ada hosts and Bob joins, each with a peer and a platform object of their own, which meet in one
// shared folder. Code inside a Peer::Scope acts for Ada; the searches outside of one look at Bob's
// game.
TEST_CASE("a stranger finds a public game, and plays until the host leaves" *
          doctest::test_suite("strangers")) {
    TemporaryFolder platform("hosted");
    auto enter = [&](const char* name) {
        auto user = std::make_unique<SharedPlatform>(platform.path);
        // Different circles make the two strangers. A friend's game would be left out of the
        // public list.
        user->name = user->circle = name;
        return user;
    };
    MenuVisitor ada(enter("Ada"), "ada"), bob(enter("Bob"), "bob");
    auto runUntil = [&](const std::function<bool()>& reached) {
        // Both games advance in turn, as one has to answer while the other waits. 3000 steps of
        // 0.02 make 60 seconds at most.
        for (int i = 0; i < 3000 && !reached(); ++i) ada.Run(0.02), bob.Run(0.02);
        return reached();
    };
    {
        Peer::Scope scope(ada.peer);
        ada.Break("Host");
        ada.Click("Public");
        ada.Break("Play");
    }

    bob.Break("Join");
    REQUIRE(runUntil([] { return GameObject::Find<PublicJoinItem>() != nullptr; }));
    GameObject::Find<PublicJoinItem>()->gameObject.GetInChildren<UIShatter>()->ShatterNow();
    REQUIRE(runUntil([] { return Player::Local() != nullptr; }));
    CHECK(GameManager::PlayerCount() == 2);
    CHECK(PlayersPlatform::Current().LobbyData(SteamLobby::Instance()->currentLobbyID, "chill") == "0");

    // Used as a plain delay: the condition is false 100 times, so both games run for 100 * 0.02 =
    // 2 seconds.
    runUntil([n = 0]() mutable { return ++n > 100; }); // names arrive, and eyes open
    GameObject::Find<GameMenu>()->Open();
    bob.Run(0.5);
    bob.TakePicture("menu-in-lobby");
    bob.Click("Players");
    bob.Run(0.5);
    bob.TakePicture("players-in-lobby");
    CHECK(*GameObject::Find<PlayerKickItem>()->gameObject.GetInChildren<UiText>()->text == "Ada");

    {
        Peer::Scope scope(ada.peer);
        GameObject::Find<GameMenu>()->Open();
        ada.Run(0.5);
        ada.Break("Leave");
    }
    // Bob didn't ask to leave, so he is told why his game ended.
    CHECK(runUntil([] { return LoadingScreen::Current().Error() == "Error_HostLeft"; }));
    runUntil([n = 0]() mutable { return ++n > 100; });
    // Both must be out of the lobby, the one who left and the one who was left.
    for (MenuVisitor* each : {&ada, &bob}) {
        Peer::Scope scope(each->peer);
        CHECK(Scenes::Active().name == "MainMenu");
        CHECK(SteamLobby::Instance()->currentLobbyID == 0);
    }
}
