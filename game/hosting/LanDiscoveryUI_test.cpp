#include "game/hosting/LanDiscoveryUI.h"

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/notices/LoadingScreen.h"

#include <doctest/doctest.h>

TEST_CASE("games on the local network appear as buttons that join them") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    peer.Start();
    std::string log;
    LogListener listener([&](LogLevel, std::string_view line) { log += std::string(line) + "\n"; });
    Scenes::Load("Demos/Menu");
    LANDiscovery& discovery = GameObject::Create("Manager").Add<LANDiscovery>();
    GameObject& panel =
        Instantiate(*Assets::LoadTemplate("Prefabs/Menus/LanGames"), &GameObject::Find<Canvas>()->transform);

    auto& search = *discovery.gameObject.Get<MultiInterfaceDiscovery>();
    search.StopDiscovery(); // ignores games that really run nearby

    auto buttons = [&] { return panel.GetAllInChildren<Button>(); };
    auto label = [&](int i) -> std::string {
        return *buttons()[size_t(i)]->gameObject.GetInChildren<UiText>()->text;
    };
    auto answer = [&](int64_t id, const char* host) {
        search.OnServerFound.Raise({id, {"kcp", host, 7777}});
        peer.Frame(0.02);
    };
    CHECK(buttons().empty());
    answer(1, "10.0.0.5"), answer(2, "10.0.0.7");
    REQUIRE(buttons().size() == 2);
    Button* second = buttons()[1];
    CHECK(label(1) == "10.0.0.7");

    answer(1, "10.0.0.5");
    CHECK(buttons()[1] == second); // so that hits on it aren't lost
    answer(1, "10.0.0.6");
    CHECK(label(0) == "10.0.0.6");
    CHECK(buttons()[1] == second);
    answer(3, "10.0.0.8"), answer(4, "10.0.0.9");
    CHECK(buttons().size() == 4);

    SubmitEvent submit;
    buttons()[1]->OnSubmit(submit);
    peer.Frame(0.02);
    CHECK(log.find("Joining server at 10.0.0.7:7777") != log.npos);
    CHECK(!search.IsSearching());
    LoadingScreen::Current().Hide(); // the attempt failed
    peer.Frame(0.02);
    CHECK(search.IsSearching());

    // A single program can claim to host any number of games, and showing thousands would hang the menu.
    for (int i = 0; i < 200; ++i) search.OnServerFound.Raise({i, {"kcp", "10.0.0.5", 7777}});
    peer.Frame(0.02);
    CHECK(buttons().size() == 50);

    LANDiscovery::Remember("friend.example:7778"); // out of a broadcast's reach
    discovery.StartSearching();
    search.StopDiscovery();
    peer.Frame(0.02);
    REQUIRE(buttons().size() == 1);
    CHECK(label(0) == "Last joined: friend.example:7778");
}
