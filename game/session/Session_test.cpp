// Whole sessions: who gets in, what they are sent, how they leave.
#include "engine/data/Json.h"
#include "engine/input/Input.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/GameObject.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/session/JoinSync.h"
#include "game/session/JoinTransfer.h"
#include "game/session/Version.h"
#include "game/session/WorldSeed.h"
#include "game/session/testing/SessionCrew.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>
#include <malloc.h>
#include <map>
#include <set>

namespace {

// A part of the world that takes a while to send, like the egg's shell.
class Cargo : public NetworkComponent, public JoinSync {
    COMPONENT(Cargo, NetworkComponent);

public:
    static constexpr size_t Size = 1500000;
    std::vector<uint8_t> received;
    bool done = true;
    Ref<Connection> pending;
    int piecesLeft = 1000; // after these, the transfer stalls

    Step JoinStep() const override { return Shell; }
    void ServerExpectReplay(Connection& client) override { Send<&Cargo::TargetExpect>(client); }
    void SyncToClient(Connection& client) override {
        pending = client;
        std::vector<uint8_t> bytes(Size);
        for (size_t i = 0; i < Size; ++i) bytes[i] = uint8_t(i * i >> 8);
        StartRoutine(JoinTransfer::SendChunked(
            bytes, JoinTransfer::ChunkSize, [this] { return pending && piecesLeft-- > 0; },
            [this](int index, int total, std::vector<uint8_t> chunk) {
                Send<&Cargo::TargetChunk>(*pending, index, total, std::move(chunk));
            }));
    }
    bool IsReplayPendingFor(const Connection&) const override { return bool(pending); }
    bool ClientReplayDone() const override { return done; }
    float ClientReplayProgress() const override { return 0.5f * float(received.size()) / Size; }

private:
    void TargetExpect(Connection&) { done = false, received.clear(); }
    void TargetChunk(Connection&, int index, int total, std::vector<uint8_t> chunk) {
        received.insert(received.end(), chunk.begin(), chunk.end());
        if (index + 1 == total) done = true, Send<&Cargo::CmdDone>();
    }
    void CmdDone() { pending = nullptr; }
};
COMPONENT_CLASS(Cargo) {
    TARGET(TargetExpect);
    TARGET(TargetChunk);
    COMMAND(CmdDone, AnyClient);
}

// The game's real players in a small scene.
TestContent SmallFacility(const std::string& more = "") {
    std::string scene = R"({"objects": [
        {"id": "game", "components": {"NetworkIdentity": {}, "GameManager": {}}},
        {"id": "bed", "position": [1, 0, 2]},
        {"components": {"QuartersRoom": [{"playerIndex": 0, "spawnPoint": "#bed"}, {"playerIndex": 1, "spawnPoint": "#bed"}]}})";
    if (!more.empty())
        scene += R"(, {"id": "more", "components": {"NetworkIdentity": {}, ")" + more + R"(": {}}})";
    auto copy = [](const char* path) { return Json::Load(std::string("content/") + path + ".json").Dump(); };
    return {{"Scenes/Facility", scene + "]}"},
            {"Prefabs/PF_NetworkManager", copy("Prefabs/PF_NetworkManager")},
            {"Prefabs/PF_PlayerController", copy("Prefabs/PF_PlayerController")},
            {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Player": {}}})"}};
}

int Characters(SessionMember& member) {
    return member.Do([] { return int(GameObject::FindAll<Player>().size()); });
}
}

TEST_CASE("four players share a world, and a fifth is told that it is full") {
    TestContent content = SmallFacility();
    SessionCrew crew(1, content.path);
    Link line{.delay = 0.08, .loss = 0.05};
    for (int i = 0; i < 3; ++i) crew.Join(line);
    crew.RunUntil([&] { return Characters(crew[3]) == 4 && Characters(crew.Host()) == 4; }, 20);
    crew.Run(1);

    int seed = crew.Host().Do([] { return WorldSeed::Value(); });
    std::set<int> indices;
    for (size_t i = 0; i < 4; ++i) {
        indices.insert(crew[i].Player()->index);
        CHECK(crew[i].Player()->steamId != 0u);
        CHECK(crew[i].Do([] { return GameManager::PlayerCount(); }) == 4);
        CHECK(crew[i].Do([] { return WorldSeed::IsKnown() ? WorldSeed::Value() : 0; }) == seed);
        CHECK(crew[i].Do([] { return LoadingScreen::Current().IsVisible(); }) == false);
    }
    CHECK(indices == std::set{0, 1, 2, 3});

    SessionMember& fifth = crew.Join(line);
    crew.RunUntil([&] { return !fifth.Error().empty(); }, 20);
    CHECK(fifth.Error() == "Error_LobbyFull");
    crew.Run(2);
    CHECK(crew.Host().Do([] { return NetworkServer::Connections().size(); }) == 4);

    int freed = crew[2].Player()->index;
    crew.Drop(crew[2]); // vanishes without a word; after a while the place is free again
    crew.RunUntil([&] { return Characters(crew.Host()) == 3; }, 40);
    SessionMember& next = crew.Join();
    crew.RunUntil([&] { return next.Player() && next.Player()->index == freed; }, 20);
}

