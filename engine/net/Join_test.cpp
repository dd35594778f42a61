// How clients come and go: scenes, players, ownership, messages, and who is turned away.
#include "engine/data/Wire.h"
#include "engine/net/Authenticator.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/SessionMessages.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"

#include <doctest/doctest.h>
#include <fmt/ranges.h>

namespace {

struct Diary {
    std::string text;
};
PeerLocal<Diary> s_diary; // of everything that happens on a peer

struct Greeting {
    std::optional<std::string> text;
    int number = 0;
    RECORD(Greeting);
};
DESCRIBE_RECORD(Greeting, text, number)

class Machine : public NetworkComponent {
    COMPONENT(Machine, NetworkComponent);

public:
    Sync<int> power{this, &Machine::OnPowerChanged};
    Sync<Ref<Machine>> next{this};
    void CmdBoost() { power = power + 1; }

protected:
    void OnServerStart() override {
        power = 5;
        Tell("server");
    }
    void OnClientStart() override { Tell("client"); }
    void OnAuthorityGained() override { Tell("gained"); }
    void OnAuthorityLost() override { Tell("lost"); }
    void OnLocalPlayerStart() override { Tell("player"); }

private:
    void OnPowerChanged() { Tell(next && next->power != 0 ? "hook+" : "hook"); }
    void Tell(const char* what) { s_diary->text += fmt::format("{}:{} ", gameObject.name, what); }
};
COMPONENT_CLASS(Machine) {
    FIELDS(next);
    COMMAND(CmdBoost);
}

class Plain : public Component {
    COMPONENT(Plain, Component);
    void Start() override { s_diary->text += "plain start "; }
};
COMPONENT_CLASS(Plain) {}

class WorldManager : public NetworkManager {
    COMPONENT(WorldManager, NetworkManager);

public:
    WorldManager() { onlineScene = "World"; }
    bool handOver = false; // gives everything that a leaving client owns to the host

protected:
    void OnStartClient() override {
        NetworkClient::OnMessage<Greeting>(
            [](const Greeting& greeting) {
                s_diary->text +=
                    fmt::format("heard {} {} ", greeting.text.value_or("nothing"), greeting.number);
            },
            Hears::Everyone);
    }
    void OnServerSceneLoaded() override { s_diary->text += "scene loaded "; }
    void OnServerConnect(Connection& client) override { client.Send(Greeting{std::nullopt, -1}); }
    void OnServerReady(Connection& client) override {
        s_diary->text += "ready ";
        if (client.Player()) return Super::OnServerReady(client);
        GameObject& player = Instantiate(*Assets::LoadTemplate("Prefabs/Player"));
        player.name = "player";
        NetworkServer::AddPlayer(client, player);
    }
    void OnServerDisconnect(Connection& client) override {
        for (NetworkIdentity* identity : std::vector(client.Owned()))
            if (handOver && identity != client.Player())
                NetworkServer::SetOwner(identity->gameObject, NetworkServer::OwnClient());
        Super::OnServerDisconnect(client);
    }
};
COMPONENT_CLASS(WorldManager) {}

struct WorldMember : CrewMember {
    using CrewMember::CrewMember;
    void MakeManager() override { GameObject::Create("Manager").Add<WorldManager>(); }
    std::string TakeDiary() {
        return Do([] { return std::exchange(s_diary->text, ""); });
    }
    Machine* Find(const char* name) {
        return Do([&]() -> Machine* {
            for (Machine* machine : GameObject::FindAll<Machine>())
                if (machine->gameObject.name == name) return machine;
            return nullptr;
        });
    }
};

TestContent WorldContent() {
    return {{"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Machine": {}}})"},
            {"Scenes/World", R"({"objects": [
                {"id": "a", "components": {"NetworkIdentity": {}, "Machine": {"next": "#b"}}},
                {"id": "b", "components": {"NetworkIdentity": {}, "Machine": {}}},
                {"id": "plain", "components": {"Plain": {}}}]})"}};
}
}

TEST_CASE("a joiner gets the scene, then all objects with their state, then runs their hooks") {
    TestContent content = WorldContent();
    Crew<WorldMember> crew(1, content.path);
    WorldMember& host = crew.Host();
    CHECK(host.TakeDiary() ==
          "plain start a:hook a:server b:hook b:server scene loaded heard nothing -1 ready "
          "player:hook player:server a:client b:client player:client player:gained player:player ");

    WorldMember& joiner = crew.Join({.delay = 0.05});
    crew.RunUntil([&] { return joiner.InWorld(); }, 5);
    CHECK(joiner.TakeDiary() ==
          "heard nothing -1 plain start a:hook+ b:hook Player:hook Player:hook a:client b:client "
          "Player:client Player:client Player:gained Player:player ");
}

