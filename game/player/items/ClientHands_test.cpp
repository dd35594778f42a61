// A guest's program can only claim what its player could have done, even over the worst connection.
#include "game/player/items/ClientHands.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"

#include <doctest/doctest.h>

namespace {
constexpr Vector3 FarAway{-30, 0, 5};

HeldItem& Put(PlayingMember& host, const char* tool, Vector3 place) {
    return host.Do([&]() -> HeldItem& {
        GameObject& item =
            Instantiate(*Assets::LoadTemplate(std::string("Prefabs/Tools/") + tool), place, {});
        NetworkServer::Spawn(item);
        item.Get<Rigidbody>()->SetKinematic(true); // it hangs there
        return *item.Get<HeldItem>();
    });
}
HeldItem* Seen(PlayingMember& guest, const HeldItem& item) {
    return guest.Do([&] {
        auto all = GameObject::FindAll<HeldItem>();
        auto found = std::ranges::find(all, item.NetId(), &HeldItem::NetId);
        return found == all.end() ? nullptr : *found;
    });
}
void Take(PlayingMember& guest, const HeldItem& item) { // as its holder does when a hand closes
    HeldItem* seen = Seen(guest, item);
    guest.Do([&] {
        guest.Body()->GetItemHolder()->PickUp(*seen);
        guest.Body()->gameObject.Get<NetworkItemSync>()->RequestPickUp(*seen);
    });
}
}

TEST_CASE("a guest's program can't take, wear out or loosen anything out of its player's reach") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    auto& scaffold = *host.Do([] { return ScaffoldManager::Instance(); });
    Vector3 foot = host.Do([&] {
        GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {11, 0, 7}, 0, nullptr);
        return scaffold.Grid().CellToWorld({11, 0, 7});
    });
    HeldItem& hammer = Put(host, "Hammer", foot + Vector3{1, 1, -1.5f});
    auto loosen = [&] {
        guest.Do([] { GameObject::Find<ScaffoldSync>()->RequestLoosenBolt(0, 0, 0.2f); });
        crew.Run(0.3);
        return host.Do([&] { return scaffold.Grid().GetPiece(0)->Tightness(0) < 1; });
    };
    auto go = [&](Vector3 place) {
        guest.Stand(place, foot);
        crew.Run(3); // actions from the previous place can arrive late
    };

    go(FarAway);
    Take(guest, hammer);
    crew.Run(0.5);
    CHECK(!hammer.holder);
    CHECK(!guest.Body()->GetItemHolder()->CurrentItem()); // the guest knows it, and where it is instead
    CHECK(Distance(Seen(guest, hammer)->transform.Position(), hammer.transform.Position()) < 0.01f);

    go(foot + Vector3{1.2f, 0.05f, -2.6f});
    CHECK(!loosen()); // by hand
    Take(guest, hammer);
    crew.Run(0.5);
    REQUIRE(hammer.holder);
    int durability = hammer.Durability();
    guest.Do([&] { Seen(guest, hammer)->UseDurability(1000000); });
    crew.Run(0.3);
    CHECK(hammer.Durability() == durability - 1);

    go(FarAway);
    CHECK(!loosen());
    go(foot + Vector3{1.2f, 0.05f, -2.6f});
    CHECK(loosen());
}

TEST_CASE("over a bad connection honest players notice no checks, even if they drive, fall or teleport") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.2, .loss = 0.1});
    crew.AwaitWorlds();
    HeldItem* shovel = nullptr;
    auto put = [&](Vector3 place) {
        shovel = &Put(host, "Shovel", place);
        crew.Run(1);
    };

    SUBCASE("in a cart at full speed") {
        GolfCart& cart = *host.Do([] { return GolfCart::Find("cart_1"); });
        host.Do([&] {
            for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
                terminal->ServerForceUnlock();
            cart.ServerTeleportTo({-30, 0, 1}, Quaternion::Euler(0, -90, 0));
        });
        guest.Stand({-30, 0, 2.5f}, {-30, 1, 1});
        crew.Run(2);
        guest.Do([&] { GolfCart::Find("cart_1")->PassengerSeats()[0]->RequestEnter(*guest.Body()); });
        crew.Run(2);
        REQUIRE(cart.AnySeatOccupied());
        put({-26, 1.2f, 2.4f});
        auto hasPassed = [&] { // by as much as an arm's length
            host.Do([&] { cart.Body()->SetVelocity(cart.Forward() * 10); });
            return guest.Body()->WorldPosition().x > -24;
        };
        crew.RunUntil(hasPassed, 3);
        Take(guest, *shovel);
    }
    SUBCASE("in a fall") {
        put({1, 12, -9});
        guest.Stand({0, 12, -9}, {0, 12, 0});
        crew.RunUntil([&] { return guest.Body()->WorldPosition().y < 11; }, 3);
        Take(guest, *shovel);
    }
    SUBCASE("when the server takes them away at that moment") {
        guest.Stand(FarAway, {-30, 0, 9});
        put(FarAway + Vector3{0, 1, 1});
        crew.Run(2);
        Take(guest, *shovel);
        host.Do([&] { host.Body(1)->ServerTeleport({-8, 0, -16}, {}); });
    }
    SUBCASE("after a walk that nobody heard of") {
        guest.Stand({-8, 0, -16}, {});
        put(FarAway + Vector3{0, 1, 1});
        Link line = std::exchange(guest.transport.Line(), {.loss = 1});
        guest.Stand(FarAway, {-30, 0, 9});
        crew.Run(3);
        Take(guest, *shovel);
        crew.Run(0.5);
        guest.transport.Line() = line;
    }
    crew.RunUntil([&] { return bool(shovel->holder); }, 2);
}
