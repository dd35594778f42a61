#include "engine/objects/Assets.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/notices/HudWaypoints.h"
#include "game/scaffold/Toolbox.h"
#include "game/tools/Bucket.h"
#include "game/tools/Hammer.h"
#include "game/tools/Shovel.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>

TEST_CASE("one mark after the other leads to the first sale") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    crew.Run(1);
    auto reads = [&](const std::string& word) { // in view or at the edge
        crew.Run(1.5);
        return host.Do([&] {
            return std::ranges::any_of(
                GameObject::Find<HudWaypoints>()->gameObject.GetAllInChildren<UiText>(),
                [&](const UiText* text) { return *text->text == word; });
        });
    };
    auto take = [&]<class Tool>(Tool*) { // the first one, into the player's hands
        host.Do([&] {
            auto& hands = *host.Body()->gameObject.Get<NetworkItemSync>();
            auto* tool = GameObject::Find<Tool>();
            hands.ServerHeldItem() ? void(hands.ServerPutInPocket(tool)) : hands.ServerGiveItem(tool);
        });
    };
    CHECK(reads("Tools"));
    take((Shovel*)nullptr);
    CHECK(reads("Pickaxe")); // for the first order

    OpenTheEgg(crew, host);
    host.Do([] { DailyTaskManager::Instance()->ServerCompleteStep(); });
    crew.Run(6);
    CHECK(reads("Bucket"));
    take((Bucket*)nullptr);
    CHECK(reads("Dig here"));
    host.Do([] {
        for (Bucket* bucket : Bucket::All())
            if (bucket->holder)
                bucket->ApplyItemSaveData({{"hasType", "True"}, {"lockedType", "1"}, {"units", "5"}});
    });
    CHECK(reads("Sell it here"));
    host.Do([&] {
        for (Bucket* bucket : Bucket::All())
            if (bucket->holder) host.Body()->gameObject.Get<NetworkItemSync>()->ServerTakeItem(bucket);
    });
    CHECK_FALSE(reads("Sell it here"));

    // In the morning, players who have pieces left keep building, and don't need the shop.
    take((Toolbox*)nullptr);
    host.Do([] {
        HudWaypoints::Clear("shop"); // which has just opened
        DailyTaskManager::Instance()->LoadSaveData(
            {.stepProgress = 10, .stepTarget = 15, .stepKey = "WorkOrder_Step_Scaffold"});
    });
    CHECK(reads("The egg"));
    CHECK_FALSE(reads("Shop"));

    // What is inside the flesh has to be scanned first, except for the yolk.
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_CalciumShred"}); });
    CHECK(reads("Scanner"));
    host.Do([] { GameObject::Find<TerrainDepositManager>()->revealStrength = [](int) { return 1.0f; }; });
    CHECK(reads("Dig here"));
    FreedDeposit* nodule = host.Do([] {
        auto type = Assets::Load<TerrainDepositType>("Deposits/Nodule");
        return FreedDeposit::ServerSpawnLoose(type.get(), {-30, 0.5f, 5}, {}, {}, 0);
    });
    host.Stand({-29, 0, 5}, {-30, 0.5f, 5});
    CHECK(reads("Calcified nodule")); // even close by, as flesh might hide it
    host.Do([&] { // doesn't fit into a bucket
        host.Body()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(nodule);
        DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Sell"});
    });
    CHECK(reads("Shredder"));
    CHECK_FALSE(reads("Sell it here"));
    host.Do([&] { Destroy(nodule->gameObject); });
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Breach"}); });
    CHECK(reads("Dig here"));
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Yolk"}); });
    CHECK(reads("Yolk")); // even though it is under flesh
    host.Do([] { DailyTaskManager::ServerReport(WorkOrderVerb::FindYolk, 1); });
    CHECK(reads("Yolk")); // until it is open
    CHECK_FALSE(reads("The egg"));
}

TEST_CASE("latecomers are led to where their friends are working") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Deposit"}); });
    auto sell = [&] {
        host.Do([] { DailyTaskManager::ServerReport(WorkOrderVerb::DepositBuckets, 1); });
        crew.Run(1.5);
    };
    sell();
    crew.Join();
    crew.AwaitWorlds();
    host.Do(
        [&] { host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(GameObject::Find<Bucket>()); });
    crew.Run(2);
    sell();
    auto isLedTo = [&](const char* place) {
        return crew[1].Do([&] { return HudWaypoints::IsShowing(place); });
    };
    CHECK(isLedTo("deposit"));
    CHECK_FALSE(isLedTo("first-tools"));
}

TEST_CASE("players without a toolbox help a friend who has one, with the nearest hammer") {
    PlayerCrew crew(2);
    crew.BeginShift();
    crew.Host().Do([&] {
        auto give = [&](int member, HeldItem* item) {
            crew.Host().Body(member)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item);
        };
        give(0, GameObject::Find<Toolbox>()), give(1, GameObject::Find<Bucket>());
        DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Scaffold"});
    });
    auto isLed = [&] {
        crew.Run(1.5);
        return crew[1].Do([] { return HudWaypoints::IsShowing("errand"); });
    };
    crew[1].Stand({0, 0.1f, -14}, {0, 1, 0});
    CHECK(isLed());
    CHECK_FALSE(crew[1].Do([] { return HudWaypoints::IsShowing("shop"); }));
    crew.Host().Do([] { GameObject::Find<Hammer>()->transform.SetPosition({0.5f, 0.2f, -14.3f}); });
    CHECK_FALSE(isLed()); // already there
}
