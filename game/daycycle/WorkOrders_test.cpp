// What counts for a work order, how large it is, and where a saved crew continues
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <array>

using enum WorkOrderVerb;

namespace {
DailyTaskManager& Tasks() { return *DailyTaskManager::Instance(); }
std::string Current() { return Tasks().CurrentStep() ? Tasks().CurrentStep()->descriptionKey : ""; }
void GoTo(const std::string& step) { // finds it wherever it is on the track
    Tasks().LoadSaveData({.stepKey = step});
    REQUIRE(Current() == step);
}
}

TEST_CASE("targets grow with the crew") {
    struct Case {
        WorkOrderStep step;
        std::array<int, 4> targets; // by the number of players
    };
    for (const Case& each : std::initializer_list<Case>{
             {{.verb = PeelShell, .amount = 10}, {10, 15, 20, 25}},
             {{.verb = PeelShell, .amount = 1}, {1, 1, 1, 1}},
             {{.verb = PeelShell, .amount = -3}, {1, 1, 1, 1}},
             {{.verb = FindYolk, .amount = 8}, {8, 8, 8, 8}},
             {{.verb = PeelShell, .amount = 10, .amountByCrew = {0, 6}}, {1, 6, 6, 6}}})
        for (int players = 1; players <= 4; ++players)
            CHECK(each.step.TargetFor(players, 0.5f) == each.targets[size_t(players - 1)]);
}

TEST_CASE("the last completed order that mentions a door decides") {
    WorkOrderTrack track{
        {{}, {.unlockGarageIds = {"shop"}}, {}, {.unlockGarageIds = {"shop"}, .closeDoorIds = {"shop"}}}};
    using enum WorkOrderTrack::DoorAction;
    WorkOrderTrack::DoorAction expected[] = {None, None, Open, Open, Close, Close};
    for (int completed = 0; completed <= 5; ++completed)
        CHECK(track.LastDoorAction("shop", completed) == expected[completed]);
    CHECK(track.LastDoorAction("", 5) == None);
    CHECK(track.IsGarageGated("shop"));
    CHECK_FALSE(track.IsGarageGated("lab"));
}

TEST_CASE("only what an order asks for advances it") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        DailyTaskManager::ServerReport(PeelShell, -5);
        DailyTaskManager::ServerReport(Detonate, 5);
        DailyTaskManager::ServerReport(PeelShell, 4);
        CHECK(Tasks().Progress() == 4);

        GoTo("WorkOrder_Step_CalciumShred"); // asks to shred nodules, and only those
        DailyTaskManager::ServerReportResource(ShredDeposits, ResourceType::EggGold, 1);
        CHECK(Tasks().Progress() == 0);
        DailyTaskManager::ServerReportResource(ShredDeposits, ResourceType::EggCalcifiedNodule, 1);
        CHECK(Current() == "WorkOrder_Step_Sell");

        GoTo("WorkOrder_Step_Height"); // a height, not a sum
        for (int metres : {5, 3, 5}) DailyTaskManager::ServerReport(ScaffoldHeight, metres);
        CHECK(Tasks().Progress() == 5);

        DailyTaskManager::ServerReport(ScaffoldHeight, INT32_MAX);
        CHECK(Current() == "WorkOrder_Step_Sell"); // the shredder's pay counts for it
        DailyTaskManager::ServerReport(ShredValue, 700);
        DailyTaskManager::ServerReportResource(ShredValue, ResourceType::EggGold, 300);
        CHECK(Tasks().Progress() == 1000);

        GoTo("WorkOrder_Step_Breach");
        ResourceType layers[] = {ResourceType::EggTissue, ResourceType::EggContainmentPlating};
        DailyTaskManager::ServerReportResources(BreachLayer, layers, 1);
        CHECK(Current() == "WorkOrder_Step_Yolk");
        DailyTaskManager::ServerReport(FindYolk, 8);
        CHECK(Current() == "");
        DailyTaskManager::ServerReport(FindYolk, 8);
    });
}

TEST_CASE("an order that can no longer be finished counts as done") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    TerrainDepositManager& egg = host.Do([] { return std::ref(*GameObject::Find<TerrainDepositManager>()); });
    crew.RunUntil([&] { return egg.IsInitialized(); }, 60);
    auto afterShift = [&](auto isLeft) {
        host.Do([&] {
            std::vector<const Deposit*> nodules;
            for (const Deposit& deposit : egg.Deposits())
                if (egg.KindOf(deposit).resourceType == ResourceType::EggCalcifiedNodule)
                    nodules.push_back(&deposit);
            std::ranges::sort(nodules, {}, [&](const Deposit* each) { return egg.ToWorld(*each).y; });
            std::vector<int> gone;
            for (const Deposit* each : nodules)
                if (!isLeft(each, nodules)) gone.push_back(each->id - TerrainDepositManager::IdOffset);
            egg.ResetDepositStates();
            egg.MarkDepositsRemoved(gone);
            GoTo("WorkOrder_Step_CalciumShred"); // asks for one
            BreakManager::ServerReportLobbyDoor(true);
            Tasks().ServerBeginShift();
        });
        crew.Run(5.5);
        return host.Do(&Current);
    };
    CHECK(afterShift([](auto* each, auto& all) { return each == all.front(); }) ==
          "WorkOrder_Step_CalciumShred");
    CHECK(afterShift([](auto* each, auto& all) { return each == all.back(); }) ==
          "WorkOrder_Step_Sell"); // too high
    CHECK(afterShift([](auto*, auto&) { return false; }) == "WorkOrder_Step_Sell");
}

TEST_CASE("saved crews find their order on another track") {
    PlayerCrew crew(1);
    struct Case {
        DailyTaskSaveData saved;
        int step, progress;
    };
    crew.Host().Do([] {
        int all = int(Assets::Load<WorkOrderTrack>("Tasks/WorkOrders")->steps.size());
        for (const Case& each :
             std::initializer_list<Case>{{{1, 2, 3, "WorkOrder_Step_Deposit", "", {}}, 1, 2},
                                         {{5, 2, 3, "WorkOrder_Step_Deposit", "", {}}, 1, 2}, // it has moved
                                         {{1, 2, 3, "WorkOrder_Step_Gone", "", {}}, 1, 0},    // it is gone
                                         {{7, 2, 3, "WorkOrder_Step_Gone", "WorkOrder_Step_Peel", {}}, 1, 0},
                                         {{99, 0, 0, "", "WorkOrder_Step_Yolk", {}}, all, 0}, // all were done
                                         {{99, 4, 9, "", "", {}}, all, 0}, // beyond the end
                                         {{-5, 4, 7, "", "", {}}, 0, 0},
                                         {{1, 900, 3, "WorkOrder_Step_Deposit", "", {}}, 1, 3}}) {
            Tasks().LoadSaveData(each.saved);
            CHECK(Tasks().StepIndex() == each.step);
            CHECK(Tasks().Progress() == each.progress);
        }
    });
}