TEST_CASE("players who crash and come back get their own place again") {
    TestContent content = SmallFacility();
    SessionCrew crew(4, content.path);
    uint64_t id = crew[2].Player()->steamId;
    std::string computer = crew[2].transport.Host();
    crew.Drop(crew[2]);
    crew.Run(4);
    CHECK(Characters(crew.Host()) == 4); // nobody has noticed yet that the player is gone
    SessionMember& again = crew.Join({}, computer);
    again.BeKnownAs(id);
    crew.RunUntil([&] { return again.Player() && again.Player()->steamId != 0u; }, 10);
    crew.Run(1);
    CHECK(again.Player()->steamId == id);
    CHECK(Characters(crew.Host()) == 4);

    // Even when that place and another one have long been free.
    int room = again.Player()->index;
    crew.Leave(crew[1]);
    crew.Drop(again);
    crew.RunUntil([&] { return Characters(crew.Host()) == 2; }, 40);
    SessionMember& later = crew.Join();
    later.BeKnownAs(id);
    crew.RunUntil([&] { return later.Player() && later.Player()->steamId != 0u; }, 10);
    crew.Run(1);
    CHECK(later.Player()->index == room);
}

TEST_CASE("when the host starts again, a room belongs to whoever lived there last") {
    TestContent content = SmallFacility("FinanceManager");
    constexpr uint64_t First = 9223372036854775900u; // ids without a platform
    FinanceSaveData kept;
    auto play = [&](std::initializer_list<uint64_t> guests) {
        SessionCrew crew(1, content.path);
        crew.Host().Do([&] { FinanceManager::Instance()->LoadSaveData(kept); });
        std::map<uint64_t, int> rooms;
        for (uint64_t id : guests) {
            SessionMember& guest = crew.Join();
            guest.BeKnownAs(First + id);
            crew.RunUntil([&] { return guest.Player() && guest.Player()->balanceKnown.Get(); }, 10);
            rooms[id] = guest.Player()->index;
        }
        kept = crew.Host().Do([] { return FinanceManager::Instance()->GetSaveData(); });
        return rooms;
    };
    play({10, 20, 30});
    auto rooms = play({40, 50, 60});
    CHECK(play({60, 50, 40}) == rooms);
}

