// Sessions of several peers that only know each other through the players' platform.
#include "engine/data/Json.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/testing/TestContent.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/daycycle/GameEndController.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/transport/VessaSteamworks.h"
#include "game/services/Achievements.h"
#include "game/services/testing/Gamer.h"
#include "game/session/Version.h"

#include <doctest/doctest.h>

namespace {

using Visibility = SteamLobby::LobbyVisibility;

// Several peers in one process, stepped in turn. They find each other through the folder they
// share, which stands for the players' platform. The helpers express waiting as rounds of frames,
// so the tests can say how many seconds something may take.
struct Friends {
    // Scenes and the player are cut down to what a session needs, while the network manager and
    // the player controller are the game's real prefabs.
    TestContent content = [] {
        auto copy = [](const char* path) {
            return Json::Load(std::string("content/") + path + ".json").Dump();
        };
        return TestContent{
            {"Scenes/Menu", R"({"objects": []})"},
            {"Scenes/Facility",
             R"({"objects": [{"id": "game", "components": {"NetworkIdentity": {}, "GameManager": {}, "GameEndController": {}}}]})"},
            {"Prefabs/PF_NetworkManager", copy("Prefabs/PF_NetworkManager")},
            {"Prefabs/PF_PlayerController", copy("Prefabs/PF_PlayerController")},
            {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Player": {}}})"}};
    }();
    TemporaryFolder folder{"lobbies"};
    // Declared last, so the gamers are destroyed before the folder and the content they use.
    std::vector<std::unique_ptr<Gamer>> all;

    explicit Friends(int number) {
        for (int i = 0; i < number; ++i) Add();
    }

    // Gamers with the same circle are friends. The arguments are those of the program's command
    // line.
    Gamer& Add(std::string circle = "", std::vector<std::string> arguments = {}) {
        all.push_back(std::make_unique<Gamer>(
            Gamer::Options{folder.path, content.path, "Menu", std::move(circle), std::move(arguments)}));
        return *all.back();
    }
    Gamer& operator[](size_t i) { return *all[i]; }

    // Each round counts as 0.02 seconds and gives every gamer one frame, in the order they were
    // added: one second is about 50 rounds. Gamers that aren't in the list stand still.
    void Run(double seconds) {
        for (double now = 0; now < seconds; now += 0.02)
            for (auto& gamer : all) gamer->Frame();
    }
    // Stops as soon as the condition holds. A timeout only returns false, so the caller has to
    // check the result.
    bool RunUntil(const std::function<bool()>& condition, double seconds = 20) {
        for (double now = 0; now < seconds && !condition(); now += 0.02)
            for (auto& gamer : all) gamer->Frame();
        return condition();
    }
    uint64_t Host(Visibility visibility) { // the first one, who then has the world
        Gamer& host = *all[0];
        host.Do([&] { SteamLobby::Instance()->HostLobby(visibility); });
        REQUIRE(RunUntil([&] { return host.Players() == 1; }));
        Run(0.1);
        return host.Lobby().currentLobbyID;
    }
    // An empty result means that no error appeared, which is also the case if nothing happened for
    // 20 seconds. Tests that need proof of entry count the players as well.
    std::string ErrorOfJoining(Gamer& guest, uint64_t lobby) {
        guest.Do([&] { SteamLobby::Instance()->JoinLobby(lobby); });
        RunUntil([&] { return guest.Players() > 0 || !guest.Error().empty(); });
        return guest.Error();
    }
};
}

