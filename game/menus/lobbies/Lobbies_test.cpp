// The lists of games to join. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "engine/services/SharedPlatform.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/hosting/SteamLobby.h"
#include "game/menus/UIShatter.h"
#include "game/menus/lobbies/FriendJoinItem.h"
#include "game/menus/lobbies/LobbyFacts.h"
#include "game/menus/lobbies/PublicGamesList.h"
#include "game/menus/testing/MenuVisitor.h"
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
        // The lobby's id arrives here by the end of the Pump below. All that is told about the
        // lobby after that needs it.
        platform.lobbyCreated.AddStatic(this, [this](PlatformResult, uint64_t made) { lobby = made; });
        REQUIRE(platform.Start());
        platform.CreateLobby(isFriend ? LobbyType::FriendsOnly : LobbyType::Public, 4);
        platform.Pump();
        // JoinPanelController::LobbyOf reads this first, before it asks the platform.
        platform.SetPresence(SteamLobby::PresenceLobbyKey, std::to_string(lobby));
        // From here on, the host tells what the lists check: who hosts, the same version, a type,
        // a fresh heartbeat, and 2 players, which leaves room. A test then spoils one value at a
        // time.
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
    // Declared first, so that it is destroyed last: the visitor and the hosts all use this folder.
    TemporaryFolder platform{"lists"};
    MenuVisitor visitor{std::make_unique<SharedPlatform>(platform.path)};
    std::vector<std::unique_ptr<Host>> hosts;

    ~Lists() { hosts.clear(); }
    Host& Add(const std::string& name, bool isFriend) {
        // Held by pointer, so that the references returned earlier stay valid when the vector
        // grows, and so does the one in the host's callback.
        return *hosts.emplace_back(std::make_unique<Host>(platform.path, name, isFriend));
    }
    // The names in a list, from top to bottom.
    template <class Item>
    static std::string Names() {
        std::string names;
        // Takes the first text in each row, which is the name. The hidden templates don't count,
        // as a list without games gives an empty string.
        for (Item* item : GameObject::FindAll<Item>())
            names += (names.empty() ? "" : ", ") + *item->gameObject.template GetInChildren<UiText>()->text;
        return names;
    }
};
}

// Names come from other people, so they may contain markup, line breaks, control characters or
// nothing visible. Each must still give one readable row.
TEST_CASE("friends' and strangers' games are in their lists, whatever their names") {
    Lists lists;
    MenuVisitor& visitor = lists.visitor;
    visitor.Break("Join");
    visitor.TakePicture("join-nobody");
    CHECK(Lists::Names<FriendJoinItem>() == "");

    lists.Add("Ada", true);
    lists.Add("<size=300>Big</size></noparse>", true);
    lists.Add("A name that goes on and on and on, and then on to the end of the line and over it", true);
    // The literal is split because the letters "ba" are also hexadecimal digits and would become
    // part of the escape before them.
    lists.Add("two\nlines\x07 and \xE2\x80\xAE"
              "backwards",
              true);
    for (const char* name : {"Mr. Shell", "Яйцо 卵 알", "<color=red>x", "Z̸̡̛̤͔͈̹̦̿̎̾a̶̢̧̛̳͍̟͗̈́l", "\u3164"})
        lists.Add(name, false);
    // Longer than the public list's default interval of 15 seconds, as these games appeared after
    // the list was opened.
    visitor.Run(20);
    visitor.TakePicture("join-full");
    CHECK(Lists::Names<FriendJoinItem>() ==
          "Ada, <size=300>Big</size></noparse>, A name that goes on and on and on, and …, "
          "two lines and backwards");
    CHECK(GameObject::FindAll<PublicJoinItem>().size() == 5);
    // All five have the same ping and player count, so the stable sort leaves them in the
    // platform's order, with the last one added at the end.
    CHECK(Lists::Names<PublicJoinItem>().ends_with(", ?")); // chose an invisible name
}

