#include "engine/objects/GameObject.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/QuartersRoom.h"
#include "game/machines/ShreddingMachine.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shop/ShopDispenser.h"
#include "game/tools/Bucket.h"

#include <doctest/doctest.h>

TEST_CASE("a crew without a bucket finds the shop open, and gets one if nobody can afford it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    int opened = 0;
    auto buckets = [&] { return host.Do([] { return GameObject::FindAll<Bucket>().size(); }); };
    auto spend = [&](int left) {
        host.Do([&] {
            const PlayerController& player = *host.Player();
            int balance = FinanceManager::GetAccount(player.steamId)->balance;
            if (balance > left)
                FinanceManager::Debit(player.steamId, balance - left, "", "Reason_Shop_Purchase");
            if (balance < left)
                FinanceManager::Credit(player.steamId, left - balance, "", "Reason_Shop_Purchase");
        });
    };
    host.Do(
        [&] { DailyTaskManager::Instance()->OnHardshipUnlock.AddStatic(&opened, [&](auto&) { ++opened; }); });
    spend(0);
    crew.Run(15);
    CHECK(opened == 0);
    REQUIRE(buckets() > 0);

    spend(5000);
    host.Do([] {
        bool isKept = false; // in the room of a friend who isn't here tonight
        for (Bucket* bucket : GameObject::FindAll<Bucket>())
            if (std::exchange(isKept, true))
                Destroy(bucket->gameObject);
            else
                bucket->ServerRecoverTo(QuartersRoom::Get(2)->transform.ToWorldPoint({0, 0.2f, 1.5f}), {});
    });
    crew.Run(6);
    CHECK(opened == 1);
    CHECK(buckets() == 1);
    spend(1100); // enough for the bucket, but not for shipping and tax
    crew.Run(6);
    CHECK(buckets() == 2);
}

TEST_CASE("a crew without money can't lose its tools for good, however it goes about it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(12);
    host.Do([&] {
        FinanceManager::Debit(host.Player()->steamId, host.Player()->balanceCents, "",
                              "Reason_Shop_Purchase");
    });
    auto buckets = [&] { return host.Do([] { return GameObject::FindAll<Bucket>(); }); };
    SUBCASE("a bucket goes into the shredder while the other tools are on their way") {
        host.Do([] {
            for (HeldItem* tool : GameObject::FindAll<HeldItem>())
                if (!dynamic_cast<Bucket*>(tool)) Destroy(tool->gameObject);
        });
        crew.RunUntil([&] { return host.Do([] { return GameObject::Find<ShopDispenser>()->IsBusy(); }); }, 5);
        host.Do([&] {
            for (Bucket* bucket : buckets()) Destroy(bucket->gameObject);
        });
    }
    SUBCASE("all buckets were forgotten in the break room") {
        host.Do([&] {
            for (Bucket* bucket : buckets()) bucket->ServerRecoverTo({22, 0.2f, -5}, {});
        });
    }
    const size_t before = buckets().size();
    crew.Run(25);
    REQUIRE(buckets().size() == before + 1);

    // Shredding the new one brings no money, but another one.
    Ref<Bucket> gift = buckets().back();
    host.Do([&] {
        ShreddingMachine& shredder = *GameObject::Find<ShreddingMachine>();
        shredder.gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(*host.Body(), 0);
        gift->ServerRecoverTo(shredder.transform.ToWorldPoint({0.1f, 1.1f, 1}), {});
    });
    crew.RunUntil([&] { return !gift; }, 10);
    CHECK(host.Player()->balanceCents == 0);
    crew.RunUntil([&] { return buckets().size() > before; }, 10);
    CHECK(buckets().size() == before + 1);
}
