// Whatever a host makes up, its guests play on.
#include "engine/data/Wire.h"
#include "engine/math/Random.h"
#include "engine/net/Blocks.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/SessionMessages.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/games/ArcadeAsteroidsGame.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shop/ShopStateManager.h"

#include <doctest/doctest.h>
#include <set>

static void ForEachComponent(const std::function<void(NetworkComponent&)>& visit) {
    std::vector<Ref<NetworkComponent>> all; // hooks may destroy some
    for (const auto& [id, identity] : NetworkClient::Spawned())
        all.insert(all.end(), identity->Components().begin(), identity->Components().end());
    for (const Ref<NetworkComponent>& component : all)
        if (component) visit(*component);
}

// One of each class that isn't in the facility, such as puzzles and what the shop sells
static void SpawnOneOfEachClass() {
    std::set<std::string> there;
    ForEachComponent([&](NetworkComponent& component) { there.insert(component.GetClass().name); });
    for (GameObject* original : NetworkTemplates::All()) {
        bool isNew = false;
        for (NetworkComponent* component : original->GetAllInChildren<NetworkComponent>(true))
            isNew |= there.insert(component->GetClass().name).second;
        if (isNew && !original->Get<Player>()) NetworkServer::Spawn(Instantiate(*original, {0, 1, 0}, {}));
    }
}

TEST_CASE("a guest plays on, whatever numbers and lists its host makes up") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.AwaitWorlds();

    auto& game = guest.Do([]() -> auto& { return *GameObject::Find<ArcadeAsteroidsGame>(); });
    constexpr int Lives = 10; // shown only while the rest of the game's state makes sense
    for (int number : {INT32_MAX, INT32_MIN, -1, 60}) {
        guest.Do([&] { LyingHost::Tell(game, Lives, number); });
        CHECK(game.Lives() == number);
        crew.Run(0.1);
    }

    crew.Host().Do(&SpawnOneOfEachClass);
    crew.Run(0.5);
    const std::pair<int, float> numbers[] = {
        {INT32_MAX, 1e15f}, {INT32_MIN, -1e15f}, {-1, -1}, {0, 1e-15f}, {60, 60}};
    for (auto [whole, real] : numbers) {
        INFO(whole);
        guest.Do([&] {
            ForEachComponent([&](NetworkComponent& each) { LyingHost::TellNumber(each, whole, real); });
        });
        crew.Run(0.2);
    }
    guest.Do([] { ForEachComponent(&LyingHost::TellLists); });
    crew.Run(0.2);
    CHECK(guest.InWorld());

    Random random(1);
    for (int lies = 0; lies < 3; ++lies) {
        guest.Do([&] { ForEachComponent([&](NetworkComponent& each) { LyingHost::TellOf(each, random); }); });
        crew.Frame();
    }
    crew.Run(0.2); // the host can send it away: its body isn't anywhere now
    CHECK(guest.HasWorld());
}

static void Hear(MessageId id, const WireWriter& message) {
    WireReader reader(message.bytes);
    ClientObjects::Receive(id, reader);
}

TEST_CASE("a guest plays on, whatever its host destroys, puts to sleep or sends without end") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.AwaitWorlds();

    guest.Do([] {
        for (GameObject* original : NetworkTemplates::All()) {
            if (original->Get<Player>()) continue;
            WireWriter spawn;
            uint32_t netId = 1'000'000 + NetworkTemplates::IdOf(*original) % 1'000'000;
            LyingHost::WriteSpawn(spawn, netId, *original);
            Hear(SessionMessage::Spawn, spawn);
        }
    });
    crew.Run(0.2);
    CHECK(guest.HasWorld());

    // Objects that are part of the facility are there for good.
    guest.Do([] {
        for (const auto& [netId, identity] : std::map(NetworkClient::Spawned())) {
            if (identity->IsLoose()) continue;
            WireWriter end;
            end.VarUint(netId);
            CHECK_THROWS_AS(Hear(SessionMessage::Destroy, end), WireError);
        }
    });
    crew.Run(0.2);
    CHECK(guest.HasWorld());

    // Each change makes the guest sort all scores again.
    guest.Do([] {
        auto& game = *GameObject::Find<ArcadeAsteroidsGame>();
        constexpr int Changes = 100'000;
        WireWriter scores;
        for (int number : {int(game.NetId()), 1 << game.Number(), 0, 1, Changes})
            scores.VarUint(uint64_t(number));
        for (int i = 0; i < Changes; ++i) {
            ArcadeGameBase::HighScoreRecord score{uint64_t(i), "", i};
            scores.Byte(uint8_t(SyncChange::Add));
            TypeOf<ArcadeGameBase::HighScoreRecord>().Write(scores, &score);
        }
        CHECK_THROWS_AS(Hear(SessionMessage::State, scores), WireError);
    });

    // The host also names the scene.
    CHECK(guest.Do([] { return Assets::FindFile(std::string(3000, 'a'), {".json"}).empty(); }));
}

// As if it came over the line
static void Receive(PlayingMember& guest, MessageId id, const std::string& text = "") {
    WireWriter message;
    message.Fixed16(id);
    if (!text.empty()) message.Text(text);
    ByteBuffer packet;
    AppendMessage(packet, message.bytes);
    guest.transport.onClientData(packet, Transport::Unreliable);
}

TEST_CASE("a guest enters no other scene, and keeps what belongs to its own") {
    PlayerCrew crew(1);
    PlayingMember& guest = crew.Join({.delay = 0.1});
    crew.RunUntil([&] { return guest.Do(&NetworkClient::IsConnected); }, 10);
    Receive(guest, SessionMessage::Spawn);
    Receive(guest, SessionMessage::Scene, "Demos/Menu");
    crew.Frame();
    CHECK(guest.Logged("objects without a scene"));
    CHECK(guest.Logged("a scene that is not for sessions"));

    auto shop = [] { return ShopStateManager::Instance(); };
    crew.RunUntil(
        [&] { return guest.Do([] { return GameObject::Find<ShopStateManager>(true) != nullptr; }); }, 60);
    crew.RunUntil([&] { return !guest.Do(&NetworkClient::IsLoadingScene); }, 60);
    CHECK(!guest.Do(shop));
    Receive(guest, SessionMessage::Spawn); // a world with nothing in it
    crew.Frame();
    CHECK(guest.Do(shop));
    crew.AwaitWorlds();

    // Not even the same one again, in which its menu would be closed
    Receive(guest, SessionMessage::Scene, "Facility");
    crew.Frame();
    CHECK(guest.Do(shop));
    CHECK(!guest.Do(&NetworkClient::IsLoadingScene));
}