// Changes one fact at a time for both hosts, looks at both lists, and puts the fact back, so that
// each case stands alone.
TEST_CASE("only games that can be joined are listed") {
    Lists lists;
    MenuVisitor& visitor = lists.visitor;
    Host &ada = lists.Add("Ada", true), &bob = lists.Add("Bob", false);
    visitor.Break("Join");
    visitor.Run(1);
    auto listed = [&] {
        visitor.Run(18); // until strangers' games are refreshed
        return Lists::Names<FriendJoinItem>() + "/" + Lists::Names<PublicJoinItem>();
    };
    CHECK(listed() == "Ada/Bob");

    std::string longAgo = std::to_string(bob.platform.ServerTime() - 91);
    // Friends are before the slash, strangers after it. Only the friends' list looks at "closed".
    // An empty "alive" hides only Bob, as the public list insists on a heartbeat, while MayBeAlive
    // lets a game without one pass. A count of 4 fills all 4 seats.
    struct {
        std::string key, value;
        const char* listed;
    } cases[] = {{"version", "0.0.0", "/"},  {"closed", "1", "/Bob"}, {"type", "invite", "/"},
                 {"player_count", "4", "/"}, {"alive", longAgo, "/"}, {"alive", "", "Ada/"}};
    for (const auto& [key, value, expected] : cases) {
        std::string before = bob.platform.LobbyData(bob.lobby, key);
        for (Host* host : {&ada, &bob}) host->Tell(key, value);
        INFO(key << "=" << value);
        CHECK(listed() == expected);
        // Bob's old value suits Ada as well, except for the type, in which the two differ.
        ada.Tell(key, key == "type" ? "friends" : before);
        bob.Tell(key, before);
    }
    CHECK(listed() == "Ada/Bob");
    // LobbyOf finds no announced lobby now and falls back to the one in GamePlayed.
    ada.platform.SetPresence(SteamLobby::PresenceLobbyKey, ""); // then the platform itself knows
    CHECK(listed() == "Ada/Bob");
}

// Ada's game refuses the join and Bob's is full, while the lobby data of both still looks
// joinable, so the rows are there to be hit. The friend's row must survive; the stranger's must
// vanish and come back.
TEST_CASE("a failed join repairs the button and hides a stranger's game for a while") {
    Lists lists;
    MenuVisitor& visitor = lists.visitor;
    Host &ada = lists.Add("Ada", true), &bob = lists.Add("Bob", false);
    visitor.Break("Join");
    visitor.Run(3);
    auto buttonOf = [](auto* item) { return item->gameObject.template GetInChildren<UIShatter>(); };
    // Three hits with 1.5 seconds after each take 4.5 seconds, in which the friends' list
    // refreshes at its default interval of 2. A row that was rebuilt each time would lose its
    // cracks.
    auto join = [&](auto* item) {
        Vector3 corners[4];
        buttonOf(item)->gameObject.template Get<RectTransform>()->WorldCorners(corners);
        Vector3 middle = (corners[0] + corners[2]) * 0.5f;
        // Slowly enough for the lists to refresh in between.
        for (int hit = 0; hit < 3; ++hit) visitor.Click({middle.x, middle.y}), visitor.Run(1.5);
    };
    ada.Tell("closed", "0");
    auto* friendsRow = GameObject::Find<FriendJoinItem>();
    std::string reasons;
    SteamLobby::ConnectFailed().AddStatic(&reasons, [&](const std::string& reason) {
        reasons += reason + " ";
        ada.platform.SetLobbyJoinable(ada.lobby, true);
    });
    // Changes only what the platform allows, not the data that CanJoin reads, so the row stays.
    ada.platform.SetLobbyJoinable(ada.lobby, false);
    join(friendsRow);
    // Emptied here, so that the check further down sees only Bob's failure.
    CHECK(std::exchange(reasons, "") == "Error_InviteOnly ");
    visitor.Run(8); // the message disappears
    // The very same object, as Populate keeps the rows of friends who are still listed.
    REQUIRE(GameObject::Find<FriendJoinItem>() == friendsRow);
    CHECK(buttonOf(friendsRow)->IsUsable());

    // Bob himself takes the only seat, so there is none for the visitor.
    bob.platform.SetLobbySeats(bob.lobby, 1);
    join(GameObject::Find<PublicJoinItem>());
    CHECK(reasons == "Error_LobbyFull ");
    // With the seats back, only the remembered failure can keep the game hidden.
    bob.platform.SetLobbySeats(bob.lobby, 4);
    visitor.Run(40);
    CHECK(Lists::Names<PublicJoinItem>() == "");
    // 28 * 10 seconds and the 40 before make 320, which is past the 300 for which a failed game is
    // hidden and leaves time for one more refresh. The heartbeat is renewed on the way, or the
    // game would be hidden as stale.
    for (int i = 0; i < 28; ++i) {
        bob.Tell("alive", std::to_string(bob.platform.ServerTime()));
        visitor.Run(10);
    }
    CHECK(Lists::Names<PublicJoinItem>() == "Bob");
}

