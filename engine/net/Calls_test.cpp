// Where calls arrive, what they carry, and what happens when they go wrong.
#include "engine/data/Wire.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/SessionMessages.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"

#include <doctest/doctest.h>
#include <fmt/ranges.h>

template <>
struct doctest::StringMaker<std::vector<std::string>> {
    static String convert(const std::vector<std::string>& texts) {
        // doctest's String copies the characters before the temporary text is gone.
        return fmt::format("\n{}\n", fmt::join(texts, "\n")).c_str();
    }
};

namespace {

// Each function adds a word and a space to `heard`, so a test can compare what arrived, how often
// and in which order.
class Bell : public NetworkComponent {
    COMPONENT(Bell, NetworkComponent);

public:
    Sync<int> rings{this};
    std::string heard;

    void CmdRing() { heard += "ring "; }
    void CmdTune(float pitch) { heard += fmt::format("tuned {} ", pitch); }
    void CmdSend(std::vector<uint8_t> data) { heard += fmt::format("{} bytes ", data.size()); }
    // Shows that an absent list differs from an empty one, and whether a reference leads to the
    // receiver's own copy of the object.
    void RpcAll(std::optional<std::vector<int>> numbers, Ref<Bell> bell, Ref<NetworkIdentity> object) {
        heard += numbers ? std::to_string(numbers->size()) : "absent";
        heard += bell == this ? " me" : bell ? " other" : " none";
        heard += object ? " object " : " none ";
    }
    void RpcOthers() { heard += "others "; }
    void RpcRings() { heard += fmt::format("{} ", rings.Get()); }
    void TargetOwner(std::string text) { heard += text + " "; }
    void TargetOne(Connection& server, std::vector<uint8_t> data) {
        heard += fmt::format("{} bytes{} ", data.size(), server.IsLocal() ? " at home" : "");
    }
    // SERVER_ONLY returns before the rest runs when there is no server. In the next function it
    // returns the value it is given.
    void ServerMelt() {
        SERVER_ONLY();
        heard += "melted ";
    }
    int ServerWeight() {
        SERVER_ONLY(0);
        return 5;
    }
};
// The order matters: the test of forged messages uses the places 0 for CmdRing, 3 for RpcOthers
// and 5 for TargetOwner.
COMPONENT_CLASS(Bell) {
    COMMAND(CmdRing);
    COMMAND(CmdSend, AnyClient);
    RPC(RpcAll);
    RPC(RpcOthers, ExcludeOwner);
    RPC(RpcRings);
    TARGET(TargetOwner);
    TARGET(TargetOne);
    COMMAND(CmdTune, AnyClient);
}

// A host and two clients with one bell, which belongs to connection 1, the second member. The
// order of the members counts: the crew needs the content's path, and the bell needs the host.
struct Game {
    TestContent content{
        {"Prefabs/Bell", R"({"components": {"NetworkIdentity": {"loose": true}, "Bell": {}}})"}};
    Crew<> crew{3, content.path};
    CrewMember& host = crew.Host();
    Bell& bell = host.Do([]() -> Bell& {
        Bell& bell = *Instantiate(*Assets::LoadTemplate("Prefabs/Bell")).Get<Bell>();
        NetworkServer::Spawn(bell.gameObject, NetworkServer::FindConnection(1));
        return bell;
    });

    // Gives the bell time to appear on the clients; BellOf relies on finding it there.
    Game() { crew.Run(0.1); }
    Bell& BellOf(size_t member) {
        return crew[member].Do([]() -> Bell& { return *GameObject::Find<Bell>(); });
    }
    // What the host, the owner and the third member have heard since the last call.
    std::vector<std::string> Heard() {
        // Lets calls that are under way arrive first. Each text is emptied as it is taken, so
        // every check sees only what is new.
        crew.Run(0.1);
        std::vector<std::string> all;
        for (size_t i = 0; i < 3; ++i) all.push_back(std::exchange(BellOf(i).heard, ""));
        return all;
    }
};
using Texts = std::vector<std::string>;
}