TEST_CASE("friends meet in a lobby, play, lose each other and meet again") {
    Friends friends(4);
    Gamer &host = friends[0], &invited = friends[1], &late = friends[3];
    uint64_t lobby = friends.Host(Visibility::Friends);
    REQUIRE(lobby != 0);
    // The lobby's type is "friends", so its id appears in the host's presence.
    CHECK(friends[2].Platform().PresenceOf(host.Id(), "lobby") == std::to_string(lobby));

    host.Platform().Invite(invited.Id(), lobby);
    CHECK(friends.RunUntil([&] { return invited.Players() == 2; }));
    CHECK(friends.ErrorOfJoining(friends[2], lobby) == "");
    // Steam starts the game with this argument when an invitation is accepted while it isn't
    // running.
    Gamer& fromOutside = friends.Add("", {"+connect_lobby", std::to_string(lobby)});
    CHECK(friends.RunUntil([&] { return fromOutside.Players() == 4 && host.Players() == 4; }));
    // Four members and no free seat make a limit of 4, so the fifth is refused.
    CHECK(friends.ErrorOfJoining(late, lobby) == "Error_LobbyFull");

    // A player who leaves frees a seat for another.
    invited.Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
    CHECK(friends.RunUntil([&] { return host.Players() == 3; }));
    friends.Run(0.5);
    CHECK(invited.Error() == "");
    CHECK(friends.ErrorOfJoining(late, lobby) == "");
    CHECK(friends.RunUntil([&] { return host.Players() == 4 && late.Players() == 4; }));

    // Players who are invited while playing return to the menu first.
    Gamer& other = friends[1];
    // This is the gamer who was invited first and has just left; now they host a game of their
    // own.
    other.Do([] { SteamLobby::Instance()->HostLobby(Visibility::InviteOnly); });
    REQUIRE(friends.RunUntil([&] { return other.Players() == 1; }));
    other.Platform().Invite(late.Id(), other.Lobby().currentLobbyID);
    CHECK(friends.RunUntil([&] { return other.Players() == 2 && late.Players() == 2; }));
    // The host, friends[2] and the one from outside remain.
    CHECK(host.Players() == 3);

    // But not if they couldn't get in there, as a host would end their own game for nothing.
    other.Do([] { MyNetworkManager::SetClosedToNewPlayers(true); });
    other.Platform().Invite(host.Id(), other.Lobby().currentLobbyID);
    // Long enough for the host to look at the other lobby's data, find it closed and stay.
    friends.Run(2);
    CHECK(host.Players() == 3);
    CHECK(host.log.find("Error_GameClosed") != std::string::npos);
    other.Do([] { MyNetworkManager::SetClosedToNewPlayers(false); });

    // It also works for the same game, if its host has gone silent.
    late.Platform().CutLinks();
    friends.Run(3);
    other.Platform().Invite(late.Id(), other.Lobby().currentLobbyID);
    friends.Run(5);
    CHECK(late.Players() == 2);
    // Two players could still be what is left of the dead session. A server that was heard from
    // within the last second proves that the connection is new.
    CHECK(late.Do([] { return NetworkClient::Server().SilentFor() < 1; }));

    friends[2].Platform().Invite(host.Id(), lobby); // where the host already is
    host.Platform().Invite(friends[2].Id(), lobby);
    friends.Run(1);
    // Had the host followed the invitation, its own game would have ended and taken the others
    // along.
    CHECK(host.Players() == 3);

    host.Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
    CHECK(friends.RunUntil([&] { return !fromOutside.Error().empty() && !friends[2].Error().empty(); }));
    CHECK(fromOutside.Error() == "Error_HostLeft");
    // RefusalFor has no such message: it comes from the platform's answer to entering a lobby that
    // doesn't exist.
    CHECK(friends.ErrorOfJoining(friends[2], lobby) == "Error_LobbyGone");
}

TEST_CASE("a cut connection holds no seat: its player comes back, or somebody else takes it") {
    Friends friends(5);
    Gamer &host = friends[0], &unlucky = friends[3], &other = friends[4];
    uint64_t lobby = friends.Host(Visibility::InviteOnly);
    // The host and three guests fill all four seats, and the fifth friend waits outside.
    for (size_t i = 1; i < 4; ++i) {
        host.Platform().Invite(friends[i].Id(), lobby);
        REQUIRE(friends.RunUntil([&] { return host.Players() == int(i) + 1; }));
    }
    auto loseLine = [&] { // the host isn't told that the player leaves
        unlucky.Platform().CutLinks();
        unlucky.Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
        // Longer than the 2 seconds between the host's looks at the room, so it has noticed who
        // left the lobby.
        friends.Run(3);
        // The dead connection still has its player here, while the published count leaves it out.
        CHECK(host.Players() == 4);
        CHECK(host.Platform().LobbyData(lobby, "player_count") == "3"); // or friends' lists would hide it
    };
    loseLine();
    // Three seats are taken by those who are still members, so the limit is 3 + 1 and the player
    // fits in, although the host still sees four.
    CHECK(friends.ErrorOfJoining(unlucky, lobby) == "");
    CHECK(friends.RunUntil([&] { return unlucky.Players() == 4; }));
    // Not five: the returning player doesn't stand beside their old self.
    CHECK(host.Players() == 4);

    loseLine();
    host.Platform().Invite(other.Id(), lobby);
    CHECK(friends.RunUntil([&] { return other.Players() == 4; }));
    CHECK(other.Error() == "");
    CHECK(host.Players() == 4);
}