TEST_CASE("copies of a template in a scene keep their networked parts separate") {
    TestContent content{
        {"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Machine": {}}})"},
        {"Prefabs/Desk",
         R"({"children": [{"id": "slot", "components": {"NetworkIdentity": {"loose": true}, "Machine": {}}}]})"},
        {"Scenes/World", R"({"objects": [
            {"id": "left", "template": "Prefabs/Desk"}, {"id": "right", "template": "Prefabs/Desk", "position": [5, 0, 0]}]})"}};
    Crew<WorldMember> crew(2, content.path);
    auto places = [](WorldMember& member) {
        return member.Do([] {
            std::map<uint32_t, float> places;
            for (Machine* machine : GameObject::FindAll<Machine>())
                places[machine->NetId()] = machine->transform.Position().x;
            return places;
        });
    };
    CHECK(places(crew.Host()).size() == 4); // with two players
    CHECK(places(crew[1]) == places(crew.Host()));
}

TEST_CASE("a server moves and removes loose objects, and nothing else") {
    const char* shelf = R"({"components": {"NetworkIdentity": {}, "Machine": {}}})";
    TestContent content{{"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}})"},
                        {"Prefabs/Shelf", shelf},
                        {"Scenes/World", R"({"objects": [
            {"id": "shelf", "name": "shelf", "template": "Prefabs/Shelf"},
            {"id": "ball", "components": {"NetworkIdentity": {"loose": true}, "Machine": {}}}]})"}};
    Crew<WorldMember> crew(1, content.path);
    auto change = [&](auto how) {
        for (const char* name : {"shelf", "ball"})
            crew.Host().Do([&] { how(crew.Host().Find(name)->gameObject); });
    };
    change([](GameObject& object) {
        object.transform.SetPosition({5, 0, 0});
        object.transform.SetLocalScale({2, 2, 2});
    });
    crew.Host().Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Shelf"))); });
    WorldMember& joiner = crew.Join();
    crew.RunUntil([&] { return joiner.InWorld(); }, 5);
    CHECK(joiner.Do([] { return GameObject::FindAll<Machine>().size(); }) == 2);
    for (auto [name, moved] : {std::pair("shelf", false), {"ball", true}}) {
        INFO(name);
        const Transform& transform = joiner.Find(name)->transform;
        CHECK(transform.Position().x == (moved ? 5 : 0));
        CHECK(transform.LocalScale().x == (moved ? 2 : 1));
    }
    change([](GameObject& object) { DestroyNow(object); });
    crew.Run(0.1);
    CHECK(joiner.Find("shelf"));
    CHECK(!joiner.Find("ball"));
}

TEST_CASE("an object that a modified server spawns under two ids is removed under both") {
    TestContent content = WorldContent();
    Crew<WorldMember> crew(2, content.path);
    Machine& machine = *crew[1].Find("a");
    crew[1].Do([&] {
        size_t count = NetworkClient::Spawned().size();
        WireWriter again;
        again.VarUint(1000);
        for (bool flag : {false, false}) again.Bool(flag); // owned, a player
        again.Fixed64(machine.Identity().SceneId());
        again.Fixed32(0);
        for (float number : {0, 0, 0, 0, 0, 0, 1, 1, 1, 1}) again.Float(number); // its pose
        again.ByteArray(std::vector<uint8_t>{0});                                // no state
        WireReader reader(again.bytes);
        ClientObjects::Receive(SessionMessage::Spawn, reader);
        CHECK(machine.NetId() == 1000);
        DestroyNow(machine.gameObject);
        CHECK(NetworkClient::Spawned().size() == count - 1);
    });
}

TEST_CASE("clients create no more objects than they can handle") {
    TestContent content{
        {"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}})"},
        {"Prefabs/Cart", R"({"components": {"NetworkIdentity": {"loose": true, "most": 3}}})"},
        {"Prefabs/Thing", R"({"components": {"NetworkIdentity": {"loose": true}}})"},
        {"Scenes/World", R"({"objects": []})"}};
    Crew<WorldMember> crew(2, content.path);
    auto spawn = [&](const char* path, int count) {
        crew.Host().Do([&] {
            while (count-- > 0) NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate(path)));
        });
        crew.Run(0.1);
        return crew[1].Do([] { return NetworkClient::Spawned().size(); });
    };
    size_t before = spawn("Prefabs/Thing", 0);
    CHECK(spawn("Prefabs/Cart", 10) == before + 3);
    CHECK(spawn("Prefabs/Thing", 2000) == before + 2003);
    CHECK(spawn("Prefabs/Thing", 2000) == 0);
    CHECK(crew[1].Logged("more objects than any world"));
}