TEST_CASE("calls reach everyone they are meant for, with absent, empty and unknown values") {
    Game game;
    Bell& bell = game.bell;
    NetworkIdentity& unknown = game.host.Do(
        []() -> NetworkIdentity& { return GameObject::Create("unknown").Add<NetworkIdentity>(); });
    game.host.Do([&] {
        bell.Send<&Bell::RpcAll>(std::nullopt, &bell, nullptr);
        bell.Send<&Bell::RpcAll>(std::vector<int>(), nullptr, &bell.Identity());
        // This object was never spawned, so no other peer could find it. It arrives as null and
        // the sender logs a warning, but the call still goes out.
        bell.Send<&Bell::RpcAll>(std::vector<int>{1, 2}, nullptr, &unknown);
    });
    std::string heard = "absent me none 0 none object 2 none none ";
    CHECK(game.Heard() == Texts{heard, heard, heard});
    CHECK(game.host.Logged("'unknown' is sent as null"));

    game.host.Do([&] {
        bell.Send<&Bell::RpcOthers>();
        // Without a connection, a target call goes to the owner.
        bell.Send<&Bell::TargetOwner>("yours");
        bell.Send<&Bell::TargetOne>(*NetworkServer::FindConnection(2), std::vector<uint8_t>(3));
        // The host is a client of its own server, and only there the connection is local.
        bell.Send<&Bell::TargetOne>(*NetworkServer::OwnClient(), std::vector<uint8_t>(4));
    });
    CHECK(game.Heard() == Texts{"others 4 bytes at home ", "yours ", "others 3 bytes "});
}

TEST_CASE("changes wait for the send interval, unless a call sends them earlier") {
    Game game;
    Bell& copy = game.BellOf(1);
    game.host.Do([&] {
        // With an interval of 1 s, the first change still goes out at once, as nothing was sent
        // shortly before.
        game.bell.sendInterval = 1;
        game.bell.rings = 1;
    });
    game.crew.Run(0.2);
    CHECK(copy.rings == 1); // the first one in a long time
    // 18 changes, 0.02 s apart, take 0.36 s. Together with the 0.2 s above that is less than the
    // interval, so none of them is sent.
    for (int i = 2; i < 20; ++i, game.crew.Run(0.02)) game.host.Do([&] { game.bell.rings = i; });
    CHECK(copy.rings == 1);
    game.host.Do([&] {
        // The call takes the waiting 19 along, so that clients run it with the value it was sent
        // with. The 50 is set after the call and has to wait for the next interval.
        game.bell.Send<&Bell::RpcRings>();
        game.bell.rings = 50;
    });
    CHECK(game.Heard() == Texts{"50 ", "19 ", "19 "}); // the host reads what is there when its turn comes
    CHECK(copy.rings == 19);
    game.crew.Run(1);
    CHECK(copy.rings == 50);
}

TEST_CASE("thousands of calls in one frame all arrive, in order") {
    Game game;
    // With a delay and 5% loss, the owner's line has to repeat and reorder what it carries.
    game.crew[1].transport.Line() = {.delay = 0.08, .loss = 0.05};
    std::string all;
    game.host.Do([&] {
        for (int i = 0; i < 5000; ++i) {
            game.bell.Send<&Bell::TargetOwner>(std::to_string(i));
            all += std::to_string(i) + " ";
        }
    });
    game.crew.Run(2);
    CHECK(game.Heard()[1] == all);
}

TEST_CASE("large calls arrive whole, and too large ones fail where they are sent") {
    Game game;
    auto bytes = [](size_t size) { return std::vector<uint8_t>(size, 7); };
    game.host.Do([&] {
        // The data alone has the size of LargestFromServer, so the few bytes around it must fit as
        // well. The next call is 784 bytes larger and throws at the sender.
        game.bell.Send<&Bell::TargetOne>(*NetworkServer::FindConnection(1), bytes(16777216));
        CHECK_THROWS_AS(game.bell.Send<&Bell::TargetOne>(*NetworkServer::FindConnection(1), bytes(16778000)),
                        WireError);
    });
    game.crew[2].Do([&] {
        // The same for LargestFromClient, which is much smaller. The third member doesn't own the
        // bell, but CmdSend is open to any client.
        game.BellOf(2).Send<&Bell::CmdSend>(bytes(524288));
        CHECK_THROWS_AS(game.BellOf(2).Send<&Bell::CmdSend>(bytes(525000)), WireError);
    });
    game.crew.RunUntil([&] { return !game.BellOf(1).heard.empty(); }, 60);
    // The calls that threw have left no trace at the receivers.
    CHECK(game.Heard() == Texts{"524288 bytes ", "16777216 bytes ", ""});
}

