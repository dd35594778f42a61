// What a host's own client is told, and when: after the code that caused it, before any other.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"

#include <doctest/doctest.h>

namespace {

class Lamp : public NetworkComponent {
    COMPONENT(Lamp, NetworkComponent);

public:
    Sync<int> light{this, &Lamp::OnLightChanged};
    Sync<int> color{this};
    // Hooks and calls append a word here, so a test can compare the order of events as one string.
    std::string story;

    void CmdSwitch(int to) {
        story += "cmd ";
        light = to;
        Send<&Lamp::RpcClick>();
        story += "done ";
    }
    void RpcClick() { story += "click "; }
    void CmdForever() { Send<&Lamp::RpcForever>(); }
    void RpcForever() {
        // Only the server's side answers, and it stops at 3000 rounds. That is more than one pass
        // of the queue can handle, so the exchange gets cut off but still ends.
        if (IsServer() && ++rounds < 3000) Send<&Lamp::CmdForever>();
    }
    int rounds = 0;

protected:
    void Awake() override { light = 1; }
    void OnServerStart() override {
        story += "server ";
        Send<&Lamp::RpcClick>();
        // Set after the call was sent, yet OnClientStart sees 7: the object goes out with the
        // state this hook leaves, and the call follows it.
        color = 7;
    }
    void OnClientStart() override { story += fmt::format("client{} ", color.Get()); }
    void OnServerStop() override { story += "stop "; }
    void OnClientStop() override { story += "left "; }

private:
    void OnLightChanged(int old, int now) {
        story += fmt::format("{}>{} ", old, now);
        if (now == 5) light = 6; // it isn't told again
    }
};
COMPONENT_CLASS(Lamp) {
    COMMAND(CmdSwitch, AnyClient);
    RPC(RpcClick);
    COMMAND(CmdForever, AnyClient);
    RPC(RpcForever);
}

// A manager that never makes anybody ready by itself.
class WaitingManager : public NetworkManager {
    COMPONENT(WaitingManager, NetworkManager);
    void OnServerReady(Connection&) override {}
};
COMPONENT_CLASS(WaitingManager) {}

struct WaitingMember : CrewMember {
    using CrewMember::CrewMember;
    void MakeManager() override { GameObject::Create("NetworkManager").Add<WaitingManager>(); }
    bool InWorld() override { return true; }
};

TestContent LampContent() {
    return {{"Prefabs/Lamp", R"({"components": {"NetworkIdentity": {"loose": true}, "Lamp": {}}})"}};
}

Ref<Lamp> MakeLamp() { return Instantiate(*Assets::LoadTemplate("Prefabs/Lamp")).Get<Lamp>(); }
}

TEST_CASE("a host handles its own calls after the code that sent them, and before any other") {
    TestContent content = LampContent();
    Crew crew(2, content.path);
    CrewMember& host = crew.Host();

    Ref<Lamp> lamp = host.Do([&] {
        Ref<Lamp> lamp = MakeLamp();
        // Awake has already set 1 over the default 0, so the story reads 0>1 1>2 before anything
        // is spawned.
        lamp->light = 2; // even before it is spawned
        NetworkServer::Spawn(lamp->gameObject);
        CHECK(lamp->story == "0>1 1>2 server ");
        return lamp;
    });
    CHECK(lamp->story == "0>1 1>2 server client7 click ");
    crew.Run(0.1);
    // A client gets the state that OnServerStart left, then its calls. When it writes itself, no hook runs.
    CHECK(crew[1].Do([] { return GameObject::Find<Lamp>()->story; }) == "1>2 client7 click ");

    lamp->story = "";
    host.Do([&] {
        lamp->Send<&Lamp::CmdSwitch>(5);
        lamp->story += "sent ";
    });
    // The command waited until Do had returned, so "sent" comes first. The change hook ran inside
    // the assignment, but the call sent by the command waited until its handler was done.
    CHECK(lamp->story == "sent cmd 2>5 done click ");
    CHECK(lamp->light == 6);

    // A call to an object that has been destroyed by then is dropped.
    lamp->story = "";
    host.Do([&] {
        lamp->Send<&Lamp::RpcClick>();
        // Destroy runs both stop hooks at once and the Ref reads as null right after it, so the
        // story is read through a plain pointer.
        Lamp* ending = lamp.Get();
        Destroy(lamp->gameObject);
        CHECK(ending->story == "stop left ");
        CHECK(!lamp);
    });
    CHECK(host.log.empty());

    // Two handlers that answer each other for ever don't stop the frame.
    lamp = host.Do([&] {
        Ref<Lamp> lamp = MakeLamp();
        NetworkServer::Spawn(lamp->gameObject);
        lamp->Send<&Lamp::CmdForever>();
        return lamp;
    });
    // A pass handles the messages waiting at its start and 1000 more. A round takes two, a command
    // and an RPC, so about 500 rounds fit.
    CHECK(lamp->rounds < 1000);
    CHECK(host.Logged("keep sending"));
    crew.Run(0.2);
    // Later frames each continue with about 500 more rounds, until the handler stops answering.
    CHECK(lamp->rounds == 3000);
}

TEST_CASE("until its client is ready, a host runs change hooks but neither calls nor client starts") {
    TestContent content = LampContent();
    Crew<WaitingMember> crew(1, content.path);
    Ref<Lamp> lamp = crew.Host().Do([&] {
        Ref<Lamp> lamp = MakeLamp();
        NetworkServer::Spawn(lamp->gameObject);
        lamp->light = 3;
        lamp->Send<&Lamp::RpcClick>();
        return lamp;
    });
    crew.Run(0.1);
    CHECK(lamp->story == "0>1 server 1>3 ");
    crew.Host().Do([&] { NetworkServer::SetReady(*NetworkServer::OwnClient()); });
    // Becoming ready brings the object and its client start. The click is missing for good: it was
    // sent while the client was neither ready nor joining, and SendCall skips such connections.
    CHECK(lamp->story == "0>1 server 1>3 client7 ");
}
