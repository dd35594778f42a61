// Networked objects whose hooks and calls do whatever comes to mind, on the host and its clients.
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"

#include <doctest/doctest.h>
#include <fmt/ranges.h>

namespace {

std::atomic<int> s_wrongLine;
bool s_quiet;

class Imp : public NetworkComponent {
    COMPONENT(Imp, NetworkComponent);

public:
    Sync<int> mood{this, &Imp::Play};
    SyncList<int> toys{this, &Imp::Play};

    ~Imp() override { Expect(!_server); }

    void CmdTease(Connection&, int to) {
        mood = to;
        Play();
    }
    void CmdBeg() { Play(); }
    void RpcLaugh(Ref<Imp>) { Play(); }
    void TargetPoke(Connection&) { Play(); }

    static void PlayAnyway();

protected:
    void OnServerStart() override {
        Expect(!std::exchange(_server, true) && IsServer());
        Play();
    }
    void OnServerStop() override {
        Expect(std::exchange(_server, false) && IsAlive() && IsServer());
        Play();
    }
    void OnClientStart() override {
        Expect(!std::exchange(_client, true) && IsClient());
        Play();
    }
    void OnClientStop() override {
        Expect(std::exchange(_client, false) && IsAlive());
        Play();
    }
    void OnAuthorityGained() override {
        Expect(!std::exchange(_mine, true) && _client);
        Play();
    }
    void OnAuthorityLost() override {
        Expect(std::exchange(_mine, false));
        Play();
    }

private:
    static void Expect(bool truth, int line = __builtin_LINE()) {
        int none = 0;
        if (!truth) s_wrongLine.compare_exchange_strong(none, line);
    }
    void Play() {
        if (!s_quiet && Dice().Int(0, 5) == 0) PlayAnyway();
    }

    bool _server = false, _client = false, _mine = false;
};
COMPONENT_CLASS(Imp) {
    COMMAND(CmdTease, AnyClient);
    COMMAND(CmdBeg);
    RPC(RpcLaugh);
    TARGET(TargetPoke);
}

void Imp::PlayAnyway() {
    Random& random = Dice();
    std::vector<Imp*> all = GameObject::FindAll<Imp>(true);
    if (NetworkServer::IsActive() && all.size() < 20) {
        GameObject& imp = Instantiate(*Assets::LoadTemplate("Prefabs/Imp"));
        if (random.Int(0, 10)) NetworkServer::Spawn(imp);
        return;
    }
    if (all.empty()) return;
    Imp& imp = *all[size_t(random.Int(0, int(all.size())))];
    if (!NetworkServer::IsActive()) {
        if (random.Int(0, 100) == 0) return NetworkManager::Instance().StopClient();
        if (random.Int(0, 2)) return imp.Send<&Imp::CmdBeg>();
        return imp.Send<&Imp::CmdTease>(random.Int(0, 100));
    }
    const auto& connections = NetworkServer::Connections();
    if (connections.empty()) return;
    Connection& connection = *connections[size_t(random.Int(0, int(connections.size())))];
    switch (random.Int(0, 12)) {
    case 0: Destroy(imp.gameObject); break;
    case 1: DestroyNow(imp.gameObject); break;
    case 2: NetworkServer::SetOwner(imp.gameObject, &connection); break;
    case 3: NetworkServer::SetOwner(imp.gameObject, nullptr); break;
    case 4: imp.mood = random.Int(0, 100); break;
    case 5: imp.toys.Add(random.Int(0, 100)); break;
    case 6:
        if (!imp.toys.Empty()) imp.toys.RemoveAt(0);
        break;
    case 7: imp.Send<&Imp::RpcLaugh>(&imp); break;
    case 8: imp.Send<&Imp::TargetPoke>(connection); break;
    case 9:
        if (random.Int(0, 20) == 0 && !connection.IsLocal()) connection.Disconnect();
        if (random.Int(0, 100) == 0) NetworkManager::Instance().StopHost();
        if (random.Int(0, 50) == 0) NetworkManager::Instance().ChangeScene("Den");
        break;
    case 10: NetworkServer::Spawn(imp.gameObject, &connection); break;
    case 11: imp.transform.SetParent(&all[0]->transform); break; // it is then destroyed with that one
    }
}

std::string ImpsOf(CrewMember& member) {
    return member.Do([] {
        std::map<uint32_t, std::string> all;
        for (Imp* imp : GameObject::FindAll<Imp>(true))
            if (imp->NetId())
                all[imp->NetId()] = fmt::format("{} [{}] ", imp->mood.Get(), fmt::join(imp->toys, " "));
        std::string text;
        for (auto& [netId, state] : all) text += fmt::format("{}: {}\n", netId, state);
        return text;
    });
}
}

TEST_CASE("whatever networked objects do, their hooks come in pairs, and all peers agree in the end") {
    TestContent content{{"Prefabs/Imp", R"({"components": {"NetworkIdentity": {"loose": true}, "Imp": {}}})"},
                        {"Scenes/Den", R"({"objects": [{"id": "a", "template": "Prefabs/Imp"},
                                                       {"id": "b", "template": "Prefabs/Imp"}]})"}};
    int populated = 0;
    for (uint32_t seed = 1; seed <= 50; ++seed) {
        INFO("seed ", seed);
        s_quiet = false;
        {
            Crew crew(1, content.path, seed);
            crew.Host().Do([] { NetworkManager::Instance().onlineScene = "Den"; }); // when it hosts again
            for (int i = 0; i < 3; ++i) crew.Join({.delay = 0.02, .loss = 0.02});
            auto rejoin = [&] {
                for (size_t i = 0; i < crew.Size(); ++i)
                    crew[i].Do([&] {
                        NetworkManager& manager = NetworkManager::Instance();
                        if (NetworkClient::IsActive()) return;
                        if (i == 0)
                            manager.StartHost();
                        else
                            manager.StartClient(crew.Host().transport.Host());
                    });
            };
            for (int frame = 0; frame < 300; ++frame) {
                for (size_t i = 0; i < crew.Size(); ++i)
                    crew[i].Do([&] { crew[i].peer.Run("mischief", nullptr, &Imp::PlayAnyway); });
                crew.Frame();
                rejoin();
            }
            s_quiet = true;
            crew.Run(1);
            rejoin();
            crew.Run(2);
            std::string state = ImpsOf(crew.Host());
            populated += !state.empty();
            for (size_t i = 1; i < crew.Size(); ++i) {
                CHECK(ImpsOf(crew[i]) == state);
                CHECK(!crew[i].Logged("malformed"));
            }
            s_quiet = false;
        }
        REQUIRE(s_wrongLine.load() == 0); // the line where something was not as expected
    }
    CHECK(populated > 20);
}
