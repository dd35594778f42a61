// What a crew did before its order came counts, at any time of day. So does what can no longer be done.
#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scaffold/ScaffoldSync.h"

#include <doctest/doctest.h>

namespace {
struct Shift {
    PlayerCrew crew{1};
    PlayingMember& host = crew.Host();

    Shift() { crew.BeginShift(); }
    void SetTime(int hour) {
        host.Do([&] { BreakManager::Clock()->SetTime(hour, 1); });
        crew.Run(3);
    }
    void GoTo(const char* order) {
        host.Do([&] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = order}); });
        host.Do([] { DailyTaskManager::Instance()->ServerBeginShift(); });
        REQUIRE(IsAt(order));
    }
    bool IsAt(const std::string& order) {
        return host.Do([&] { return DailyTaskManager::Instance()->CurrentStep()->descriptionKey == order; });
    }
    GarageTerminal& Terminal(const std::string& id) {
        return host.Do([&]() -> GarageTerminal& {
            for (auto* terminal : GameObject::FindAll<GarageTerminal>())
                if (terminal->TerminalId() == id) return *terminal;
            throw std::runtime_error("there is no " + id);
        });
    }
};
}

TEST_CASE("a scaffold that is already there counts when its order begins in the break" *
          doctest::test_suite("orders")) {
    Shift shift;
    shift.GoTo("WorkOrder_Step_ShredGrubs"); // by now, it is break time
    shift.SetTime(12);
    shift.host.Do([] {
        for (int y : {0, 2, 4})
            GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {11, y, 7}, 0, nullptr);
        DailyTaskManager::Instance()->LoadSaveData(
            {.stepKey = "WorkOrder_Step_Height"}); // nobody has seen it
    });
    shift.crew.Run(12);
    CHECK(shift.IsAt("WorkOrder_Step_Height"));
    shift.SetTime(14);
    shift.crew.Run(8);
    CHECK_FALSE(shift.IsAt("WorkOrder_Step_Height"));
}

TEST_CASE("pieces that were built before their order came count" * doctest::test_suite("orders")) {
    Shift shift;
    shift.host.Do([] {
        for (int x : {11, 13, 15})
            GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {x, 0, 7}, 0, nullptr);
    });
    shift.GoTo("WorkOrder_Step_Scaffold");
    CHECK(shift.host.Do([] { return DailyTaskManager::Instance()->Progress(); }) == 3);
}

TEST_CASE("the order opens the garage, and a robot that was bought before counts" *
          doctest::test_suite("orders")) {
    Shift shift;
    GarageTerminal& garage = shift.Terminal("garage");
    auto complete = [] { DailyTaskManager::Instance()->ServerCompleteStep(); };
    shift.GoTo("WorkOrder_Step_ShredGrubs"); // two sales earlier
    for (int order = 0; order < 2; ++order) shift.host.Do(complete);
    CHECK_FALSE(garage.IsUnlocked());
    shift.host.Do(complete);
    CHECK(garage.IsUnlocked());
    shift.GoTo("WorkOrder_Step_BuyRobot");
    shift.crew.Run(6);
    CHECK(shift.IsAt("WorkOrder_Step_BuyRobot"));
    GarageTerminal& drone = shift.Terminal("pad_drone_1");
    shift.host.Do([&] { drone.ServerForceUnlock(); });
    shift.crew.Run(6);
    CHECK_FALSE(shift.IsAt("WorkOrder_Step_BuyRobot"));
}

TEST_CASE("when the last grubs burst, nobody looks for more" * doctest::test_suite("orders")) {
    Shift shift;
    shift.GoTo("WorkOrder_Step_ShredGrubs");
    shift.crew.Run(8);
    CHECK(shift.IsAt("WorkOrder_Step_ShredGrubs"));
    shift.host.Do([] {
        auto& buried = *GameObject::Find<TerrainDepositManager>();
        for (const Deposit& deposit : buried.Deposits())
            if (buried.KindOf(deposit).resourceType == ResourceType::EggParasite)
                buried.OnDepositCollected(deposit.id);
    });
    shift.crew.Run(6);
    CHECK_FALSE(shift.IsAt("WorkOrder_Step_ShredGrubs"));
}
