/*
 * Apart from the absent platform in the first test, several platforms run in one process and meet
 * through one folder, and what each hears is compared with a short log. Friends starts anna and
 * ben there; its Pump gives each a turn and hands back what was logged since. Calls such as
 * Connect or Invite only start something, and the outcome arrives when the platform concerned is
 * pumped. anna's turn comes first: what she does in it can reach ben in the same round, while his
 * reply waits for the next.
 */
#include "engine/services/SharedPlatform.h"

#include "engine/objects/Peer.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fmt/format.h>
#include <fstream>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Two friends on one machine.
struct Friends {
    std::string folder =
        fmt::format("{}/platform-{}", std::filesystem::temp_directory_path().string(), getpid());
    // Members are destroyed in reverse order, so the scope is in place before the platforms are
    // built and outlasts them.
    Peer peer{{}};
    Peer::Scope scope{peer};
    std::string log;
    std::unique_ptr<SharedPlatform> anna = std::make_unique<SharedPlatform>(folder);
    std::unique_ptr<SharedPlatform> ben = std::make_unique<SharedPlatform>(folder);

    Friends() {
        // The platforms are built by now but not started, so leftovers of an earlier run with the
        // same process id are gone before either joins. Starting anna first makes her Player 1.
        std::filesystem::remove_all(folder);
        REQUIRE(anna->Start());
        REQUIRE(ben->Start());
        Hear(*anna, "anna");
        Hear(*ben, "ben");
    }
    ~Friends() {
        anna = nullptr;
        ben = nullptr;
        std::filesystem::remove_all(folder);
    }

    // Enum values are logged as numbers: anna:created1 is PlatformResult::Ok, ben:entered3 is
    // LobbyEntry::NotAllowed. The listeners keep the bare name pointer, so the name must outlive
    // them, as the literals do.
    void Hear(PlayersPlatform& platform, const char* name) {
        platform.lobbyCreated.AddStatic(this, [=, this](PlatformResult result, uint64_t) {
            log += fmt::format("{}:created{} ", name, int(result));
        });
        platform.lobbyEntered.AddStatic(this, [=, this](uint64_t, LobbyEntry entry) {
            log += fmt::format("{}:entered{} ", name, int(entry));
        });
        platform.lobbyJoinRequested.AddStatic(
            this, [=, this](uint64_t) { log += fmt::format("{}:invited ", name); });
        platform.lobbyDataChanged.AddStatic(this, [=, this](uint64_t, uint64_t, bool success) {
            log += fmt::format("{}:data{} ", name, int(success));
        });
        // The slash shows that a reason was given: state 4 with reason 1001 and text bye gives
        // anna:4/bye, state 5 with reason 0 gives ben:5nobody listens there.
        platform.linkChanged.AddStatic(this, [=, this](const LinkChange& change) {
            log += fmt::format("{}:{}{}{} ", name, int(change.state), change.endReason ? "/" : "",
                               change.endText);
        });
    }
    std::string Pump() {
        anna->Pump();
        ben->Pump();
        return std::exchange(log, "");
    }
};
}

TEST_CASE("without a platform, every call answers that there is none") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    PlayersPlatform& absent = PlayersPlatform::Current();
    std::string log;
    absent.lobbyCreated.AddStatic(
        &log, [&](PlatformResult result, uint64_t) { log += fmt::format("created{} ", int(result)); });
    absent.lobbyEntered.AddStatic(
        &log, [&](uint64_t, LobbyEntry entry) { log += fmt::format("entered{} ", int(entry)); });
    CHECK(!absent.Start());
    CHECK(absent.User() == 0);
    absent.CreateLobby(LobbyType::Public, 4);
    absent.JoinLobby(5);
    auto canceled = absent.FindBoard("MOST_EGGS", [&](auto&) { log += "never "; });
    absent.FindBoard("MOST_EGGS",
                     [&](const std::optional<uint64_t>& board) { log += board ? "found" : "none "; });
    CHECK(log == "");
    absent.Cancel(canceled);
    absent.Pump();
    // The answers come in the order of the calls: 3 is NoConnection, 5 is Error, and the board's
    // answer has no value.
    CHECK(log == "created3 entered5 none ");
}