TEST_CASE("objects change owners, even when the owner leaves") {
    TestContent content = WorldContent();
    Crew<WorldMember> crew(3, content.path);
    WorldMember &host = crew.Host(), &first = crew[1], &second = crew[2];
    Machine &a = *host.Find("a"), &b = *host.Find("b");
    auto give = [&](Machine& machine, Connection* owner) {
        host.Do([&] { NetworkServer::SetOwner(machine.gameObject, owner); });
        crew.Run(0.1);
    };
    auto connection = [&](int id) { return host.Do([&] { return NetworkServer::FindConnection(id); }); };
    for (int i = 0; i < 3; ++i) crew[size_t(i)].TakeDiary();

    // Only the owner can send commands that aren't marked AnyClient.
    give(a, connection(1));
    CHECK(first.TakeDiary() == "a:gained ");
    for (WorldMember* member : {&first, &second})
        member->Do([&] { member->Find("a")->Send<&Machine::CmdBoost>(); });
    CHECK(second.Logged("CmdBoost to 'a' not sent: without authority"));
    crew.Run(0.1);
    CHECK(a.power == 6);

    give(a, connection(2));
    CHECK(first.TakeDiary() == "a:hook+ a:lost ");
    CHECK(second.TakeDiary() == "a:hook+ a:gained ");
    give(a, host.Do([] { return NetworkServer::OwnClient(); }));
    CHECK(second.TakeDiary() == "a:lost ");
    CHECK(host.TakeDiary() == "a:hook+ a:gained ");

    // Anything that is handed over when a connection is lost survives it.
    Ref<Machine> kept = &a, lost = &b;
    give(a, connection(1));
    give(b, connection(2));
    host.Do([] { static_cast<WorldManager&>(NetworkManager::Instance()).handOver = true; });
    first.Do([] { NetworkManager::Instance().StopClient(); });
    crew.Run(0.2);
    CHECK(kept->Owner()->IsLocal());
    host.Do([&] {
        static_cast<WorldManager&>(NetworkManager::Instance()).handOver = false;
        connection(2)->Disconnect(0.5);
    });
    crew.Run(0.4);
    CHECK(lost);
    crew.Run(0.4);
    CHECK(!lost);
    CHECK(!second.Do([] { return NetworkClient::IsActive(); }));
    CHECK(host.Do([] { return NetworkServer::Connections().size(); }) == 1);
}

TEST_CASE("messages reach everyone, and the server takes its clients to another scene") {
    TestContent content = WorldContent();
    Crew<WorldMember> crew(2, content.path);
    for (size_t i = 0; i < 2; ++i) crew[i].TakeDiary();
    crew.Host().Do([] { NetworkServer::SendToAll(Greeting{"all", 3}); });
    crew.Run(0.1);
    for (size_t i = 0; i < 2; ++i) CHECK(crew[i].TakeDiary() == "heard all 3 ");

    // The host's player outlives the scene, the other one does not.
    crew.Host().Do([] {
        NetworkClient::LocalPlayer()->gameObject.Persist();
        NetworkManager::Instance().ChangeScene("World");
    });
    crew.RunUntil([&] { return !crew[1].InWorld(); }, 1);
    crew.RunUntil([&] { return crew[1].InWorld() && crew[0].InWorld(); }, 2);
    crew.Run(0.1);
    for (size_t i = 0; i < 2; ++i) {
        CHECK(crew[i].Do([] { return NetworkClient::Spawned().size(); }) == 4);
        CHECK(crew[i].Do([] { return GameObject::FindAll<Machine>(true).size(); }) == 4);
        CHECK(fmt::format("{}", fmt::join(crew[i].log, "\n")) == "");
    }

    // Clients that are sent away are still told why.
    crew[1].TakeDiary();
    crew.Host().Do([] {
        Connection& client = *NetworkServer::FindConnection(1);
        client.Send(Greeting{"farewell", 0});
        client.Disconnect();
    });
    crew.Run(0.1);
    CHECK(crew[1].TakeDiary() == "heard farewell 0 ");
    CHECK(!crew[1].Do([] { return NetworkClient::IsActive(); }));
}

namespace {
struct Password {
    std::string text;
    RECORD(Password);
};
DESCRIBE_RECORD(Password, text)

struct Verdict {
    bool accepted = false;
    RECORD(Verdict);
};
DESCRIBE_RECORD(Verdict, accepted)

class Gate : public Authenticator {
    COMPONENT(Gate, Authenticator);

public:
    std::string password;

