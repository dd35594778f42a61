// Whatever a host makes up, its guests play on.
#include "engine/data/Wire.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/games/ArcadeAsteroidsGame.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>
#include <set>

namespace {

// As in SpawnedState.cpp.
template <class Name, auto Member>
struct Opened {
    friend auto Open(Name) { return Member; }
};
struct Fields {
    friend auto Open(Fields);
};
struct Collections {
    friend auto Open(Collections);
};
struct WriteContents {
    friend auto Open(WriteContents);
};
struct ReadChanges {
    friend auto Open(ReadChanges);
};
template struct Opened<Fields, &NetworkComponent::_fields>;
template struct Opened<Collections, &NetworkComponent::_collections>;
template struct Opened<WriteContents, &SyncCollection::WriteContents>;
template struct Opened<ReadChanges, &NetworkIdentity::ReadChanges>;

using Bytes = std::vector<uint8_t>;

// As if the host had sent it. False when it can't be read.
bool Receive(NetworkComponent& component, uint64_t fields, uint64_t collections, const Bytes& news) {
    WireWriter writer;
    writer.VarUint(1ull << component.Number());
    writer.VarUint(fields);
    if (fields) writer.Raw(news);
    writer.VarUint(collections);
    if (collections) writer.Raw(news);
    WireReader reader(writer.bytes, &NetworkReferences());
    try {
        (component.Identity().*Open(ReadChanges()))(reader);
        return true;
    } catch (const WireError&) {
        return false;
    }
}

// A field may hold one number or a record of some; what follows reads as zeros and empty lists.
int FillField(NetworkComponent& component, size_t index, const Bytes& number) {
    int held = 0;
    Bytes news;
    for (int numbers = 1; numbers <= 4; ++numbers) {
        news.insert(news.end(), number.begin(), number.end());
        Bytes all = news;
        all.resize(all.size() + 64);
        held += Receive(component, 1ull << index, 0, all);
    }
    return held;
}

// Its first item comes again and again; then all are gone.
void FillAndClear(NetworkComponent& component, size_t index) {
    WireWriter contents;
    ((component.*Open(Collections()))[index]->*Open(WriteContents()))(contents);
    WireReader reader(contents.bytes);
    if (reader.VarUint() > 1)
        for (int times = 0; times < 20; ++times) {
            WireWriter more;
            more.VarUint(1), more.Byte(uint8_t(SyncChange::Add));
            more.Raw(std::span(contents.bytes).last(reader.Remaining()));
            Receive(component, 0, 1ull << index, more.bytes);
        }
    Receive(component, 0, 1ull << index, {1, uint8_t(SyncChange::Clear)});
}

template <class Visit>
void ForEachComponent(Visit&& visit) {
    std::vector<Ref<NetworkComponent>> all; // hooks may destroy some
    for (const auto& [id, identity] : NetworkClient::Spawned())
        all.insert(all.end(), identity->Components().begin(), identity->Components().end());
    for (const Ref<NetworkComponent>& component : all)
        if (component) visit(component);
}

// What doesn't stand in the facility, such as the puzzles and what the shop sells.
void SpawnOneOfEachClass() {
    std::set<std::string> there;
    ForEachComponent([&](const auto& component) { there.insert(component->GetClass().name); });
    for (GameObject* original : NetworkTemplates::All()) {
        bool isNew = false;
        for (NetworkComponent* component : original->GetAllInChildren<NetworkComponent>(true))
            isNew |= there.insert(component->GetClass().name).second;
        if (isNew && !original->Get<Player>()) NetworkServer::Spawn(Instantiate(*original, {0, 1, 0}, {}));
    }
}
}

TEST_CASE("a guest plays on, whatever numbers and lists its host makes up") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.HasWorld(); }, 60);
    crew.Host().Do(&SpawnOneOfEachClass);
    crew.Run(0.5);
    int held = 0;
    const std::pair<int, float> numbers[] = {
        {INT32_MAX, 1e30f}, {INT32_MIN, -1e30f}, {-1, NAN}, {0, INFINITY}, {60, 60}};
    for (auto [wholeNumber, realNumber] : numbers) {
        INFO(wholeNumber);
        WireWriter whole, real;
        whole.VarInt(wholeNumber);
        real.Float(realNumber);
        guest.Do([&] {
            ForEachComponent([&](const Ref<NetworkComponent>& component) {
                for (const Bytes& bytes : {whole.bytes, real.bytes})
                    for (size_t i = 0; component && i < ((*component).*Open(Fields())).size(); ++i)
                        held += FillField(*component, i, bytes);
            });
        });
        crew.Run(0.2);
    }
    CHECK(held > 1000);
    guest.Do([] {
        ForEachComponent([](const Ref<NetworkComponent>& component) {
            for (size_t i = 0; component && i < ((*component).*Open(Collections())).size(); ++i)
                FillAndClear(*component, i);
        });
    });
    crew.Run(0.2);
    CHECK(guest.InWorld());
}

// Lives count only while nothing else ends the game.
TEST_CASE("a game of asteroids shows whatever lives its host makes up") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.HasWorld(); }, 60);
    for (int number : {INT32_MAX, INT32_MIN, -1, 60}) {
        INFO(number);
        guest.Do([&] {
            auto& game = *GameObject::Find<ArcadeAsteroidsGame>();
            constexpr size_t AfterLives = 5; // fields of the game
            WireWriter lives;
            lives.VarInt(number);
            Receive(game, 1ull << (((game.*Open(Fields())).size()) - 1 - AfterLives), 0, lives.bytes);
            CHECK(game.Lives() == number);
        });
        crew.Run(1);
    }
    CHECK(guest.InWorld());
}
