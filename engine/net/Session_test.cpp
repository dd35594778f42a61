// Whole sessions: a host and its clients see the same objects, state and calls.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/transport/UdpTransport.h"

#include <chrono>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

namespace {

// Door has each kind of thing that a component shares: a value with a hook, one without, a list,
// commands, an RPC and a targeted call. Its callbacks, hooks and most calls add a word to `story`,
// so the histories of two peers can be compared as plain strings.
class Door : public NetworkComponent {
    COMPONENT(Door, NetworkComponent);

public:
    Sync<bool> isOpen{this, &Door::OnOpenChanged};
    Sync<int> uses{this};
    SyncList<std::string> visitors{this, &Door::OnVisitorsChanged};
    std::string story; // what happened to it, in order

    // `uses` has to change before `isOpen`, because the host runs OnOpenChanged inside the
    // assignment and that hook prints `uses`. With `by` = 3 on a new door the host adds "open(3)
    // "; the other way round it would add "open(0) ".
    void CmdToggle(Connection& sender, int by) {
        uses += by;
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
        // The change goes in as its number: adding "7" to an empty list gives "007 ", and Clear
        // gives "4-1 ", since its index is -1 and its item empty.
        story += fmt::format("{}{}{} ", int(change), index, now);
    }
};
COMPONENT_CLASS(Door) {
    // The tests spawn their doors without an owner, so clients can toggle them only because of
    // AnyClient.
    COMMAND(CmdToggle, AnyClient);
    COMMAND(CmdLock);
    RPC(RpcCreak);
    TARGET(TargetHint);
}

TestContent DoorContent() {
    return {{"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}})"},
            {"Prefabs/Door", R"({"components": {"NetworkIdentity": {"loose": true}, "Door": {}}})"}};
}

Door& SpawnDoor(Connection* owner = nullptr) {
    Door& door = *Instantiate(*Assets::LoadTemplate("Prefabs/Door")).Get<Door>();
    NetworkServer::Spawn(door.gameObject, owner);
    return door;
}

// The member must have a door by now, since what Find returns is dereferenced.
Door& DoorOf(CrewMember& member) {
    return member.Do([]() -> Door& { return *GameObject::Find<Door>(); });
}
}

TEST_CASE("a client sees what the host's door does, in order") {
    TestContent content = DoorContent();
    Crew crew(2, content.path);
    Door& door = crew.Host().Do([]() -> Door& { return SpawnDoor(); });
    crew.Run(0.1);
    Door& copy = DoorOf(crew[1]);
    // The host is a client too, so its door goes through both starts. Start comes last because it
    // waits for the next frame.
    CHECK(door.story == "awake server client start ");
    CHECK(copy.story == "awake client start ");

    door.story = copy.story = "";
    crew[1].Do([&] { copy.Send<&Door::CmdToggle>(3); });
    crew.Run(0.1);
    CHECK(copy.isOpen);
    // The values arrive before the call that was sent after them, and the hook already sees the 3
    // of the same update. The creak carries the id of the client that sent the command.
    CHECK(copy.story == "open(3) creak1 ");
    CHECK(door.story == "open(3) creak1 ");
}

