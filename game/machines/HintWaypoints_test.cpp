// What lumps from the egg and full buckets are for.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/machines/ShreddingMachine.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/Bucket.h"

#include <doctest/doctest.h>

TEST_CASE("players who carry their first lump are led to the shredder, by way of what opens its room") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    PlayingMember& guest = crew.Join({.delay = 0.15, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    host.BeginShift();
    crew.Run(2);
    uint32_t id = host.Do([] {
        auto kind = Assets::Load<TerrainDepositType>("Deposits/Nodule");
        return FreedDeposit::ServerSpawnLoose(kind.get(), {0, 0.4f, -14}, {}, {}, 0)->NetId();
    });
    guest.Stand({0, 0, -15.2f}, {0, 0.3f, -14});
    crew.Run(1.5);
    guest.Do([&] {
        auto* lump = NetworkClient::Find(id)->gameObject.Get<HeldItem>();
        Player::Local()->GetItemHolder()->PickUp(*lump);
        Player::Local()->gameObject.Get<NetworkItemSync>()->RequestPickUp(*lump);
    });
    crew.Run(2);
    REQUIRE(guest.Do([] { return Player::Local()->GetItemHolder()->IsHoldingItem(); }));
    auto isLedTo = [&](const char* place) {
        return guest.Do([&] { return HudWaypoints::IsShowing(place); });
    };
    CHECK(isLedTo("depot"));
    CHECK_FALSE(isLedTo("shredder"));
    TakePicture(crew, guest, "hint-depot");
    host.Do([] {
        for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
            if (terminal->TerminalId() == "depot") terminal->ServerForceUnlock();
    });
    crew.Run(1);
    CHECK_FALSE(isLedTo("depot"));
    CHECK(isLedTo("shredder"));
    CHECK_FALSE(host.Do([] { return HudWaypoints::IsShowing("shredder"); }));

    host.Do([&] { // shows everybody what it's for
        ShreddingMachine& shredder = *GameObject::Find<ShreddingMachine>();
        shredder.gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(*host.Body(), 0);
        FindItem("kit-shovel-1")->ServerRecoverTo(shredder.transform.ToWorldPoint({0.1f, 1.1f, 1}), {});
    });
    crew.Run(4);
    CHECK_FALSE(isLedTo("shredder"));
    CHECK(host.Do([] { return Tips::HasSeen("Hint_Shredder"); }));
}

TEST_CASE("players who hold their first full bucket are led to the machine that buys it") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    me.BeginShift();
    crew.Run(2);
    auto take = [&](const char* units) {
        me.Do([&] {
            Bucket& bucket = *GameObject::Find<Bucket>();
            bucket.ApplyItemSaveData({{"hasType", "True"},
                                      {"lockedType", std::to_string(int(ResourceType::EggShell))},
                                      {"units", units}});
            if (!bucket.holder) Player::Local()->GetItemHolder()->PickUp(bucket);
        });
        crew.Run(1);
        return me.Do([] { return HudWaypoints::IsShowing("deposit"); });
    };
    CHECK_FALSE(take("3"));
    CHECK(take("10"));
    me.Do([] { Player::Local()->GetItemHolder()->Drop(); });
    crew.Run(1);
    CHECK_FALSE(me.Do([] { return HudWaypoints::IsShowing("deposit"); })); // there is nothing to bring there
    CHECK(take("10"));
}