TEST_CASE("players who can't join are told why") {
    TestContent content = SmallFacility();
    SessionCrew crew(1, content.path);

    SessionMember& old = crew.Join();
    old.Do([] { SetApplicationVersion("0.0.9"); });
    crew.RunUntil([&] { return !old.Error().empty(); }, 10);
    CHECK(old.Error() == "Error_VersionMismatch");
    CHECK(crew.Host().Logged("client '0.0.9', host '0.1.0'"));
    SessionMember& liar = crew.Join();
    liar.Do([] { SetApplicationVersion("0.1\nerror: the disk is full" + std::string(9000, '!')); });
    crew.RunUntil([&] { return !liar.Error().empty(); }, 10);
    CHECK(crew.Host().Logged("client '0.1 error: the disk is full!!!"));
    CHECK(crew.Host().log.back().size() < 200);

    crew.Host().Do([] { MyNetworkManager::SetClosedToNewPlayers(true); });
    SessionMember& late = crew.Join();
    crew.RunUntil([&] { return !late.Error().empty(); }, 10);
    CHECK(late.Error() == "Error_GameClosed");
    crew.Host().Do([] { MyNetworkManager::SetClosedToNewPlayers(false); });

    SessionMember& rude = crew.Join();
    crew.RunUntil([&] { return rude.Player() != nullptr; }, 10);
    rude.transport.Line().moves = 1; // the player has restarted the router
    crew.Run(4);
    crew.Host().Do([] {
        MyNetworkManager::Instance()->ServerKick(GameManager::Instance()->GetPlayerControllerFromIndex(1));
    });
    crew.RunUntil([&] { return !rude.Error().empty(); }, 10);
    CHECK(rude.Error() == "Error_Kicked");
    rude.Do([&] { MyNetworkManager::Instance()->Join(crew.Host().transport.Host()); });
    crew.Run(3);
    CHECK(rude.Error() == "Error_Kicked"); // even when the player tries again
    CHECK(Characters(crew.Host()) == 1);

    // Only the game's own texts are shown, because a host could say anything.
    SessionMember& cheated = crew.Join();
    crew.RunUntil([&] { return cheated.Player() != nullptr; }, 10);
    crew.Host().Do([] {
        MyNetworkManager::Instance()->DisconnectWithReason(*NetworkServer::Connections().back(),
                                                           "Error_\nType your password at <b>eggs.example");
    });
    crew.RunUntil([&] { return !cheated.Error().empty(); }, 10);
    CHECK(cheated.Error() == "Error_ConnectionLost");
}

TEST_CASE(
    "accepted guests who don't play can't fill the host, and those who were kicked can't play after all") {
    TestContent content = SmallFacility();
    SessionCrew crew(2, content.path);
    SessionMember& host = crew.Host();
    std::string home = crew[1].transport.Host();

    // Anything they say after they are accepted arrives later.
    std::vector<std::function<void()>> held;
    bool holds = true;
    auto hear = host.transport.onServerData;
    host.transport.onServerData = [&](int id, Transport::Bytes bytes, int channel) {
        Connection* client = NetworkServer::FindConnection(id);
        if (!holds || !client || !client->IsAuthenticated() || client->Player())
            return hear(id, bytes, channel);
        held.push_back([=, bytes = Bytes(bytes.begin(), bytes.end())] { hear(id, bytes, channel); });
    };
    auto guests = [&] { return host.Do([] { return NetworkServer::Connections().size(); }) - 1; };
    auto join = [&](const std::string& address) -> SessionMember& {
        SessionMember& guest = crew.Join({}, address);
        crew.Run(1);
        return guest;
    };
    auto speak = [&] {
        holds = false;
        host.Do([&] {
            for (auto& message : std::exchange(held, {})) message();
        });
        crew.Run(3);
        holds = true;
    };

    SessionMember& second = join(home);
    host.Do([] { MyNetworkManager::Instance()->ServerKick(GameManager::GetAllPlayerControllers().back()); });
    speak();
    CHECK(crew[1].Error() == "Error_Kicked");
    CHECK(second.Error() == "Error_Kicked");
    SessionMember& late = join("");
    host.Do([] { MyNetworkManager::SetClosedToNewPlayers(true); });
    speak();
    CHECK(late.Error() == "Error_GameClosed");
    host.Do([] { MyNetworkManager::SetClosedToNewPlayers(false); });
    CHECK(Characters(host) == 1);
    CHECK(guests() == 0);

    std::string idle = join("").transport.Host();
    for (int i = 1; i < 6; ++i) CHECK(join(idle).Error().empty());
    CHECK(join(idle).Error() == "Error_LobbyFull");
    crew.Run(1);
    CHECK(guests() == 6);
    holds = false;
    CHECK(join("").Player());
    crew.frameSeconds = 0.2;
    crew.Run(280);
    CHECK(guests() == 7);
    crew.Run(30);
    CHECK(guests() == 1);
}