// Everything that can happen to a few doors, at random, while clients come and go over bad lines.
namespace {
struct Result {
    std::vector<std::string> stories; // one per peer
    bool operator==(const Result&) const = default;
};

std::string DoorsOf(CrewMember& member) {
    return member.Do([] {
        std::string state;
        // Sorted by id, so that the text doesn't depend on the order in which a peer finds its
        // doors.
        std::map<uint32_t, Door*> doors;
        for (Door* door : GameObject::FindAll<Door>()) doors[door->NetId()] = door;
        for (auto& [netId, door] : doors) {
            state += fmt::format("{}: {} {} [", netId, door->isOpen.Get(), door->uses.Get());
            for (const std::string& visitor : door->visitors) state += visitor + ",";
            state += "]\n";
        }
        return state;
    });
}

// What the peer's doors have been through, except for their Start: it comes with the next frame, and how much
// arrives by then depends on the line.
std::string StoryOf(CrewMember& member) {
    return member.Do([] {
        std::string stories;
        // A destroyed door is no longer among the spawned objects, so only the doors that are left
        // have their stories compared.
        for (auto& [netId, identity] : NetworkClient::Spawned())
            if (Door* door = identity->gameObject.Get<Door>())
                stories += fmt::format("{}: {}\n", netId, door->story);
        for (size_t at; (at = stories.find("start ")) != stories.npos;) stories.erase(at, 6);
        return stories;
    });
}

// One step of the host's play: a few changes to any of up to five doors.
void ChangeDoors(std::vector<Ref<Door>>& doors, std::mt19937& random, int step) {
    for (int i = 0; i < 4; ++i) {
        // Makes up for destroyed doors, at most one per change, so there is always a door to pick
        // below.
        if (doors.size() < 5) doors.push_back(SpawnDoor());
        Door& door = *doors[random() % doors.size()];
        switch (random() % 8) {
        case 0: door.isOpen = !door.isOpen; break;
        case 1: door.uses = int(random() % 100); break;
        case 2: door.visitors.Add(std::to_string(step)); break;
        case 3:
            if (!door.visitors.Empty()) door.visitors.RemoveAt(random() % door.visitors.Size());
            break;
        case 4: door.Send<&Door::RpcCreak>(float(step)); break;
        case 5: door.visitors.Clear(); break;
        case 6:
            if (!door.visitors.Empty()) door.visitors.Set(0, "first");
            break;
        case 7:
            // Nine times out of ten the door stays, so about one change in 80 destroys one. The
            // erase then drops the reference, or a later round could pick a door that is gone.
            if (random() % 10) break;
            Destroy(door.gameObject);
            std::erase_if(doors, [](auto& each) { return !each; });
        }
    }
}

// The seed sets both the crew's network and the play, so a whole run can be repeated. `threads`
// must not alter the result.
Result PlayWithDoors(const std::string& content, uint32_t seed, bool threads) {
    Crew crew(1, content, seed);
    crew.alwaysThreads = threads;
    for (int i = 0; i < 3; ++i) crew.Join({.delay = 0.08, .jitter = 0.01, .loss = 0.05, .reorder = 0.02});
    // All three have to be there before the first door. One that came later would get the doors'
    // state without the notices that led to it, and its story would be shorter.
    crew.RunUntil([&] { return crew[1].InWorld() && crew[2].InWorld() && crew[3].InWorld(); }, 10);

    std::mt19937 random(seed);
    std::vector<Ref<Door>> doors;
    for (int step = 0; step < 500; ++step) {
        crew.Host().Do([&] { ChangeDoors(doors, random, step); });
        crew[2].Do([&] {
            // A number is drawn only if this client has a door, so the rest of the random sequence
            // depends on the frame in which the first door arrives. The network has to repeat
            // exactly for the run to do so.
            if (Door* door = GameObject::Find<Door>(); door && random() % 4 == 0)
                door->Send<&Door::CmdToggle>(1);
        });
        crew.Frame();
    }
    // Joins after 500 steps and so gets the doors with their complete state. Its doors must match
    // the host's, but its story is left out of the comparison.
    CrewMember& late = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return late.InWorld(); }, 10);
    crew.Run(3);

    for (size_t i = 1; i < crew.Size(); ++i) {
        CHECK(DoorsOf(crew[i]) == DoorsOf(crew.Host()));
        CHECK(crew[i].log == std::vector<std::string>());
    }
    // Clients are compared with each other and not with the host, whose story also has "server "
    // and a hook for every single assignment.
    CHECK(StoryOf(crew[1]) == StoryOf(crew[2]));
    CHECK(StoryOf(crew[1]) == StoryOf(crew[3]));
    // Two empty texts would be equal as well, so this makes sure that there were doors to compare.
    CHECK(DoorsOf(late).size() > 20);
    return {{StoryOf(crew.Host()), StoryOf(crew[1])}};
}
}

TEST_CASE("over bad lines, all clients see the same in the same order; the same seed gives the same run") {
    TestContent content = DoorContent();
    Result first = PlayWithDoors(content.path, 5, false);
    CHECK(first == PlayWithDoors(content.path, 5, true)); // each peer on its own thread
    CHECK(first != PlayWithDoors(content.path, 6, false));
}

// The same between separate programs, over the system's network and in real time.
namespace {
// A crew member that talks over UDP and lives in real time. Its clock is a steady one, which
// doesn't jump when the system's time is set.
struct UdpMember : CrewMember {
    UdpTransport udp{[] {
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }};