TEST_CASE("a session also works over old-style packets") {
    Friends friends(3);
    // Switched on every peer before there is a lobby, so that no session mixes the two kinds of
    // packets.
    for (auto& gamer : friends.all)
        gamer->Do([] { GameObject::Find<VessaSteamworks>()->UseNextGenSteamNetworking = false; });
    uint64_t lobby = friends.Host(Visibility::Friends);
    CHECK(friends.ErrorOfJoining(friends[1], lobby) == "");
    CHECK(friends.ErrorOfJoining(friends[2], lobby) == "");
    CHECK(friends.RunUntil([&] { return friends[1].Players() == 3; }));
    friends[1].Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
    CHECK(friends.RunUntil([&] { return friends[2].Players() == 2; }));
    friends[0].Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
    CHECK(friends.RunUntil([&] { return friends[2].Error() == "Error_HostLeft"; }));
}

TEST_CASE("nobody gets in against the host's will") {
    Friends friends(2);
    // From another circle, and so nobody's friend here. The lobby's data gives no reason to refuse
    // them, so the message comes from the platform's answer.
    Gamer &host = friends[0], &guest = friends[1], &stranger = friends.Add("strangers");
    uint64_t lobby = friends.Host(Visibility::Friends);
    CHECK(friends.ErrorOfJoining(stranger, lobby) == "Error_InviteOnly");

    // Not even around the lobby, with just the host's id.
    stranger.Do([&] { MyNetworkManager::Instance()->JoinSteamHost(std::to_string(host.Id())); });
    CHECK(friends.RunUntil([&] { return stranger.Error() == "Error_ConnectFailed"; }));
    // Shows that the attempt did reach the host and was turned down there, rather than getting
    // lost on the way.
    CHECK(host.log.find("who is not in the lobby") != std::string::npos);
    CHECK(host.Players() == 1);

    // Refusals by the lobby's data, each for a different reason.
    struct {
        const char *key, *value, *error;
    } cases[] = {{"version", "another", "Error_VersionMismatch"},
                 {"closed", "1", "Error_GameClosed"},
                 {"ending", "1", "Error_StoryOver"},
                 {"alive", "1000", "Error_JoinFailed"},
                 {"HostAddress", "77", "Error_JoinFailed"},
                 {"HostAddress", "here", "Error_JoinFailed"}};
    // One value is falsified at a time and then put back. The host writes "closed" and "ending"
    // only when they change, so it doesn't correct them in between. The two host addresses pass
    // the checks before entering and fail in HostIsInLobby: 77 is no member, and "here" is no
    // number.
    for (auto& [key, value, error] : cases) {
        std::string before = host.Platform().LobbyData(lobby, key);
        host.Platform().SetLobbyData(lobby, key, value);
        friends.Run(0.04);
        CHECK_MESSAGE(friends.ErrorOfJoining(guest, lobby) == error, key);
        // Matters most for the host addresses, where the guest had already entered and must have
        // left again.
        CHECK(guest.Lobby().currentLobbyID == 0);
        host.Platform().SetLobbyData(lobby, key, before);
    }
    friends.Run(0.04);
    // With everything restored the same guest gets in, so the refusals were due to the changed
    // values.
    CHECK(friends.ErrorOfJoining(guest, lobby) == "");
    CHECK(friends.RunUntil([&] { return host.Players() == 2; }));
}

