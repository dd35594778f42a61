// Sessions of several peers that know each other only from the players' platform.
#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/services/SharedPlatform.h"
#include "game/hud/LoadingScreen.h"
#include "game/services/SteamLobby.h"
#include "game/services/SteamManager.h"
#include "game/session/GameManager.h"
#include "game/session/MyNetworkManager.h"
#include "game/session/Version.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <unistd.h>

namespace {

using Visibility = SteamLobby::LobbyVisibility;

// One player's whole program inside the test: a peer of its own, and a platform that meets the
// others' only in a shared folder. Much of the game's state belongs to the current peer, so work
// on a gamer goes through Do or Frame, which make its peer the current one for that time.
class Gamer {
public:
    struct Options {
        std::string content, platform; // folders; no platform: it does not run
        std::string circle = {};
        std::vector<std::string> arguments = {};
    };

    explicit Gamer(const Options& options)
        : peer({.name = "gamer", .contentFolder = options.content, .arguments = options.arguments}) {
        // A listener lives only as long as one call, so the log collects this gamer's lines even
        // though all of them run in one process.
        LogListener listener = Listen();
        Peer::Scope scope(peer);
        // Without a folder nothing is installed, and the gamer plays as on a machine without the
        // platform.
        if (!options.platform.empty()) {
            auto platform = std::make_unique<SharedPlatform>(options.platform);
            platform->circle = options.circle;
            PlayersPlatform::Install(std::move(platform));
        }
        peer.Start();
        Scenes::Load("Menu");
        Instantiate(*Assets::LoadTemplate("Prefabs/PF_NetworkManager"))
            .Get<MyNetworkManager>()
            ->offlineScene = "Menu";
    }
    ~Gamer() {
        LogListener listener = Listen();
        Peer::Scope scope(peer);
        // Destroyed while the peer is still whole and current; the peer itself goes after this
        // body.
        DestroyNow(MyNetworkManager::Instance()->gameObject);
    }

    template <class Function>
    auto Do(Function&& function) {
        LogListener listener = Listen();
        Peer::Scope scope(peer);
        return function();
    }
    void Frame() {
        LogListener listener = Listen();
        peer.Frame(0.02);
    }

    // Only the lookup runs in the gamer's peer. Fields can be read from the result directly, but
    // methods that use the peer's state, such as HostLobby, have to be called inside Do.
    SteamLobby& Lobby() {
        return *Do([] { return SteamLobby::Instance(); });
    }
    // The cast holds only for gamers that were given a platform folder.
    SharedPlatform& Platform() {
        return *Do([] { return static_cast<SharedPlatform*>(&PlayersPlatform::Current()); });
    }
    uint64_t Id() { return Platform().User(); }
    int Players() { // that it sees in its game
        return Do([] { return int(GameManager::GetAllPlayerControllers().size()); });
    }
    std::string Error() {
        return Do([] { return LoadingScreen::Current().Error(); });
    }

    Peer peer;
    std::string log;

private:
    LogListener Listen() {
        return LogListener([this](LogLevel, std::string_view text) { log += std::string(text) + "\n"; });
    }
};

// A group of gamers on one platform folder, run in turn by one loop. The scenes hold just what a
// session needs, while the network manager and player controller are the game's own prefabs, read
// from "content/" under the working directory.
struct Friends {
    TestContent content = [] {
        auto copy = [](const char* path) {
            return Json::Load(std::string("content/") + path + ".json").Dump();
        };
        return TestContent{
            {"Scenes/Menu", R"({"objects": []})"},
            {"Scenes/Facility",
             R"({"objects": [{"id": "game", "components": {"NetworkIdentity": {}, "GameManager": {}}}]})"},
            {"Prefabs/PF_NetworkManager", copy("Prefabs/PF_NetworkManager")},
            {"Prefabs/PF_PlayerController", copy("Prefabs/PF_PlayerController")},
            {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {}, "Player": {}}})"}};
    }();
    // The process id keeps test runs at the same time apart. Test cases within one run share the
    // name, so the folder is emptied before and after each.
    std::string folder =
        fmt::format("{}/lobbies-{}", std::filesystem::temp_directory_path().string(), getpid());
    // Held by pointer, so references to gamers stay valid when Add makes the vector grow, as the
    // tests below rely on.
    std::vector<std::unique_ptr<Gamer>> all;

