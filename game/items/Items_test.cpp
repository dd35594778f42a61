// A crew that takes, keeps, throws and snatches the same few things.
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/items/HeldItem.h"
#include "game/items/NetworkItemSync.h"
#include "game/items/PlayerItemHolder.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

namespace {
constexpr Vector3 Place{0, 0, -14}; // on the way from the lobby's door to the pit

std::vector<uint32_t> SpawnItems(PlayingMember& host, int count) {
    return host.Do([&] {
        std::vector<uint32_t> ids;
        const GameObject& original = *Assets::LoadTemplate("Prefabs/Tools/ShoringSpike");
        for (int i = 0; i < count; ++i) {
            GameObject& item = Instantiate(original, Place + Vector3{0.4f * float(i), 0.3f, 0}, {});
            NetworkServer::Spawn(item);
            ids.push_back(item.Get<HeldItem>()->NetId());
        }
        return ids;
    });
}

// Who has which item where, as one member sees it.
std::string Describe(PlayingMember& member, const std::vector<uint32_t>& ids) {
    return member.Do([&] {
        std::string text;
        for (uint32_t id : ids) {
            NetworkIdentity* identity = NetworkClient::Find(id);
            const HeldItem* item = identity ? identity->gameObject.Get<HeldItem>() : nullptr;
            const PlayerItemHolder* holder = item ? item->holder.Get() : nullptr;
            uint32_t player = holder ? holder->GetPlayer()->NetId() : 0;
            int slot = !holder ? -1 : holder->CurrentItem() == item ? 9 : holder->PocketSlotOf(item);
            text +=
                fmt::format("{}: {}/{}{} ", id, player, slot, item && item->IsPocketed() ? " hidden" : "");
        }
        return text;
    });
}

void ActAtRandom(PlayingMember& member, Random& random, const std::vector<uint32_t>& ids) {
    member.Do([&] {
        Player* player = Player::Local();
        PlayerItemHolder* holder = player ? player->GetItemHolder() : nullptr;
        if (!holder || !holder->GetPlayer()) return;
        int what = random.Int(0, 10);
        if (what < 5) {
            NetworkIdentity* identity = NetworkClient::Find(ids[size_t(random.Int(0, int(ids.size())))]);
            auto* item = identity ? identity->gameObject.Get<HeldItem>() : nullptr;
            if (!item || item->holder || !holder->CanTakeAnotherItem()) return;
            if (holder->IsHoldingItem()) holder->RequestSelectSlot(holder->FirstFreeSlot());
            if (holder->IsHoldingItem()) return;
            holder->PickUp(*item);
            player->gameObject.Get<NetworkItemSync>()->RequestPickUp(*item);
        } else if (what < 8) {
            holder->RequestSelectSlot(random.Int(0, 3));
        } else {
            holder->Drop({random.Float(-3, 3), 3, random.Float(-3, 3)});
        }
    });
}
}

TEST_CASE("a player takes a thing from the floor, pockets it, throws it, and the others see it") {
    PlayerCrew crew(2);
    std::vector<uint32_t> ids = SpawnItems(crew.Host(), 1);
    crew.Run(1);
    PlayingMember& member = crew[1];
    auto held = [&](PlayingMember& by) {
        return by.Do([&] {
            const Player* player = NetworkClient::Find(crew[1].Body()->NetId())->gameObject.Get<Player>();
            return player->GetItemHolder()->CurrentItem() != nullptr;
        });
    };
    Vector3 item = member.Do([&] { return NetworkClient::Find(ids[0])->transform.Position(); });
    member.Stand(item + Vector3{0, 0, -1.2f}, item);
    crew.Run(0.7);
    member.Tap(Key::E);
    crew.Run(0.5);
    CHECK(held(member));
    CHECK(held(crew.Host()));

    member.Tap(Key::Digit2);
    crew.Run(0.5);
    CHECK(!held(member));
    CHECK(Describe(member, ids) == Describe(crew.Host(), ids));
    member.Tap(Key::Digit1);
    crew.Run(0.5);
    CHECK(held(crew.Host()));

    member.LookAt(item + Vector3{0, 2, 5}); // not at the floor
    member.Hold(Key::Q);
    crew.Run(0.7);
    member.Release(Key::Q);
    crew.Run(4);
    CHECK(!held(member));
    CHECK(!held(crew.Host()));
    Vector3 here = member.Do([&] { return NetworkClient::Find(ids[0])->transform.Position(); });
    Vector3 there = crew.Host().Do([&] { return NetworkClient::Find(ids[0])->transform.Position(); });
    CHECK(Distance(here, item) > 1);
    CHECK(Distance(here, there) < 0.05f);
}

TEST_CASE("over bad lines nothing is lost or doubled, and all agree who has what") {
    Link badLine{.delay = 0.08, .jitter = 0.02, .loss = 0.05};
    PlayerCrew crew(1);
    crew.frameSeconds = 0.04;
    std::vector<uint32_t> ids = SpawnItems(crew.Host(), 6);
    for (int i = 0; i < 3; ++i) crew.Join(badLine);
    crew.RunUntil([&] { return crew[1].InWorld() && crew[2].InWorld() && crew[3].InWorld(); }, 30);
    crew.Run(2);
    Random random(3);
    for (int round = 0; round < 3; ++round) {
        for (int step = 0; step < 120; ++step) {
            for (size_t i = 0; i < crew.Size(); ++i) ActAtRandom(crew[i], random, ids);
            crew.Run(0.2);
        }
        if (round == 1) { // one leaves with full hands, and comes again
            crew.Leave(crew[3]);
            crew.Join(badLine);
            crew.RunUntil([&] { return crew[3].InWorld(); }, 30);
        }
        crew.Run(4);
        std::string state = Describe(crew.Host(), ids);
        CAPTURE(round);
        for (size_t i = 1; i < crew.Size(); ++i) {
            CAPTURE(i);
            CHECK(Describe(crew[i], ids) == state);
        }
    }
}