TEST_CASE("while the story ends, only those who were there can get back in, and after that nobody") {
    Friends friends(3);
    Gamer &host = friends[0], &guest = friends[1], &stranger = friends[2];
    uint64_t lobby = friends.Host(Visibility::Friends);
    CHECK(friends.ErrorOfJoining(guest, lobby) == "");
    host.Do([] { GameEndController::Instance()->ServerEndingStarted(); });
    friends.Run(0.1);
    // Everybody who was there is still in the lobby, so nobody is awaited and "ending" is
    // published.
    CHECK(friends.ErrorOfJoining(stranger, lobby) == "Error_StoryOver");

    auto leave = [&] {
        guest.Do([] { MyNetworkManager::Instance()->ReturnToMenu(); });
        // The host needs a look at the room to see that a member is missing. From then on
        // AwaitsFriend holds and the lobby opens again.
        friends.Run(3);
        CHECK(host.Players() == 1);
    };
    leave();
    // The lobby is open for the guest's sake now, yet the stranger still gets the same answer.
    CHECK(friends.ErrorOfJoining(stranger, lobby) == "Error_StoryOver");
    CHECK(friends.ErrorOfJoining(guest, lobby) == "");
    CHECK(friends.RunUntil([&] { return host.Players() == 2; }));
    leave();
    host.Do([] { GameEndController::Instance()->ServerEndGame(GameEnding::Escaped); });
    friends.Run(0.1);
    // With an ending reached, AwaitsFriend is false whoever is missing, so even the guest stays
    // out.
    CHECK(friends.ErrorOfJoining(guest, lobby) == "Error_StoryOver");
}

TEST_CASE("a host without a player has room for four, and earns no achievements") {
    Friends friends(2);
    Gamer &host = friends[0], &guest = friends[1];
    host.Do([] {
        // Set before hosting, because the size of the lobby is derived from it.
        MyNetworkManager::Instance()->hostPlays = false;
        SteamLobby::Instance()->HostLobby(Visibility::Friends);
    });
    // Friends::Host can't be used, as it waits for the host's own player, and there is none.
    friends.Run(3);
    CHECK(friends.ErrorOfJoining(guest, host.Lobby().currentLobbyID) == "");
    friends.Run(1);
    // Two members, of whom only the guest takes a seat: 2 + (4 - 1) = 5.
    CHECK(host.Platform().LobbySeats(host.Lobby().currentLobbyID) == 5);
    host.Do([] { Achievements::ServerGrantCrew("BREACH"); });
    CHECK(host.log.find("BREACH") == std::string::npos);
    CHECK(friends.RunUntil([&] { return guest.log.find("Unlocked BREACH") != std::string::npos; }, 2));
}

TEST_CASE("without the platform the game says so once, and can be played alone") {
    Friends friends(0);
    // Gets no folder for a platform, unlike the gamers in Friends.
    Gamer alone({.content = friends.content.path, .menu = "Menu"});
    alone.Do([] { SteamLobby::Instance()->HostLobby(Visibility::Public); });
    CHECK(alone.Error() == "Error_SteamOffline");
    // The failed attempt returned before setting isConnecting, so hosting offline isn't blocked by
    // it.
    alone.Do([] {
        SteamLobby::Instance()->OpenInviteDialog();
        SteamLobby::Instance()->HostOffline();
    });
    for (int i = 0; i < 100; ++i) alone.Frame();
    CHECK(alone.Players() == 1);
    CHECK(alone.Do([] { return MyNetworkManager::IsOfflineSession(); }));
    size_t said = alone.log.find("Steam does not run here");
    CHECK(said != std::string::npos);
    // Searches on from behind the first message, to make sure that several calls without Steam
    // don't repeat it.
    CHECK(alone.log.find("Steam does not run here", said + 1) == std::string::npos);
}

TEST_CASE("lobby members hold a seat for a while, and the host can close the game") {
    Friends friends(1);
    Gamer& host = friends[0];
    uint64_t lobby = friends.Host(Visibility::Friends);
    // Lets time pass and returns the limit that the host has published by then.
    auto seats = [&](double seconds) {
        friends.Run(seconds);
        return host.Platform().LobbySeats(lobby);
    };
    // The host alone: 1 member + 3 free seats.
    CHECK(seats(2) == 4);

    // Not in the list of friends, so it only moves when the test gives it a frame.
    Gamer idle(
        {.platform = friends.folder.path, .content = friends.content.path}); // enters, but stays in the menu
    idle.Frame();
    idle.Do([&] { idle.Platform().JoinLobby(lobby); });
    // The idle member holds a seat: 2 members + 2 free.
    CHECK(seats(4) == 4);
    // After 64 seconds in all the grace of 60 is over. The member is still in the lobby but holds
    // no seat: 2 + 3.
    CHECK(seats(60) == 5);
    idle.Do([&] { idle.Platform().LeaveLobby(lobby); });
    CHECK(seats(4) == 4);

    host.Do([] { MyNetworkManager::SetClosedToNewPlayers(true); });
    Gamer& late = friends.Add();
    friends.Run(0.1);
    CHECK(friends.ErrorOfJoining(late, lobby) == "Error_GameClosed");
    std::optional<LobbyEntry> entry;
    idle.Do([&] {
        idle.Platform().lobbyEntered.AddStatic(&entry, [&](uint64_t, LobbyEntry how) { entry = how; });
        // Goes straight to the platform, past RefusalFor, so only the lobby's joinable state can
        // keep it out.
        idle.Platform().JoinLobby(lobby); // without asking first
    });
    idle.Frame();
    CHECK(entry == LobbyEntry::NotAllowed);
    host.Do([] { MyNetworkManager::SetClosedToNewPlayers(false); });
    friends.Run(0.1);
    CHECK(friends.ErrorOfJoining(late, lobby) == "");
}