TEST_CASE("friends on one machine meet in lobbies") {
    Friends friends;
    SharedPlatform &anna = *friends.anna, &ben = *friends.ben;
    friends.Pump();
    CHECK(anna.Friends() == std::vector<uint64_t>{ben.User()});
    CHECK(anna.UserName() == "Player 1");
    CHECK(anna.NameOf(ben.User()) == "Player 2");

    uint64_t lobby = 0;
    anna.lobbyCreated.AddStatic(&lobby, [&](PlatformResult, uint64_t made) { lobby = made; });
    anna.CreateLobby(LobbyType::Private, 2);
    CHECK(friends.Pump() == "anna:created1 anna:entered1 ");
    ben.JoinLobby(lobby);
    CHECK(friends.Pump() == "ben:entered3 ");
    anna.Invite(ben.User(), lobby);
    CHECK(friends.Pump() == "ben:invited ");
    // Until now an invitation led straight to lobbyJoinRequested. With this set, invited comes
    // first, and the request follows only once the listener below calls AcceptInvitation.
    ben.asksBeforeJoining = true;
    ben.invited.AddStatic(&lobby, [&](uint64_t from, uint64_t to) {
        CHECK(from == anna.User());
        ben.AcceptInvitation(to);
    });
    anna.Invite(ben.User(), lobby);
    CHECK(friends.Pump() == "ben:invited ");
    ben.JoinLobby(lobby);
    CHECK(friends.Pump() == "ben:entered1 ");
    anna.SetLobbyData(lobby, "version", "1.0");
    CHECK(friends.Pump() == "anna:data1 ben:data1 ");
    CHECK(ben.LobbyData(lobby, "version") == "1.0");
    ben.SetLobbyData(lobby, "version", "2.0"); // not the owner
    CHECK(friends.Pump() == "");

    // Others find public lobbies with free seats by their data.
    SharedPlatform carl(friends.folder);
    carl.circle = "strangers";
    carl.Start();
    friends.Pump();
    CHECK(carl.Friends().empty());
    CHECK(anna.Friends() == std::vector<uint64_t>{ben.User()});
    std::vector<uint64_t> found;
    auto search = [&] {
        carl.FindLobbies({.data = {{"version", "1.0"}}, .freeSeats = 1},
                         [&](auto& lobbies) { found = *lobbies; });
        carl.Pump();
        return found.size();
    };
    // Three seats with two members leave one free, and the version matches, so only the type can
    // hide the lobby.
    anna.SetLobbySeats(lobby, 3);
    anna.SetLobbyType(lobby, LobbyType::FriendsOnly);
    CHECK(search() == 0);
    carl.JoinLobby(lobby);
    carl.Pump();
    CHECK(carl.LobbyMembers(lobby).size() == 2);

    anna.SetLobbyType(lobby, LobbyType::Public);
    // Now the type allows it, but 2 seats less 2 members leave none free. With 3 seats, one is
    // just enough.
    anna.SetLobbySeats(lobby, 2);
    CHECK(search() == 0);
    anna.SetLobbySeats(lobby, 3);
    CHECK(search() == 1);
    carl.JoinLobby(lobby);
    carl.Pump();
    CHECK(carl.LobbyMembers(lobby).size() == 3);

    // The lobby passes to those who stay, and ends with the last one.
    friends.anna = nullptr;
    // From here on anna refers to a destroyed platform and Friends::Pump would follow a null
    // pointer, so carl and ben are pumped directly.
    carl.Pump();
    CHECK(carl.LobbyOwner(lobby) == ben.User());
    carl.LeaveLobby(lobby);
    ben.LeaveLobby(lobby);
    carl.Stop();
    ben.FetchLobbyData(lobby);
    friends.log.clear();
    ben.Pump();
    CHECK(friends.log == "ben:data0 ");

    // A program that crashed leaves nobody behind.
    if (pid_t other = fork(); other != 0) {
        waitpid(other, nullptr, 0);
    } else {
        SharedPlatform dora(friends.folder);
        dora.Start();
        dora.CreateLobby(LobbyType::Public, 4);
        // Ends the child without destructors: dora never gets to stop, and the child neither
        // deletes the folder nor runs on through the tests.
        _exit(0);
    }
    ben.Pump();
    auto playing = [&] {
        auto friends = ben.Friends();
        return std::count_if(friends.begin(), friends.end(),
                             [&](uint64_t id) { return ben.GamePlayedBy(id); });
    };
    // dora still counts after a Pump; she is gone once ben has changed something himself.
    CHECK(playing() == 1);
    ben.SetPresence("status", "alone");
    CHECK(playing() == 0);
}

