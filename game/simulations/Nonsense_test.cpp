// Whatever numbers a host tells its guests for what they look up in lists, they play on.
#include "engine/data/Wire.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkReferences.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/games/ArcadeAsteroidsGame.h"
#include "game/deposits/scanner/ScannerUpgradeManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tools/Radio.h"

#include <doctest/doctest.h>

namespace {

// As in SpawnedState.cpp.
template <class Name, auto Member>
struct Opened {
    friend auto Open(Name) { return Member; }
};
struct Fields {
    friend auto Open(Fields);
};
struct ReadChanges {
    friend auto Open(ReadChanges);
};
template struct Opened<Fields, &NetworkComponent::_fields>;
template struct Opened<ReadChanges, &NetworkIdentity::ReadChanges>;

// As if the host had sent it: a field that holds so many numbers.
void Receive(NetworkComponent& component, int field, std::vector<int> numbers) {
    WireWriter writer;
    writer.VarUint(1ull << component.Number());
    writer.VarUint(1ull << field);
    for (int number : numbers) writer.VarInt(number);
    writer.VarUint(0); // no lists
    WireReader reader(writer.bytes, &NetworkReferences());
    (component.Identity().*Open(ReadChanges()))(reader);
    CHECK(reader.Remaining() == 0);
}
}

TEST_CASE("a guest plays on, whatever stations, levels and lives its host makes up") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.HasWorld(); }, 60);
    constexpr int IsOn = 2, Station = 3; // after the item's own fields
    constexpr int AfterLives = 5;        // fields of the game
    for (int number : {INT32_MAX, INT32_MIN, -1, 60}) {
        INFO(number);
        guest.Do([&] {
            Receive(*GameObject::Find<Radio>(), Station, {number});
            Receive(*GameObject::Find<Radio>(), IsOn, {-1}); // reads as true
            Receive(*GameObject::Find<ScannerUpgradeManager>(), 0, {number, number, number, number, number});
            auto& game = *GameObject::Find<ArcadeAsteroidsGame>();
            Receive(game, int((game.*Open(Fields())).size()) - 1 - AfterLives, {number});
            CHECK(game.Lives() == number);
        });
        crew.Run(1);
    }
    CHECK(guest.InWorld());
}
