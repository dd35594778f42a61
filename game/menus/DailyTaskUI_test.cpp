#include "game/menus/DailyTaskUI.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/computer/testing/Desk.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

TEST_CASE("an order's card names only what is still closed") {
    PlayerCrew crew(2);
    auto reads = [&] {
        crew.Run(0.5);
        return crew[1].Do([] { return *GameObject::Find<DailyTaskUI>()->rewardText->text; });
    };
    CHECK(reads() == "Opens: The shop");
    crew.Host().Do([] { DailyTaskManager::Instance()->ServerGrantHardshipDoor("shop"); });
    CHECK(reads() == "Opens: Scaffolding"); // which is sold there
}

TEST_CASE("an order that is done at the scanner keeps its card beside the screen there") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    Desk desk(crew, "scanner-station");
    desk.SignIn(host);
    desk.SitDown(host);
    auto isSeen = [&] {
        crew.Run(10); // what is new is long told
        return host.Do([] { return GameObject::Find<DailyTaskUI>()->canvasGroup->alpha == 1; });
    };
    CHECK_FALSE(isSeen());
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_FindNodules"}); });
    CHECK(isSeen());
    TakePicture(crew, host, "scan-order");
}