    explicit UdpMember(const Options& options) : CrewMember(options) {
        peer.Start();
        Do([&] {
            MakeManager();
            NetworkManager::Instance().transport = &udp;
        });
    }
    // The manager points to `udp`, which is destroyed before the base class is, so the client has
    // to stop here.
    ~UdpMember() override {
        Do([] { NetworkManager::Instance().StopClient(); });
    }
    // Gives up after 3000 frames of 10 ms, at least 30 seconds. The condition is evaluated before
    // each frame and once more for the result, so one that does work does it that one time more.
    bool RunUntil(const std::function<bool()>& condition) {
        for (int i = 0; i < 3000 && !condition(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            Frame(0.01);
        }
        return condition();
    }
};
}

TEST_CASE("separate programs see the same over UDP") {
    TestContent content = DoorContent();
    MemoryNetwork unused;
    UdpMember host({.name = "host", .content = content.path, .network = &unused});
    // Port 0 lets the system choose a free one; ServerPort tells the clients which, once the host
    // has started.
    host.udp.port = 0;
    host.Do([] { NetworkManager::Instance().StartHost(); });
    std::vector<std::FILE*> programs;
    for (const char* name : {"first", "second"}) {
        // The clients are this same test program, started again with --no-skip and the name of the
        // test below. The environment tells them where to connect, what to load and where to
        // write.
        std::string self = std::filesystem::read_symlink("/proc/self/exe");
        std::string command = fmt::format(
            "HOST=127.0.0.1:{} CONTENT='{}' STORY='{}/{}' '{}' --no-skip --test-case='a client*' > /dev/null",
            host.udp.ServerPort(), content.path, content.path, name, self);
        programs.push_back(popen(command.c_str(), "r"));
    }
    auto clients = [&] {
        return host.Do([] {
            return std::ranges::count_if(NetworkServer::Connections(), [](Connection* each) {
                return !each->IsLocal() && each->IsReady();
            });
        });
    };
    // Both have to be ready before the first door, so that their stories begin alike.
    REQUIRE(host.RunUntil([&] { return clients() == 2; }));

    std::mt19937 random(5);
    std::vector<Ref<Door>> doors;
    int step = 0;
    host.RunUntil([&] {
        host.Do([&] { ChangeDoors(doors, random, step); });
        return ++step == 200;
    });
    // Steps count up from 0, so no other creak is negative and the clients can take this one as
    // the end.
    host.Do([&] { doors[0]->Send<&Door::RpcCreak>(-1.0f); }); // the end
    std::string state = DoorsOf(host);
    // The host has to keep running its frames, or the clients would never receive the end and
    // leave.
    CHECK(host.RunUntil([&] { return clients() == 0; }));
    for (std::FILE* program : programs) CHECK(pclose(program) == 0);

    auto story = [&](const char* name) {
        std::ifstream file(content.path + "/" + name);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    // Each client wrote its doors first and then their story. The 1000 characters beyond the state
    // show that the story isn't almost empty.
    CHECK(story("first").starts_with(state));
    CHECK(story("first").size() > state.size() + 1000);
    CHECK(story("first") == story("second"));
}

TEST_CASE("a client in a program of its own" * doctest::skip()) {
    if (!std::getenv("STORY")) return; // only the test above starts this one
    MemoryNetwork unused;
    UdpMember client({.name = "client", .content = std::getenv("CONTENT"), .network = &unused});
    client.Do([] { NetworkManager::Instance().StartClient(std::getenv("HOST")); });
    int toggles = 0;
    // Toggles with 1, 2 and so on up to 20, one per frame, then only waits. What the host sent
    // before the last creak has arrived by then, so the doors are in their final state.
    REQUIRE(client.RunUntil([&] {
        client.Do([&] {
            Door* door = GameObject::Find<Door>();
            if (door && toggles < 20) door->Send<&Door::CmdToggle>(++toggles);
        });
        return StoryOf(client).find("creak-1 ") != std::string::npos;
    }));
    CHECK(client.log.empty());
    // The stream is a temporary, so the file is written and closed before the program ends and the
    // host's test reads it.
    std::ofstream(std::getenv("STORY")) << DoorsOf(client) << StoryOf(client);
}