    void OnStartServer() override {
        NetworkServer::OnMessage<Password>(
            [this](Connection& client, const Password& given) {
                bool accepted = given.text == password;
                client.Send(Verdict{accepted});
                if (accepted)
                    ServerAccept(client);
                else
                    client.Disconnect(1);
            },
            Hears::Everyone);
    }
    void OnServerAuthenticate(Connection&) override {}
    void OnStartClient() override {
        NetworkClient::OnMessage<Verdict>(
            [this](const Verdict& verdict) {
                s_diary->text += verdict.accepted ? "welcome " : "refused ";
                if (verdict.accepted)
                    ClientAccept();
                else
                    ClientReject();
            },
            Hears::Everyone);
    }
    void OnClientAuthenticate() override { NetworkClient::Send(Password{password}); }
};
COMPONENT_CLASS(Gate) {}

class GuardedManager : public NetworkManager {
    COMPONENT(GuardedManager, NetworkManager);
    void OnClientConnect() override { s_diary->text += "in "; }
    void OnClientDisconnect() override { s_diary->text += "out "; }
    void OnStopClient() override { s_diary->text += "stopped "; }
    void OnStopServer() override { s_diary->text += "closed "; }
};
COMPONENT_CLASS(GuardedManager) {}

struct GuardedMember : WorldMember {
    using WorldMember::WorldMember;
    void MakeManager() override {
        auto& manager = GameObject::Create("Manager").Add<GuardedManager>();
        manager.offlineScene = "Menu";
        auto& gate = manager.gameObject.Add<Gate>();
        gate.password = peer.options.name == "client 2" ? "guess" : "sesame";
        manager.authenticator = &gate;
    }
};
}

TEST_CASE("only accepted clients get in, and those that leave end up in the menu") {
    TestContent content{{"Scenes/Menu", R"({"objects": []})"}};
    Crew<GuardedMember> crew(2, content.path);
    CHECK(crew.Host().TakeDiary() == "welcome in ");
    CHECK(crew[1].TakeDiary() == "welcome in ");

    GuardedMember& stranger = crew.Join();
    crew.Run(0.3);
    CHECK(stranger.TakeDiary() == "refused out stopped ");
    CHECK(stranger.Do([] { return Scenes::Active().name; }) == "Menu");
    CHECK(!stranger.InWorld());

    // A client whose program has ended is noticed after a while.
    GuardedMember& vanishing = crew.Join();
    crew.RunUntil([&] { return vanishing.InWorld(); }, 1);
    auto connections = [&] { return crew.Host().Do([] { return NetworkServer::Connections().size(); }); };
    CHECK(connections() == 3);
    vanishing.transport.Line().loss = 1;
    crew.Run(40);
    CHECK(connections() == 2);
    CHECK(vanishing.TakeDiary() == "welcome in out stopped ");

    crew.Host().Do([] { NetworkManager::Instance().StopHost(); });
    crew.Run(0.3);
    CHECK(crew.Host().TakeDiary() == "out stopped closed ");
    CHECK(crew[1].TakeDiary() == "out stopped ");
    for (size_t i = 0; i < 2; ++i) CHECK(crew[i].Do([] { return Scenes::Active().name; }) == "Menu");

    // Both can start again.
    crew.Host().Do([] { NetworkManager::Instance().StartHost(); });
    crew[1].Do([&] { NetworkManager::Instance().StartClient(crew.Host().transport.Host()); });
    crew.RunUntil([&] { return crew.Host().InWorld() && crew[1].InWorld(); }, 2);
}

TEST_CASE("all peers share the host's clock, which never runs backwards") {
    TestContent content{{"Scenes/Menu", R"({"objects": []})"}};
    Crew crew(1, content.path);
    crew.Run(3);
    CrewMember& client = crew.Join({.delay = 0.08, .jitter = 0.02, .loss = 0.05});
    auto time = [](CrewMember& member) { return member.Do([] { return Network::Time(); }); };
    crew.RunUntil([&] { return client.Do([] { return Network::TimeIsKnown(); }); }, 5);
    double last = time(client);
    for (int i = 0; i < 1000; ++i) {
        crew.Frame();
        double now = time(client);
        CHECK(now > last);
        if (i > 100) CHECK(std::abs(now - time(crew.Host())) < 0.03);
        last = now;
    }
    double arrives = client.Do([] { return Network::PredictedTime(); });
    CHECK(arrives - time(crew.Host()) > 0.08);
    CHECK(arrives - time(crew.Host()) < 0.14);

    crew.Host().Do([] {
        double now = Network::Time();
        CHECK(Network::RequestTime(now - 0.9) == now - 0.9);
        for (double wrong : {now - 1.1, now + 0.1, double(NAN)}) CHECK(Network::RequestTime(wrong) == now);
    });
}
