// Damaged, truncated and made-up messages for every reader, while the session continues.
#include "engine/data/Wire.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/SessionMessages.h"
#include "engine/net/testing/RealTimeMember.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/Damage.h"

#include <doctest/doctest.h>

#include <thread>

namespace {

struct Note {
    std::string text;
    std::vector<int> numbers;
    RECORD(Note);
};
DESCRIBE_RECORD(Note, text, numbers)

class Radio : public NetworkComponent {
    COMPONENT(Radio, NetworkComponent);

public:
    Sync<std::string> station{this, &Radio::OnChanged};
    Sync<Ref<Radio>> other{this};
    SyncList<Note> notes{this};
    SyncMap<int, Vector3> places{this};
    SyncSet<std::string> names{this};
    int clicks = 0;
    float volume = 0;

    void CmdPlay(Note note, Ref<Radio> on, std::optional<std::vector<uint8_t>> data) {
        station = note.text;
        other = on;
        notes.Add(note);
        if (notes.Size() > 5) notes.Clear();
        places.Set(int(note.numbers.size()), {1, 2, 3});
        if (data) names.Add(std::string(data->begin(), data->end()));
        Send<&Radio::RpcPlay>(note, on);
    }
    void CmdClick() { ++clicks; }
    void CmdVolume(float to) { volume = to; }
    void RpcPlay(Note, Ref<Radio>) {}
    void RpcStop() {}
    void TargetStop(Connection&) {}

private:
    void OnChanged() {}
};
COMPONENT_CLASS(Radio) {
    COMMAND(CmdPlay, AnyClient);
    COMMAND(CmdClick, AnyClient);
    COMMAND(CmdVolume);
    RPC(RpcPlay);
    RPC(RpcStop);
    TARGET(TargetStop);
}

using Packet = std::pair<int, std::vector<uint8_t>>; // channel and bytes

struct DamagedPackets {
    std::vector<Packet> samples;
    Damage damage;

    Packet Next() {
        auto& [channel, bytes] = samples[damage.Any(samples.size())];
        return {channel, damage.Copy(bytes)};
    }
};

TestContent RadioContent() {
    return {{"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}})"},
            {"Prefabs/Radio", R"({"components": {"NetworkIdentity": {"loose": true}, "Radio": {}}})"}};
}

Radio& RadioOf(CrewMember& member) {
    return member.Do([]() -> Radio& { return *GameObject::Find<Radio>(); });
}

void Play(CrewMember& member) {
    member.Do([] {
        Radio& radio = *GameObject::Find<Radio>();
        radio.Send<&Radio::CmdPlay>(Note{"jazz", {1, 2}}, &radio, std::vector<uint8_t>{'a', 'b'});
    });
}
}

TEST_CASE("whatever a client or a server sends, the other side plays on") {
    TestContent content = RadioContent();
    Crew crew(2, content.path);
    CrewMember &host = crew.Host(), &honest = crew[1];
    DamagedPackets toServer, toClient;
    auto serverHears = host.transport.onServerData;
    host.transport.onServerData = [&](int id, Transport::Bytes bytes, int channel) {
        if (toServer.samples.size() < 200)
            toServer.samples.push_back({channel, {bytes.begin(), bytes.end()}});
        serverHears(id, bytes, channel);
    };
    auto clientHears = honest.transport.onClientData;
    honest.transport.onClientData = [&](Transport::Bytes bytes, int channel) {
        if (toClient.samples.size() < 200)
            toClient.samples.push_back({channel, {bytes.begin(), bytes.end()}});
        clientHears(bytes, channel);
    };
    host.Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Radio"))); });
    crew.Run(0.1);
    for (int i = 0; i < 10; ++i, crew.Run(0.04)) Play(honest);

    for (int round = 0; round < 150; ++round) {
        CrewMember& victim = crew.Join();
        crew.RunUntil([&] { return victim.InWorld(); }, 5);
        int connection = host.Do([] { return NetworkServer::Connections().back()->id; });
        for (int i = 0; i < 10; ++i) {
            auto [channel, bytes] = toServer.Next();
            if (victim.transport.ClientConnected()) victim.transport.ClientSend(bytes, channel);
            std::tie(channel, bytes) = toClient.Next();
            if (victim.transport.ClientConnected()) host.transport.ServerSend(connection, bytes, channel);
            crew.Frame();
        }
        victim.Do([] { NetworkManager::Instance().StopClient(); });
        crew.Run(0.1);
        crew.Leave(victim);
    }
    CHECK(host.Logged("malformed"));

    honest.log.clear();
    int clicks = RadioOf(host).clicks;
    honest.Do([&] { RadioOf(honest).Send<&Radio::CmdClick>(); });
    crew.Run(0.1);
    CHECK(RadioOf(host).clicks == clicks + 1);
    CHECK(RadioOf(honest).station == RadioOf(host).station.Get());
    CHECK(honest.log.empty());
}

TEST_CASE("a server's list has to end somewhere") {
    TestContent content = RadioContent();
    Crew crew(2, content.path);
    crew.Host().Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Radio"))); });
    crew.Run(0.1);
    crew[1].Do([] {
        Radio& radio = *GameObject::Find<Radio>();
        constexpr int Many = 40000;
        WireWriter notes;
        for (int number : {int(radio.NetId()), 1 << radio.Number(), 0, 1, Many})
            notes.VarUint(uint64_t(number));
        for (int i = 0; i < Many; ++i) {
            Note note;
            notes.Byte(uint8_t(SyncChange::Add));
            TypeOf<Note>().Write(notes, &note);
        }
        auto hear = [&] {
            WireReader reader(notes.bytes);
            ClientObjects::Receive(SessionMessage::State, reader);
        };
        hear();
        CHECK(radio.notes.Size() == Many);
        CHECK_THROWS_WITH(hear(), "a collection with more items than any world has");
    });
}

TEST_CASE("a host's slow messages leave its guests as much time as they take") {
    constexpr std::chrono::milliseconds Slow(1100);
    TestContent content = RadioContent();
    Crew<RealTimeMember> crew(2, content.path);
    int heard = 0;
    crew[1].Do([&] {
        NetworkClient::OnMessage<Note>([&](const Note&) {
            std::this_thread::sleep_for(Slow);
            ++heard;
        });
    });
    crew.Host().Do([] {
        for (int i = 0; i < 10; ++i) NetworkServer::SendToAll(Note{});
    });
    crew.RunUntil([&] { return heard > 0; }, 5);
    crew.Run(0.2);
    CHECK(heard == 1);
    for (int i = 0; i < 100 && heard == 1; ++i) {
        std::this_thread::sleep_for(Slow / 10);
        crew.Frame();
    }
    CHECK(heard == 2);
}
