// What friends see of a player's game.
#include "engine/net/testing/TestContent.h"
#include "engine/objects/GameObject.h"
#include "engine/services/PlayersPlatform.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/hosting/SteamLobby.h"
#include "game/hosting/presence/DiscordIpcClient.h"
#include "game/hosting/presence/DiscordPresence.h"
#include "game/hosting/presence/SteamPresence.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/services/SteamManager.h"
#include "game/session/testing/SessionCrew.h"

#include <chrono>
#include <cstring>
#include <doctest/doctest.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

namespace {

// A Discord client, as the game sees it: a socket in the usual folder. It answers when the test says so.
class Discord {
public:
    // Create this before the client: Talk reads the folder variable once, when it is constructed.
    // XDG_RUNTIME_DIR is the first one it looks at, so a real Discord in the usual folder isn't
    // found.
    explicit Discord(int number) {
        if (const char* before = std::getenv("XDG_RUNTIME_DIR")) _before = before;
        setenv("XDG_RUNTIME_DIR", _folder.path.c_str(), 1);
        sockaddr_un address{.sun_family = AF_UNIX};
        (_folder / fmt::format("discord-ipc-{}", number)).copy(address.sun_path, sizeof address.sun_path - 1);
        _listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
        REQUIRE(bind(_listener, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0);
        REQUIRE(listen(_listener, 4) == 0);
    }
    ~Discord() {
        if (_connection >= 0) HangUp();
        close(_listener);
        if (_before.empty())
            unsetenv("XDG_RUNTIME_DIR");
        else
            setenv("XDG_RUNTIME_DIR", _before.c_str(), 1);
    }

    // Leaves -1 behind, so that the destructor doesn't close the same descriptor twice.
    void HangUp() { close(std::exchange(_connection, -1)); }

    // The next frame of the next connection, or of the current one, as "kind text".
    std::string Accept() {
        if (_connection >= 0) HangUp();
        _connection = accept(_listener, nullptr, nullptr);
        // A frame that doesn't come within 20 seconds is read as "nothing", which fails the check
        // instead of hanging the test.
        timeval patience{.tv_sec = 20};
        setsockopt(_connection, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        return Read();
    }
    std::string Read() {
        int32_t head[2];
        if (recv(_connection, head, sizeof head, MSG_WAITALL) != sizeof head) return "nothing";
        std::string text(size_t(head[1]), ' ');
        if (head[1] > 0) recv(_connection, text.data(), text.size(), MSG_WAITALL);
        return fmt::format("{} {}", head[0], text);
    }
    // A size of 0 or more replaces the real one in the header, to fake a broken frame.
    // MSG_NOSIGNAL keeps a closed connection from ending the test process with SIGPIPE.
    void Write(int32_t kind, const std::string& text, int32_t size = -1) {
        int32_t head[] = {kind, size < 0 ? int32_t(text.size()) : size};
        send(_connection, head, sizeof head, MSG_NOSIGNAL);
        send(_connection, text.data(), text.size(), MSG_NOSIGNAL);
    }

private:
    TemporaryFolder _folder{"discord"};
    std::string _before;
    int _listener = -1, _connection = -1;
};

Json Named(const char* name) {
    Json activity = Json::Object();
    activity.Set("details", name);
    return activity;
}

// The whole frame is compared as text, so the members must stand in the order in which Send sets
// them. An empty activity leaves its member out, as when clearing.
std::string Command(const std::string& activity, int nonce) {
    return fmt::format(R"(1 {{"cmd":"SET_ACTIVITY","args":{{"pid":{}{}}},"nonce":"{}"}})", getpid(),
                       activity.empty() ? "" : ",\"activity\":{\"details\":\"" + activity + "\"}", nonce);
}
}

TEST_CASE("Discord is sent the newest activity, again after a lost connection, and its end") {
    Discord discord(3);
    auto client =
        std::make_unique<DiscordIpcClient>("42", DiscordIpcClient::Pace{.betweenSends = 0.3, .retry = 0.1});
    CHECK(discord.Accept() == R"(0 {"v":1,"client_id":"42"})");
    discord.Write(1, R"({"evt":"READY"})");

    client->SetActivity(Named("digs"));
    CHECK(discord.Read() == Command("digs", 1));
    // Set while the first command is still unanswered, so only the second of these should be sent.
    client->SetActivity(Named("sells"));
    client->SetActivity(Named("sleeps"));
    // A ping in place of the answer: it must come back unchanged, and the client goes on waiting.
    discord.Write(3, R"({"a": 1.0})");
    CHECK(discord.Read() == R"(4 {"a": 1.0})");
    // Taken before the answer goes out, so the measured time covers the whole gap of 0.3 seconds;
    // 250 milliseconds leave some slack.
    auto answered = std::chrono::steady_clock::now();
    discord.Write(1, "{}");
    CHECK(discord.Read() == Command("sleeps", 2));
    CHECK(std::chrono::steady_clock::now() - answered > std::chrono::milliseconds(250));

    // Claims 2000000 bytes, above the limit of 1048576, so the client drops the connection and
    // makes a new one.
    discord.Write(1, "", 2'000'000);
    CHECK(discord.Accept().starts_with("0 "));
    discord.Write(1, "");
    // Nothing new was set, so the last activity comes again. The nonce goes on from 2 to 3, as it
    // is counted across connections.
    CHECK(discord.Read() == Command("sleeps", 3));
    discord.Write(1, R"({"evt":"ERROR","data":{"message":"no"}})"); // which is logged

    // The destructor waits for the thread, which needs the answer given below, so it has to run
    // beside this code.
    std::thread end([&] { client.reset(); });
    CHECK(discord.Read() == Command("", 4));
    discord.Write(1, "{}");
    CHECK(discord.Read() == "2 {}");
    end.join();
}

TEST_CASE("texts for Discord have a length that it accepts") {
    // An egg is two UTF-16 units, so 70 of them make 140. The cut at 127 falls inside the 64th,
    // and 63 remain.
    std::string egg = "🥚", many;
    for (int i = 0; i < 70; ++i) many += egg;
    CHECK(DiscordPresence::Field("") == "  ");
    CHECK(DiscordPresence::Field("a") == "a ");
    CHECK(DiscordPresence::Field(std::string(128, 'a')) == std::string(128, 'a'));
    CHECK(DiscordPresence::Field(std::string(200, 'a')) == std::string(127, 'a') + "…");
    CHECK(DiscordPresence::Field(many) == many.substr(0, 63 * egg.size()) + "…");
}

TEST_CASE("the game tells Discord what the player is doing") {
    // The socket must be there before the game creates its client, which looks for it at once.
    Discord discord(0);
    TestContent content{
        {"Prefabs/PF_Presence",
         R"({"components": {"DiscordPresence": {"applicationId": "42", "storeUrl": "https://egg"}}})"}};
    Peer peer({.contentFolder = content.path});
    Peer::Scope scope(peer);
    peer.Start();
    peer.Frame(0.02);
    peer.Frame(0.02);
    CHECK(discord.Accept().find("42") != std::string::npos);
    discord.Write(1, "{}");
    // Skips the kind and the space after it.
    Json command = Json::Parse(discord.Read().substr(2));
    const Json& activity = command["args"]["activity"];
    CHECK(activity["details"].AsText() == "Presence_MainMenu");
    CHECK(activity["timestamps"]["start"].AsInteger() > 0);
    // The menu has no second line, and Build leaves out an empty state.
    CHECK(activity.Find("state") == nullptr);
    CHECK(activity["assets"]["large_image"].AsText() == "logo");
    CHECK(activity["buttons"].Elements()[0]["url"].AsText() == "https://egg");
    // The client still waits for the answer to its command. Hanging up ends that read, so its
    // destructor needn't sit out its one second.
    discord.HangUp();
}

TEST_CASE("Steam tells friends with whom a player is cracking the egg") {
    struct : PlayersPlatform {
        std::string told;
        void SetPresence(const std::string& key, const std::string& value) override {
            told += fmt::format("{}={} ", key, value);
        }
    } steam;
    auto copy = [](const char* path) { return Json::Load(std::string("content/") + path + ".json").Dump(); };
    TestContent content{{"Scenes/Facility", R"({"objects": [
            {"name": "Players", "components": {"NetworkIdentity": {}, "GameManager": {}}},
            {"name": "Day", "id": "day", "components": {"NetworkIdentity": {}, "DayClock": {}, "BreakManager": {"dayClock": "#day"}}}]})"},
                        {"Prefabs/PF_Presence", copy("Prefabs/PF_Presence")},
                        {"Prefabs/PF_NetworkManager", copy("Prefabs/PF_NetworkManager")},
                        {"Prefabs/PF_PlayerController", copy("Prefabs/PF_PlayerController")},
                        {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Player": {}}})"}};
    SessionCrew crew(3, content.path);
    SessionMember& guest = crew[1];
    auto hear = [&] {
        crew.Run(2.1);
        // Also empties the record, so the next check sees only what was told since.
        return std::exchange(steam.told, "");
    };
    auto call = [&](std::initializer_list<const char*> names) {
        crew.Host().Do([&] {
            // Names go to the controllers in their order on the host, so there must be as many
            // names as members.
            auto name = names.begin();
            for (PlayerController* player : GameManager::GetAllPlayerControllers())
                player->steamName = *name++;
        });
    };
    guest.Do([&] { SteamManager::SetPlatform(&steam); });
    // The guest is the second, Bob. The others have blank names and don't count.
    call({"", "Bob", " "});
    CHECK(hear() == "steam_display=#Alone ");
    call({"Ada", "Bob", ""});
    CHECK(hear() == "crew1=Ada steam_display=#Crew1 ");
    guest.Do([] { SteamLobby::Instance()->currentLobbyID = 1; });
    // Ada isn't told again, as only changes are. Cleo's name loses the spaces around it, and the
    // lobby adds the group.
    call({"Ada", "Bob", "  Cleo <3 "});
    CHECK(
        hear() ==
        "crew2=Cleo <3 steam_player_group=9e3779b97f4a7c15 steam_player_group_size=3 steam_display=#Crew2 ");
    CHECK(hear() == "");
    // The platform is a local of this test, so the guest must let go of it before the end.
    guest.Do([] {
        SteamLobby::Instance()->currentLobbyID = 0;
        SteamManager::SetPlatform(nullptr);
    });
}