// Pings of 40, 10 and 30 share the band below 50, where 2 players beat 1 and then the lower ping
// wins. 60 is in the next band, and the unknown ping comes last in spite of its 3 players.
TEST_CASE("the nearest games come first, then those with more players") {
    auto entry = [](int ping, int players) {
        return PublicGamesList::Entry{.ping = ping, .players = players};
    };
    std::vector<PublicGamesList::Entry> entries{entry(-1, 3), entry(60, 3), entry(10, 1), entry(30, 1),
                                                entry(40, 2)};
    std::ranges::sort(entries, &PublicGamesList::ComesBefore);
    std::string pings;
    for (const auto& each : entries) pings += std::to_string(each.ping) + " ";
    CHECK(pings == "40 10 30 60 -1 ");
}

TEST_CASE("a public game can't be invite-only or offline") {
    Lists lists;
    MenuVisitor& visitor = lists.visitor;
    visitor.Break("Host");
    visitor.Run(1);
    const Settings& settings = *SettingsManager::Current();
    // Three digits: invite-only, public, offline. "101" means that all but public are on.
    auto options = [&] {
        return fmt::format("{}{}{}", settings.inviteOnlyLobby, settings.publicLobby, settings.offlineMode);
    };
    visitor.Click("InviteOnly");
    visitor.Click("Offline");
    CHECK(options() == "101");
    visitor.TakePicture("host-steam");
    // Public switches both of the others off, and Offline then switches Public off in turn.
    visitor.Click("Public");
    CHECK(options() == "010");
    visitor.Click("Offline");
    CHECK(options() == "001");
}

TEST_CASE("friends invite each other during the game") {
    Lists lists;
    MenuVisitor& visitor = lists.visitor;
    // The start-up code makes these windows only if the game isn't headless. They must exist
    // before the first invitation, as their Awake makes the platform ask before joining.
    Instantiate(*Assets::LoadTemplate("Prefabs/Menus/PlatformWindows")).Persist();
    auto& own = static_cast<SharedPlatform&>(PlayersPlatform::Current());
    Host &ada = lists.Add("Ada", true), &bob = lists.Add("Bob", true);
    std::string bobHeard, ownHeard;
    bob.platform.lobbyJoinRequested.AddStatic(&lists, [&](uint64_t) { bobHeard += "invited "; });
    own.lobbyJoinRequested.AddStatic(&lists, [&](uint64_t) { ownHeard += "accepted "; });

    // Ada is then a member of the lobby and isn't offered, so the one "Friend" button is Bob's.
    own.JoinLobby(ada.lobby);
    visitor.Run(0.1);
    own.OpenInviteDialog(ada.lobby);
    visitor.Run(0.1);
    visitor.TakePicture("invite");
    visitor.Click("Friend");
    // No visitor runs Bob's platform, so its events have to be delivered by hand.
    bob.platform.Pump();
    CHECK(bobHeard == "invited ");
    visitor.Click("Close");

    bob.platform.Invite(own.User(), bob.lobby);
    visitor.Run(0.1);
    visitor.TakePicture("invited");
    // An invitation alone must not start a join; only accepting it does.
    CHECK(ownHeard == "");
    visitor.Click("Accept");
    CHECK(ownHeard == "accepted ");
}