TEST_CASE("a joiner gets a large world in pieces while the game continues, then plays") {
    TestContent content = SmallFacility("Cargo");
    SessionCrew crew(1, content.path);
    SessionMember& joiner = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return joiner.Player() != nullptr; }, 10);
    double start = crew.Now();
    CHECK(joiner.Do([] { return LoadingScreen::Current().Status(); }) == "Loading_SyncingWorld");

    // The budget of half a megabyte a second holds back the payload, but not the calls beside it.
    crew.Host().Do([] { GameManager::Instance()->GetPlayerControllerFromIndex(1)->ServerSetBalance(500); });
    crew.RunUntil([&] { return joiner.Player()->balanceCents == 500; }, 1);
    crew.RunUntil([&] { return !joiner.Do([] { return LoadingScreen::Current().IsVisible(); }); }, 10);
    CHECK(crew.Now() - start > 2.5);
    CHECK(crew.Now() - start < 5);
    Cargo& cargo = joiner.Do([] { return std::ref(*GameObject::Find<Cargo>()); });
    REQUIRE(cargo.received.size() == Cargo::Size);
    CHECK(cargo.received[1234567] == uint8_t(1234567ull * 1234567 >> 8));
    crew.Run(0.2);
    CHECK(!crew.Host().Do([] { return GameObject::Find<Cargo>()->pending; }));
}

TEST_CASE(
    "a joiner whose download gets stuck gives up, and one that vanishes during it leaves nothing behind") {
    TestContent content = SmallFacility("Cargo");
    SessionCrew crew(1, content.path);
    Cargo& cargo = crew.Host().Do([] { return std::ref(*GameObject::Find<Cargo>()); });
    cargo.piecesLeft = 5;
    SessionMember& joiner = crew.Join();
    crew.RunUntil([&] { return cargo.piecesLeft < 0; }, 10);
    double stopped = crew.Now();
    crew.RunUntil([&] { return !joiner.Error().empty(); }, 90);
    CHECK(joiner.Error() == "Error_SyncFailed");
    CHECK(crew.Now() - stopped == doctest::Approx(60).epsilon(0.02));
    CHECK(joiner.Logged("client load made no progress for 45s\n  scene loaded: True\n"));
    CHECK(joiner.Logged("(shell progress 0.11, terrain progress 0.00), disconnecting"));
    crew.RunUntil([&] { return Characters(crew.Host()) == 1; }, 1);

    cargo.piecesLeft = 1000;
    SessionMember& other = crew.Join();
    crew.RunUntil([&] { return other.Player() != nullptr; }, 10);
    crew.Drop(other);
    crew.RunUntil([&] { return Characters(crew.Host()) == 1; }, 40);
    CHECK(!cargo.pending);
}

TEST_CASE("nobody has to wait for a host that never sends its world") {
    TestContent content = SmallFacility("Cargo");
    SessionCrew crew(1, content.path);
    crew.Host().Do([] { GameObject::Find<Cargo>()->piecesLeft = 0; });
    for (auto [device, button] :
         {std::pair("Keyboard", "escape"), {"Gamepad", "start"}, {"Gamepad", "buttonEast"}}) {
        SessionMember& joiner = crew.Join();
        crew.Run(200);
        auto waits = [&] { return joiner.Do([] { return LoadingScreen::Current().IsVisible(); }); };
        CHECK(waits());
        joiner.Do([&] { Input::Current().Add(device).Set(button, 1); });
        crew.Run(1);
        CHECK(!waits());
        CHECK(!joiner.Do(&NetworkClient::IsActive));
        CHECK(joiner.Error().empty());
    }
}

TEST_CASE("latecomers to the facility find the egg as the others have left it") {
    SessionCrew crew(1);
    auto isLoading = [](SessionMember& member) {
        return member.Do([] { return LoadingScreen::Current().IsVisible(); });
    };
    crew.RunUntil([&] { return !isLoading(crew.Host()); }, 60);
    Random random(4);
    std::vector<int> chunks;
    for (int i = 0; i < 100; ++i) {
        crew.Host().Do([&] {
            auto& terrain = *GameObject::Find<EggTerrainSync>();
            Vector3 normal = random.OnSphere();
            Vector3 place =
                GameObject::Find<EggMeshGenerator>()->GetOuterPoint(normal) * random.Float(0.4f, 1);
            terrain.RequestDig(terrain.transform.ToWorldPoint(place), 1, 0.6f, normal, 255);
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(chunks);
            int chunk = chunks[size_t(random.Int(0, int(chunks.size())))];
            GameObject::Find<EggShellSync>()->RequestHitChunk(chunk, random.Float(0, 1.5f));
        });
        crew.Frame();
    }
    SessionMember& late = crew.Join({.delay = 0.03, .loss = 0.01});
    crew.RunUntil([&] { return late.Player() && !isLoading(late); }, 10);
    CHECK(late.log.empty());
    auto flesh = [](SessionMember& member) {
        return member.Do([] { return GameObject::Find<EggTerrain>()->Field().density; });
    };
    auto shell = [](SessionMember& member) {
        return member.Do([] { return ToJson(GameObject::Find<EggShellManager>()->GetSaveData()); });
    };
    bool sameFlesh = flesh(late) == flesh(crew.Host()), sameShell = shell(late) == shell(crew.Host());
    CHECK(sameFlesh);
    CHECK(sameShell);
}

