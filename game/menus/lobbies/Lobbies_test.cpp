// The lists of games to join. With EGGSHIFT_PICTURES=FOLDER pictures stay there.
#include "engine/services/SharedPlatform.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/menus/UIShatter.h"
#include "game/menus/lobbies/FriendJoinItem.h"
#include "game/menus/lobbies/LobbyFacts.h"
#include "game/menus/lobbies/PublicGamesList.h"
#include "game/menus/testing/MenuVisitor.h"
#include "game/services/SteamLobby.h"
#include "game/session/Version.h"
#include "game/settings/Settings.h"

#include <doctest/doctest.h>

namespace {

// Somebody elsewhere on the platform who hosts a game.
struct Host {
    SharedPlatform platform;
    uint64_t lobby = 0;

    Host(const std::string& folder, const std::string& name, bool isFriend) : platform(folder) {
        platform.name = name;
        platform.circle = isFriend ? "" : "strangers";
        platform.lobbyCreated.AddStatic(this, [this](PlatformResult, uint64_t made) { lobby = made; });
        REQUIRE(platform.Start());
        platform.CreateLobby(isFriend ? LobbyType::FriendsOnly : LobbyType::Public, 4);
        platform.Pump();
        platform.SetPresence(SteamLobby::PresenceLobbyKey, std::to_string(lobby));
        Tell("HostAddress", std::to_string(platform.User()));
        Tell("version", ApplicationVersion());
        Tell("type", isFriend ? "friends" : "public");
        Tell("alive", std::to_string(platform.ServerTime()));
        Tell("player_count", "2");
        Tell("host_name", name);
        Tell("day", "7");
        Tell("ping_loc", "here");
    }
    void Tell(const std::string& key, const std::string& value) { platform.SetLobbyData(lobby, key, value); }
};

struct Lists {
    TemporaryFolder platform{"lists"};
    MenuVisitor visitor{
        [this] { PlayersPlatform::Install(std::make_unique<SharedPlatform>(platform.path)); }};
    std::vector<std::unique_ptr<Host>> hosts;

    ~Lists() { hosts.clear(); }
    Host& Add(const std::string& name, bool isFriend) {
        return *hosts.emplace_back(std::make_unique<Host>(platform.path, name, isFriend));
    }
    // The names in a list from the top down.
    template <class Item>
    static std::string Names() {
        std::string names;
        for (Item* item : GameObject::FindAll<Item>())
            names += (names.empty() ? "" : ", ") + *item->gameObject.template GetInChildren<UiText>()->text;
        return names;
    }
};
}

TEST_CASE("friends' and strangers' games stand in their lists, whatever they are called") {
    Lists lists;
    MenuVisitor& visitor = lists.visitor;
    visitor.Break("Join");
    visitor.TakePicture("join-nobody");
    CHECK(Lists::Names<FriendJoinItem>() == "");

    lists.Add("Ada", true);
    lists.Add("<size=300>Big</size></noparse>", true);
    lists.Add("A name that goes on and on and on, and then on to the end of the line and over it", true);
    lists.Add("two\nlines\x07 and \xE2\x80\xAE"
              "backwards",
              true);
    for (const char* name : {"Mr. Shell", "Яйцо 卵 알", "<color=red>x", "Z̸̡̛̤͔͈̹̦̿̎̾a̶̢̧̛̳͍̟͗̈́l"}) lists.Add(name, false);
    visitor.Run(20);
    visitor.TakePicture("join-full");
    CHECK(Lists::Names<FriendJoinItem>() ==
          "Ada, <size=300>Big</size></noparse>, A name that goes on and on and on, and …, "
          "two lines and backwards");
    CHECK(GameObject::FindAll<PublicJoinItem>().size() == 4);
}

TEST_CASE("a game for everybody is neither for the invited only nor for one alone") {
    Lists lists;
    MenuVisitor& visitor = lists.visitor;
    visitor.Break("Host");
    visitor.Run(1);
    const Settings& settings = *SettingsManager::Current();
    auto options = [&] {
        return fmt::format("{}{}{}", settings.inviteOnlyLobby, settings.publicLobby, settings.offlineMode);
    };
    visitor.Click("InviteOnly");
    visitor.Click("Offline");
    CHECK(options() == "101");
    visitor.TakePicture("host-steam");
    visitor.Click("Public");
    CHECK(options() == "010");
    visitor.Click("Offline");
    CHECK(options() == "001");
}
