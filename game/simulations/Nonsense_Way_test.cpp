// Whatever a host does while guests come and go, their programs and their own games stay as they were.
#include "engine/data/Wire.h"
#include "engine/net/Blocks.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/SessionMessages.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/GameObject.h"
#include "game/facility/WhiteboardSync.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scaffold/PushableScaffold.h"

#include <doctest/doctest.h>

#include <ctime>

TEST_CASE("a guest's own carts know where they belong, wherever its host has put them" *
          doctest::test_suite("nonsense")) {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        for (GolfCart* cart : std::vector(GolfCart::All())) {
            cart->transform.SetPosition({5, 60, 7});
            cart->gameObject.SetActive(false);
        }
    });
    PlayingMember& guest = crew.Join();
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    guest.Do([] {
        MyNetworkManager::Instance()->StopClient();
        MyNetworkManager::Instance()->StartOfflineHost();
    });
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    guest.Do([] {
        CHECK(GolfCart::All().size() == 3);
        for (const GolfCart* cart : GolfCart::All())
            CHECK(Distance(cart->HomePose().position, cart->transform.Position()) < 1);
    });
}

TEST_CASE("a guest learns about things that its host has never woken" * doctest::test_suite("nonsense")) {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        for (auto* tower : GameObject::FindAll<PushableScaffold>()) tower->gameObject.SetActive(false);
        for (auto* board : GameObject::FindAll<WhiteboardSync>()) board->gameObject.SetActive(false);
    });
    PlayingMember& guest = crew.Join();
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    guest.Do([] {
        for (auto* board : GameObject::FindAll<WhiteboardSync>(true)) LyingHost::Call(*board, "RpcClear");
    });
    crew.Run(0.5);
    CHECK(guest.InWorld());
}

// Objects that rely on the facility's wouldn't find any of them.
TEST_CASE("a host that leaves before its scene is there leaves nothing in its guests' menu" *
          doctest::test_suite("nonsense")) {
    PlayerCrew crew(1);
    PlayingMember& guest = crew.Join();
    crew.RunUntil([&] { return guest.Do(&NetworkClient::IsConnected); }, 10);
    ByteBuffer packet;
    WireWriter scene;
    scene.Fixed16(SessionMessage::Scene);
    scene.Text("Facility");
    AppendMessage(packet, scene.bytes);
    uint32_t netId = 0;
    for (GameObject* original : guest.Do(&NetworkTemplates::All)) {
        WireWriter spawn;
        spawn.Fixed16(SessionMessage::Spawn);
        guest.Do([&] { LyingHost::WriteSpawn(spawn, ++netId, *original); });
        AppendMessage(packet, spawn.bytes);
    }
    guest.transport.onClientData(packet, Transport::Unreliable);
    guest.transport.onClientDisconnected();
    crew.Frame();
    CHECK(guest.Error() == "Error_ConnectFailed");
    CHECK(guest.Logged("objects without a scene"));
}

// Each would touch all the others.
TEST_CASE("a guest plays on, however many things its host piles up in one place" *
          doctest::test_suite("nonsense")) {
    PlayerCrew crew(2);
    auto processorSeconds = [] {
        timespec spent{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &spent);
        return double(spent.tv_sec);
    };
    double begin = processorSeconds();
    crew[1].Do([] {
        constexpr uint32_t First = 1'000'000, Count = 1500;
        WireWriter message;
        for (const GameObject* original : NetworkTemplates::All())
            for (uint32_t i = 0; original->name == "ChickenPiece" && i < Count; ++i)
                LyingHost::WriteSpawn(message, First + i, *original, true);
        WireReader reader(message.bytes);
        ClientObjects::Receive(SessionMessage::Spawn, reader);
        CHECK(NetworkClient::Find(First + Count - 1));
    });
    crew[1].Frame(crew.frameSeconds);
    CHECK(processorSeconds() - begin < 10); // it would be a minute
}