TEST_CASE("calls on the wrong side or without permission are only logged") {
    Game game;
    // Calls that no honest peer sends, by their place in the class's list.
    auto message = [&](uint8_t call) {
        // Written by hand and given straight to the transport, because Send would refuse these
        // calls on this side.
        WireWriter content;
        content.Fixed16(SessionMessage::Call);
        content.VarUint(game.bell.NetId());
        content.Byte(0);
        content.Byte(call);
        // The 1 marks the only piece of its block. The content is short enough for its length to
        // fit into one byte.
        std::vector<uint8_t> piece{1, uint8_t(content.bytes.size())};
        piece.insert(piece.end(), content.bytes.begin(), content.bytes.end());
        return piece;
    };
    // A command from a client that isn't the owner, then two calls that only a server may send.
    for (uint8_t call : {0, 3, 5}) game.crew[2].transport.ClientSend(message(call), Transport::Reliable);
    // The reverse: a command that goes from the server to a client.
    game.host.transport.ServerSend(1, message(0), Transport::Reliable);
    CHECK(game.Heard() == Texts{"", "", ""});
    CHECK(game.host.log ==
          Texts{"warning: [NetworkServer] dropped CmdRing to 'Bell' of client 2: command without authority",
                "error: RPC RpcOthers called on server.", "error: TargetRPC TargetOwner called on server."});
    CHECK(game.crew[1].log == Texts{"error: Command CmdRing called on client."});

    CrewMember& client = game.crew[2];
    client.log.clear();
    // Now the same mistakes through the normal functions, which notice them before anything is
    // sent.
    client.Do([&] {
        Bell& bell = game.BellOf(2);
        bell.Send<&Bell::CmdRing>();
        bell.Send<&Bell::RpcRings>();
        bell.ServerMelt();
        // The 0 comes from SERVER_ONLY; the function's own result would be 5.
        CHECK(bell.ServerWeight() == 0);
        // CmdSend needs no authority, so the only obstacle is that this bell isn't spawned.
        Instantiate(*Assets::LoadTemplate("Prefabs/Bell"))
            .Get<Bell>()
            ->Send<&Bell::CmdSend>(std::vector<uint8_t>());
    });
    CHECK(client.log == Texts{"warning: [NetworkClient] CmdRing to 'Bell' not sent: without authority",
                              "error: [Bell] only the server can send RpcRings",
                              "warning: [Server] function 'void (anonymous namespace)::Bell::ServerMelt()' "
                              "called when server was not active",
                              "warning: [Server] function 'int (anonymous namespace)::Bell::ServerWeight()' "
                              "called when server was not active",
                              "warning: [NetworkClient] CmdSend to 'Bell' not sent: object not spawned"});
    CHECK(game.Heard() == Texts{"", "", ""});

    game.host.log.clear();
    // The host drops the two pitches that aren't finite, with a log entry for each, and the 2
    // after them still arrives.
    for (float pitch : {NAN, INFINITY, 2.0f}) client.Do([&] { game.BellOf(2).Send<&Bell::CmdTune>(pitch); });
    CHECK(game.Heard() == Texts{"tuned 2 ", "", ""});
    CHECK(game.host.log.size() == 2);

    // The previous owner couldn't know better.
    game.host.log.clear();
    // The third member becomes the owner and has 0.5 s to learn of it. Then the bell goes back to
    // the second one, and no time passes before the next command.
    for (int owner : {2, 1}) {
        game.host.Do(
            [&] { NetworkServer::SetOwner(game.bell.gameObject, NetworkServer::FindConnection(owner)); });
        if (owner == 2) game.crew.Run(0.5);
    }
    // The command comes too late, but unlike the one from a client that never was the owner, it is
    // dropped without a warning.
    client.transport.ClientSend(message(0), Transport::Reliable);
    CHECK(game.Heard() == Texts{"", "", ""});
    CHECK(game.host.log.empty());
}

TEST_CASE("a message type's id is made from its full name alone") {
    // Both ways of writing a nested type's name must give the same id.
    CHECK(HashMessageName("VersionAuthenticator::VersionRequest") ==
          HashMessageName("VersionAuthenticator+VersionRequest"));
    // The id is the hash's upper half XOR its lower half, here 0xCD20.
    CHECK(HashMessageName("a") == (0xE40C ^ 0x292C)); // 32-bit FNV-1a of "a" is E40C292C
}