TEST_CASE("a name always means the same user, whom friends and strangers know in different ways") {
    Friends friends;
    SharedPlatform& ben = *friends.ben;
    // Name and circle are set before Start, and the Pump lets anna and ben notice the newcomer.
    // Null means that Start refused.
    auto start = [&](const char* name, const char* circle) {
        auto platform = std::make_unique<SharedPlatform>(friends.folder);
        platform->name = name;
        platform->circle = circle;
        bool started = platform->Start();
        friends.Pump();
        return started ? std::move(platform) : nullptr;
    };
    auto carl = start("Carl", "");
    REQUIRE(carl);
    uint64_t id = carl->User();
    CHECK(ben.NameOf(id) == "Carl");
    CHECK(!start("Carl", "")); // is already playing
    carl = nullptr;
    friends.Pump();
    CHECK(ben.RelationshipTo(id) == Relationship::Friend); // asleep
    CHECK(!ben.GamePlayedBy(id));

    carl = start("Carl", "elsewhere");
    REQUIRE(carl);
    CHECK(carl->User() == id);
    CHECK(ben.RelationshipTo(id) == Relationship::None);
    std::string told;
    ben.userChanged.AddStatic(&told, [&](uint64_t user, bool) { told += ben.NameOf(user); });
    // A stranger's name is empty until fetched. The first fetch returns true because userChanged
    // will follow, the second false because the name is already there.
    CHECK(ben.NameOf(id) == "");
    CHECK(ben.FetchUser(id, true));
    friends.Pump();
    CHECK(told == "Carl");
    CHECK(!ben.FetchUser(id, true));

    int picture = 0;
    ben.avatarLoaded.AddStatic(&picture, [&](uint64_t, int image) { picture = image; });
    // The first call answers -1, avatarLoaded brings the number, and later calls return it at
    // once. An unknown user such as 77 has no image, which is 0.
    CHECK(ben.AvatarOf(id) == -1);
    friends.Pump();
    REQUIRE(picture > 0);
    CHECK(ben.AvatarOf(id) == picture);
    std::optional<PlatformImage> image = ben.Image(picture);
    REQUIRE(image);
    CHECK(image->rgba.size() == size_t(image->width * image->height * 4));
    CHECK(ben.AvatarOf(77) == 0);
}