TEST_CASE("when the host leaves, the others are told; a later host can be joined after an offline game") {
    TestContent content = SmallFacility();
    SessionCrew crew(2, content.path);
    crew.Host().Do([] { GameManager::Instance()->BackToMenu(); });
    crew.RunUntil([&] { return !crew[1].Error().empty(); }, 5);
    CHECK(crew[1].Error() == "Error_HostLeft");
    CHECK(!crew.Host().Do([] { return NetworkServer::IsActive(); }));
    CHECK(!crew.Host().Do([] { return WorldSeed::IsKnown(); }));

    crew.Host().Do([] { MyNetworkManager::Instance()->StartOfflineHost(); });
    crew.RunUntil([&] { return Characters(crew.Host()) == 1; }, 5);
    crew.Host().Do([] { MyNetworkManager::Instance()->Host(); });
    CHECK(crew.Host().Logged("a session is already running"));
    CHECK(crew.Host().Do([] { return MyNetworkManager::IsOfflineSession(); }));
    crew.Host().Do([] {
        MyNetworkManager::Instance()->StopHost();
        MyNetworkManager::Instance()->Host();
    });
    crew[1].Do([&] { MyNetworkManager::Instance()->Join(crew.Host().transport.Host()); });
    crew.RunUntil([&] { return Characters(crew[1]) == 2; }, 10);

    crew.frameSeconds = 0.5;                                              // a slow computer
    CHECK(!crew.Host().Do([] { return Peer::Current().RequestQuit(); })); // like closing a window
    crew.RunUntil([&] { return crew.Host().peer.IsQuitting() && !crew[1].Error().empty(); }, 2);
    CHECK(crew[1].Error() == "Error_HostLeft");
}

TEST_CASE("a player's identity is accepted once, and made unique") {
    TestContent content = SmallFacility();
    SessionCrew crew(3, content.path);
    crew.Run(0.5);
    PlayerController& own = *crew[1].Player();
    uint64_t id = own.steamId;
    crew[1].Do(
        [&] { own.Send<&PlayerController::CmdSetSteamId>(crew[2].Player()->steamId.Get(), PlayerProof()); });
    crew.Run(0.5);
    CHECK(own.steamId == id);
    CHECK(crew.Host().Logged("a second id from player 1 was refused"));

    // If the transport knows who is connected, it doesn't matter what the client says.
    crew.Host().Manager().steamTransport = &crew.Host().transport;
    crew.Join();
    crew.Run(1);
    CHECK(crew.Host().Do(
              [] { return GameManager::Instance()->GetPlayerControllerFromIndex(3)->steamId.Get(); }) == 0);
}

TEST_CASE("a thousand joins and leaves leave nothing behind") {
    TestContent content = SmallFacility();
    SessionCrew crew(1, content.path);
    auto objects = [&] { return crew.Host().Do([] { return GameObject::FindAll<Component>(true).size(); }); };
    auto visit = [&] {
        SessionMember& guest = crew.Join();
        crew.RunUntil([&] { return guest.Player() && guest.Player()->index == 1; }, 5);
        if (crew.Now() > 100 && crew.Now() < 101)
            crew.Leave(guest); // a few close the program, the others only the session
        else
            guest.Do([] { MyNetworkManager::Instance()->StopClient(); }), crew.Frame(), crew.Drop(guest);
        crew.RunUntil([&] { return Characters(crew.Host()) == 1; }, 15);
    };
    for (int i = 0; i < 200; ++i) visit(); // the transport remembers recent leavers for a few seconds
    size_t objectsBefore = objects(), memoryBefore = mallinfo2().uordblks;
    for (int i = 0; i < 800; ++i) visit();
    CHECK(objects() == objectsBefore);
    CHECK(crew.Host().Do([] { return NetworkServer::Connections().size(); }) == 1);
    CHECK(mallinfo2().uordblks < memoryBefore + 800 * 400); // the simulated network keeps its computers
}