namespace {
// It is running, but only answers when told to.
struct SlowPlatform : PlayersPlatform {
    std::string asked;
    bool Start() override { return true; }
    uint64_t User() const override { return 5; }
    // Claims that the data is on its way, but it never comes, so AskForData waits its full 3
    // seconds.
    bool FetchLobbyData(uint64_t) override { return true; }
    void CreateLobby(LobbyType, int seats) override { asked += fmt::format("create/{} ", seats); }
    void JoinLobby(uint64_t lobby) override { asked += fmt::format("join{} ", lobby); }
    void LeaveLobby(uint64_t lobby) override { asked += fmt::format("leave{} ", lobby); }
};
}

TEST_CASE("answers that come too late are undone") {
    Friends friends(0);
    Gamer gamer(
        {.content = friends.content.path, .menu = "Menu", .install = std::make_unique<SlowPlatform>()});
    SlowPlatform& platform =
        *gamer.Do([] { return dynamic_cast<SlowPlatform*>(&PlayersPlatform::Current()); });
    // Returns what the platform was asked since the last call and forgets it, so each check sees
    // only its own period.
    auto run = [&](double seconds) {
        for (double now = 0; now < seconds; now += 0.02) gamer.Frame();
        return std::exchange(platform.asked, "");
    };
    run(0.1);
    std::string failures;
    gamer.Do([&] {
        SteamLobby::ConnectFailed().AddStatic(&failures, [&](auto& key) { failures += key + " "; });
        SteamLobby::Instance()->HostLobby(Visibility::Friends);
        SteamLobby::Instance()->HostLobby(Visibility::Friends); // one at a time
        SteamLobby::Instance()->JoinLobby(3);
    });
    // One request from three calls, and after 29 of the 30 seconds no failure yet.
    CHECK(run(29) == "create/4 ");
    CHECK(failures == "");
    run(2);
    CHECK(failures == "Error_HostFailed ");
    // The lobby was created after all, and has to be left because the attempt has already been
    // reported as failed.
    gamer.Do([&] { platform.lobbyCreated.Raise(PlatformResult::Ok, 8); });
    CHECK(run(1) == "leave8 ");

    gamer.Do([] { SteamLobby::Instance()->JoinLobby(9); });
    // Just short of the 3 seconds for the data, so nothing has been asked of the platform.
    CHECK(run(2.9) == "");
    CHECK(run(1) == "join9 "); // its data didn't arrive, so the platform decides
    // The join was sent less than a second ago, so this takes it past its 30 seconds too.
    run(30);
    CHECK(failures == "Error_HostFailed Error_JoinFailed ");
    gamer.Do([&] { platform.lobbyEntered.Raise(9, LobbyEntry::Success); });
    CHECK(run(1) == "leave9 ");

    // The player gives up in the meantime.
    gamer.Do([] { SteamLobby::Instance()->JoinLobby(9); });
    // Past the wait for the data but well within the wait for the answer, so the join is under
    // way.
    run(4);
    gamer.Do([&] {
        SteamLobby::Instance()->LeaveCurrentLobby();
        platform.lobbyEntered.Raise(9, LobbyEntry::Success);
    });
    // Left exactly once: giving up had no current lobby to leave, and the late success is what
    // gets undone.
    CHECK(run(1) == "leave9 ");
    CHECK(gamer.Lobby().currentLobbyID == 0);
    CHECK(gamer.Players() == 0);
}
