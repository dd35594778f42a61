// Whole sessions: a host and its clients see the same objects, state and calls.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"

#include <doctest/doctest.h>

namespace {

class Door : public NetworkComponent {
    COMPONENT(Door, NetworkComponent);

public:
    Sync<bool> isOpen{this, &Door::OnOpenChanged};
    Sync<int> uses{this};
    SyncList<std::string> visitors{this, &Door::OnVisitorsChanged};
    std::string story; // what happened to it, in order

    void CmdToggle(Connection& sender, int by) {
        uses = uses + by;
        isOpen = !isOpen;
        Send<&Door::RpcCreak>(float(sender.id));
    }
    void CmdLock() { story += "locked "; }
    void RpcCreak(float pitch) { story += fmt::format("creak{} ", pitch); }
    void TargetHint(Connection&, std::string key) { story += key + " "; }

protected:
    void Awake() override { story += "awake "; }
    void Start() override { story += "start "; }
    void OnServerStart() override { story += "server "; }
    void OnClientStart() override { story += "client "; }
    void OnAuthorityGained() override { story += "mine "; }
    void OnAuthorityLost() override { story += "theirs "; }
    void OnLocalPlayerStart() override { story += "player "; }

private:
    void OnOpenChanged(bool, bool now) { story += fmt::format("{}({}) ", now ? "open" : "shut", uses.Get()); }
    void OnVisitorsChanged(SyncChange change, int index, const std::string&, const std::string& now) {
        story += fmt::format("{}{}{} ", int(change), index, now);
    }
};
COMPONENT_CLASS(Door) {
    COMMAND(CmdToggle, AnyClient);
    COMMAND(CmdLock);
    RPC(RpcCreak);
    TARGET(TargetHint);
}

TestContent DoorContent() {
    return {{"Prefabs/Player", R"({"components": {"NetworkIdentity": {}}})"},
            {"Prefabs/Door", R"({"components": {"NetworkIdentity": {}, "Door": {}}})"}};
}

Door& SpawnDoor(Connection* owner = nullptr) {
    Door& door = *Instantiate(*Assets::LoadTemplate("Prefabs/Door")).Get<Door>();
    NetworkServer::Spawn(door.gameObject, owner);
    return door;
}

Door& DoorOf(CrewMember& member) {
    return member.Do([] { return std::ref(*GameObject::Find<Door>()); });
}
}

TEST_CASE("a client sees what the host's door does, in order") {
    TestContent content = DoorContent();
    Crew crew(2, content.path);
    Door& door = crew.Host().Do([]() -> std::reference_wrapper<Door> { return SpawnDoor(); });
    crew.Run(0.1);
    Door& copy = DoorOf(crew[1]);
    CHECK(door.story == "awake server client start ");
    CHECK(copy.story == "awake client start ");

    door.story = copy.story = "";
    crew[1].Do([&] { copy.Send<&Door::CmdToggle>(3); });
    crew.Run(0.1);
    CHECK(copy.isOpen);
    CHECK(copy.story == "open(3) creak1 ");
    CHECK(door.story == "open(3) creak1 ");
}