    explicit Friends(int number) {
        std::filesystem::remove_all(folder);
        for (int i = 0; i < number; ++i) Add();
    }
    ~Friends() {
        // The gamers go first, because their platforms work in the folder that is removed next.
        all.clear();
        std::filesystem::remove_all(folder);
    }

    Gamer& Add(std::string circle = "", std::vector<std::string> arguments = {}) {
        all.push_back(std::make_unique<Gamer>(
            Gamer::Options{content.path, folder, std::move(circle), std::move(arguments)}));
        return *all.back();
    }
    Gamer& operator[](size_t i) { return *all[i]; }

    // Time is counted in frames, not by the clock: each round gives every gamer one frame of 0.02
    // seconds, in the order they were added.
    void Run(double seconds) {
        for (double now = 0; now < seconds; now += 0.02)
            for (auto& gamer : all) gamer->Frame();
    }
    // The condition is tested before each round and once more at the end, so if it already holds
    // no frame runs. The default of 20 seconds is about 1000 rounds.
    bool RunUntil(const std::function<bool()>& condition, double seconds = 20) {
        for (double now = 0; now < seconds && !condition(); now += 0.02)
            for (auto& gamer : all) gamer->Frame();
        return condition();
    }
    uint64_t Host(Visibility visibility) { // the first one, who then has the world
        Gamer& host = *all[0];
        host.Do([&] { SteamLobby::Instance()->HostLobby(visibility); });
        // The host's own player has to be there before anything else makes sense, so a failure
        // ends the test here.
        REQUIRE(RunUntil([&] { return host.Players() == 1; }));
        Run(0.1);
        return host.Lobby().currentLobbyID;
    }
    // Returns an empty text if the guest got in, but also if nothing happened in 20 seconds; after
    // an expected success the tests therefore check the number of players too. An error still on
    // the loading screen ends the wait at once.
    std::string ErrorOfJoining(Gamer& guest, uint64_t lobby) {
        guest.Do([&] { SteamLobby::Instance()->JoinLobby(lobby); });
        RunUntil([&] { return guest.Players() > 0 || !guest.Error().empty(); });
        return guest.Error();
    }
};
}

TEST_CASE("friends meet in a lobby, play, lose and find each other") {
    Friends friends(4);
    Gamer &host = friends[0], &invited = friends[1], &late = friends[3];
    uint64_t lobby = friends.Host(Visibility::Friends);
    REQUIRE(lobby != 0);
    // Read by a third gamer, so it shows that the host's presence reaches others.
    CHECK(friends[2].Platform().PresenceOf(host.Id(), "lobby") == std::to_string(lobby));

    host.Platform().Invite(invited.Id(), lobby);
    CHECK(friends.RunUntil([&] { return invited.Players() == 2; }));
    CHECK(friends.ErrorOfJoining(friends[2], lobby) == "");
    // Starts with the lobby on its command line and joins without any further call.
    Gamer& fromOutside = friends.Add("", {"+connect_lobby", std::to_string(lobby)});
    CHECK(friends.RunUntil([&] { return fromOutside.Players() == 4 && host.Players() == 4; }));
    // Host, invited, friends[2] and fromOutside fill the four seats, so the fifth is turned away.
    CHECK(friends.ErrorOfJoining(late, lobby) == "Error_LobbyFull");

    // Who goes leaves a seat for another.
    invited.Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
    CHECK(friends.RunUntil([&] { return host.Players() == 3; }));
    friends.Run(0.5);
    // Leaving by choice shows no error, unlike losing the host below.
    CHECK(invited.Error() == "");
    CHECK(friends.ErrorOfJoining(late, lobby) == "");
    CHECK(friends.RunUntil([&] { return host.Players() == 4 && late.Players() == 4; }));

    // Who is invited while playing goes back to the menu first.
    Gamer& other = friends[1];
    // This is the gamer that left above, now with a second lobby.
    other.Do([] { SteamLobby::Instance()->HostLobby(Visibility::InviteOnly); });
    REQUIRE(friends.RunUntil([&] { return other.Players() == 1; }));
    other.Platform().Invite(late.Id(), other.Lobby().currentLobbyID);
    CHECK(friends.RunUntil([&] { return other.Players() == 2 && late.Players() == 2; }));
    // The late one gave up its seat in the first game, which leaves the host, friends[2] and
    // fromOutside.
    CHECK(host.Players() == 3);

    host.Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
    CHECK(friends.RunUntil([&] { return !fromOutside.Error().empty() && !friends[2].Error().empty(); }));
    CHECK(fromOutside.Error() == "Error_HostLeft");
    // The lobby went with its host, so its old id leads nowhere.
    CHECK(friends.ErrorOfJoining(friends[2], lobby) == "Error_LobbyGone");
}