TEST_CASE("friends connect without an address") {
    Friends friends;
    SharedPlatform &anna = *friends.anna, &ben = *friends.ben;
    CHECK(ben.Connect(anna.User(), {}) != 0);
    CHECK(friends.Pump() == "ben:5nobody listens there ");

    uint32_t atAnna = 0;
    anna.linkChanged.AddStatic(&atAnna, [&](const LinkChange& change) {
        if (change.state == LinkState::Connecting) anna.Accept(atAnna = change.link);
    });
    REQUIRE(anna.Listen({.sendBufferBytes = 100'000}));
    uint32_t atBen = ben.Connect(anna.User(), {});
    // anna hears Connecting (1) and accepts in her turn, ben then finds the link Connected (3),
    // and anna learns that only in her next turn.
    CHECK(friends.Pump() == "anna:1 ben:3 ");
    CHECK(friends.Pump() == "anna:3 ");

    // Messages arrive whole and in order. When the buffer is full, the sender is told and tries again.
    std::vector<uint8_t> large(60'000);
    // The first byte numbers the messages: 0 in the first, then the count of those sent before.
    // The refused one isn't counted. As the number is one byte, the check of the order works for
    // up to 256 messages.
    int sent = 0, received = 0;
    while (anna.Send(atAnna, large, true) == PlatformResult::Ok) large[0] = uint8_t(++sent);
    CHECK(sent > 1);
    CHECK(anna.Send(atAnna, large, true) == PlatformResult::LimitExceeded);
    // Receive and Flush alone move the rest, without a Pump. The limit of 100 rounds turns a lost
    // message into a failed check instead of an endless loop.
    for (int i = 0; i < 100 && received < sent; ++i) {
        for (auto& message : ben.Receive(atBen, 256))
            CHECK((message.size() == 60'000 && message[0] == received++));
        anna.Flush(atAnna);
    }
    CHECK(received == sent);

    // A reliable message sent just before closing isn't lost: anna can still read it after hearing
    // of the end, though she can't send any more.
    ben.Send(atBen, std::vector<uint8_t>{7}, true);
    ben.Close(atBen, 1001, "bye");
    CHECK(friends.Pump() == "anna:4/bye ");
    CHECK(anna.Receive(atAnna, 10).size() == 1);
    CHECK(anna.Send(atAnna, large, true) == PlatformResult::NoConnection);
}

TEST_CASE("a link whose other side falls silent ends, others live on") {
    Friends friends;
    SharedPlatform &anna = *friends.anna, &ben = *friends.ben;
    anna.linkChanged.AddStatic(&friends, [&](const LinkChange& change) {
        if (change.state == LinkState::Connecting) anna.Accept(change.link);
    });
    anna.Listen({.connectedTimeout = 200});
    ben.Connect(anna.User(), {.connectedTimeout = 200});
    auto pumpFor = [&](int milliseconds) {
        auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
        std::string log;
        while (std::chrono::steady_clock::now() < end) log += friends.Pump();
        return log;
    };
    // Nothing is sent for more than twice the limit of 200 ms, yet the link survives, because
    // pumping both sides keeps it alive.
    CHECK(pumpFor(500) == "anna:1 ben:3 anna:3 ");
    ben.CutLinks();
    std::string log = pumpFor(500);
    CHECK(log.find("anna:5the other side is silent") != std::string::npos);
    CHECK(log.find("ben:5the other side is silent") != std::string::npos);
}

TEST_CASE("old-style packets wait until their sender is accepted") {
    Friends friends;
    SharedPlatform &anna = *friends.anna, &ben = *friends.ben;
    std::string log;
    for (SharedPlatform* each : {&anna, &ben}) {
        each->packetsRequested.AddStatic(&log, [&, each](uint64_t user) {
            log += fmt::format("{} asks {} ", each->NameOf(user), each->UserName());
        });
        each->packetsFailed.AddStatic(&log, [&, each](uint64_t, int error) {
            log += fmt::format("{} lost{} ", each->UserName(), error);
        });
    }
    auto send = [](SharedPlatform& from, SharedPlatform& to, std::vector<uint8_t> bytes, int channel) {
        return from.SendPacket(to.User(), bytes, PlayersPlatform::PacketKind::Reliable, channel);
    };
    auto read = [&](SharedPlatform& at, int channel) {
        friends.Pump();
        std::string all;
        while (auto packet = at.ReadPacket(channel))
            all += fmt::format("{}/{} ", packet->bytes[0], packet->bytes.size());
        return all;
    };
    CHECK(send(ben, anna, {1}, 0));
    CHECK(send(ben, anna, {2}, 2));
    CHECK(send(ben, anna, std::vector<uint8_t>(1 << 20, 3), 0));
    // Sending succeeds before anna has accepted, but she can't read yet. Three packets on two
    // channels lead to one question.
    CHECK(read(anna, 0) == "");
    CHECK(std::exchange(log, "") == "Player 2 asks Player 1 ");
    CHECK(anna.AcceptPackets(ben.User()));
    CHECK(!anna.AcceptPackets(77));
    std::string received;
    // The megabyte may need several rounds. The entry 1/1 with its space has 4 characters and the
    // large packet's has 10, so fewer than 12 means that it is still on its way.
    for (int i = 0; i < 100 && received.size() < 12; ++i) received += read(anna, 0);
    CHECK(received == "1/1 3/1048576 ");
    CHECK(read(anna, 2) == "2/1 ");
    CHECK(send(anna, ben, {4}, 1)); // anyone who was accepted needn't ask
    CHECK(read(ben, 1) == "4/1 ");

    // A side that closed is asked again; one that crashed is reported missing.
    anna.ClosePackets(ben.User());
    friends.Pump();
    CHECK(log == "");
    CHECK(send(ben, anna, {5}, 0));
    friends.Pump();
    CHECK(std::exchange(log, "") == "Player 2 asks Player 1 ");
    uint64_t gone = anna.User();
    friends.anna = nullptr;
    ben.Pump();
    CHECK(std::exchange(log, "") == "Player 2 lost4 ");
    CHECK(ben.SendPacket(gone, std::vector<uint8_t>{6}, PlayersPlatform::PacketKind::Reliable, 0));
    ben.Pump();
    CHECK(log == "Player 2 lost4 ");
}

TEST_CASE("achievements and scores outlast the run") {
    Friends friends;
    PlatformNames names{{"FIRST_EGG"}, {"DUG"}, {"METRES"}, {"EGGS"}, {"TIME_1"}};
    friends.anna->names = friends.ben->names = names;
    // Two pumps, because the upload is requested inside the first answer and gets its own only in
    // the Pump after. Without one, rank stays 0.
    auto score = [&](SharedPlatform& platform, const char* name, int points) {
        int rank = 0;
        platform.FindBoard(name, [&](const std::optional<uint64_t>& board) {
            platform.UploadScore(*board, points, true, {}, [&](auto& result) { rank = result->rank; });
        });
        platform.Pump();
        platform.Pump();
        return rank;
    };
    CHECK(score(*friends.anna, "EGGS", 5) == 1);
    CHECK(score(*friends.ben, "EGGS", 7) == 1);
    // anna's 3 doesn't replace her 5, which ranks behind ben's 7. For TIME_1 the smaller number
    // leads.
    CHECK(score(*friends.anna, "EGGS", 3) == 2); // the best one stays
    CHECK(score(*friends.anna, "TIME_1", 500) == 1);
    CHECK(score(*friends.ben, "TIME_1", 700) == 2);

    CHECK(!friends.anna->SetStat("DUG", 3)); // not fetched yet
    friends.anna->FetchStats();
    friends.Pump();
    CHECK(friends.anna->IntStat("DUG") == 0);
    friends.anna->SetStat("DUG", 3);
    friends.anna->SetStat("METRES", 0.1f);
    CHECK(!friends.anna->SetStat("METRES", 3)); // each number has its kind
    CHECK(!friends.anna->FloatStat("DUG"));
    CHECK(friends.anna->SetAchievement("FIRST_EGG"));
    CHECK(!friends.anna->SetAchievement("FIRST_HEN")); // the platform doesn't know it
    friends.anna->StoreStats();
    // The new platform is built before the old one is destroyed, but starts only afterwards, so it
    // can take anna's place again. It isn't given any names, and still reads what StoreStats
    // saved.
    friends.anna = std::make_unique<SharedPlatform>(friends.folder);
    friends.anna->Start();
    friends.anna->FetchStats();
    friends.anna->Pump();
    CHECK(friends.anna->IntStat("DUG") == 3);
    CHECK(friends.anna->FloatStat("METRES") == 0.1f);
    CHECK(friends.anna->Achievement("FIRST_EGG") == true);
}

TEST_CASE("when the shared file is broken, it starts over with whoever is playing, and the old one is kept") {
    Friends friends;
    uint64_t board = 0;
    friends.anna->FindBoard("EGGS", [&](const std::optional<uint64_t>& found) { board = *found; });
    friends.anna->Pump();
    std::ofstream(friends.folder + "/platform.json") << "{";
    bool isAnswered = false;
    friends.anna->UploadScore(board, 5, true, {}, [&](const std::optional<UploadedScore>& result) {
        isAnswered = true;
        CHECK(!result);
    });
    friends.Pump();
    CHECK(isAnswered);
    // One byte: what was kept is the broken content itself, not the new file.
    CHECK(std::filesystem::file_size(friends.folder + "/platform.json.corrupt") == 1);
    friends.ben->SetPresence("status", "digs");
    friends.Pump();
    CHECK(friends.anna->PresenceOf(friends.ben->User(), "status") == "digs");
}