TEST_CASE("nobody gets in against the host's will") {
    Friends friends(2);
    Gamer &host = friends[0], &guest = friends[1], &stranger = friends.Add("strangers");
    uint64_t lobby = friends.Host(Visibility::Friends);
    // The stranger belongs to another circle and so isn't a friend of the host; knowing the
    // lobby's id isn't enough.
    CHECK(friends.ErrorOfJoining(stranger, lobby) == "Error_InviteOnly");

    // Nor past the lobby, by the host's id alone.
    stranger.Do([&] { MyNetworkManager::Instance()->JoinSteamHost(std::to_string(host.Id())); });
    CHECK(friends.RunUntil([&] { return stranger.Error() == "Error_ConnectFailed"; }));
    // The host's log shows that the host itself refused, and that the connection didn't fail for
    // some other reason.
    CHECK(host.log.find("who is not in the lobby") != std::string::npos);
    CHECK(host.Players() == 1);

    // The door that the lobby's data tells of, each time with another reason.
    struct {
        // The last two cases differ: 77 is a number but not the host's id, and "here" isn't a
        // number at all.
        const char *key, *value, *error;
    } cases[] = {{"version", "another", "Error_VersionMismatch"},
                 {"closed", "1", "Error_GameClosed"},
                 {"alive", "1000", "Error_JoinFailed"},
                 {"HostAddress", "77", "Error_JoinFailed"},
                 {"HostAddress", "here", "Error_JoinFailed"}};
    for (auto& [key, value, error] : cases) {
        // The old value is put back after each case, so each refusal comes from one changed entry
        // alone.
        std::string before = host.Platform().LobbyData(lobby, key);
        host.Platform().SetLobbyData(lobby, key, value);
        friends.Run(0.04);
        CHECK_MESSAGE(friends.ErrorOfJoining(guest, lobby) == error, key);
        // A refused guest must not be left sitting in the lobby.
        CHECK(guest.Lobby().currentLobbyID == 0);
        host.Platform().SetLobbyData(lobby, key, before);
    }
    friends.Run(0.04);
    // With all entries restored the same guest gets in, so the refusals above came from the
    // changed values.
    CHECK(friends.ErrorOfJoining(guest, lobby) == "");
    CHECK(friends.RunUntil([&] { return host.Players() == 2; }));
}

TEST_CASE("without the platform the game says so once, and plays alone") {
    // Holds no gamers here and only lends its content folder.
    Friends friends(0);
    Gamer alone({friends.content.path, ""});
    alone.Do([] { SteamLobby::Instance()->HostLobby(Visibility::Public); });
    // The error is there before any frame has run.
    CHECK(alone.Error() == "Error_SteamOffline");
    alone.Do([] {
        SteamLobby::Instance()->OpenInviteDialog();
        SteamLobby::Instance()->HostOffline();
    });
    // A hundred frames are two seconds of game time.
    for (int i = 0; i < 100; ++i) alone.Frame();
    CHECK(alone.Players() == 1);
    CHECK(alone.Do([] { return MyNetworkManager::IsOfflineSession(); }));
    size_t said = alone.log.find("Steam does not run here");
    CHECK(said != std::string::npos);
    // Three calls needed the platform or did without it, yet a search from just behind the first
    // hit finds no second message.
    CHECK(alone.log.find("Steam does not run here", said + 1) == std::string::npos);
}
