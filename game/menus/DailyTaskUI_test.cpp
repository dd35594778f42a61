#include "game/menus/DailyTaskUI.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/computer/testing/Desk.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/player/testing/TakePicture.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

TEST_CASE("an order's card names only what is still closed") {
    PlayerCrew crew(2);
    auto reads = [&] {
        crew.Run(0.5);
        return crew[1].Do([] { return *GameObject::Find<DailyTaskUI>()->rewardText->text; });
    };
    CHECK(reads() == "Opens: The shop");
    crew.Host().Do([] { DailyTaskManager::Instance()->ServerGrantHardshipDoor("shop"); });
    CHECK(reads() == "Opens: Scaffolding"); // which the shop sells
}

TEST_CASE("from the bell on, the yolk's order says to wait until tomorrow") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    auto reads = [&](const char* text) {
        crew.Run(0.5);
        return host.Do([&] {
            const std::string& shown = *GameObject::Find<DailyTaskUI>()->descriptionText->text;
            return shown == LocalizationManager::Get(text, {8});
        });
    };
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Yolk"}); });
    CHECK(reads("WorkOrder_Step_Yolk"));
    host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
    CHECK(reads("Tip_YolkTomorrow"));
}

TEST_CASE("an order that is done at the scanner keeps its card visible beside the screen there") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    Desk desk(crew, "scanner-station");
    desk.SignIn(host);
    desk.SitDown(host);
    auto isSeen = [&] {
        crew.Run(10); // by now it isn't news
        return host.Do([] { return GameObject::Find<DailyTaskUI>()->canvasGroup->alpha == 1; });
    };
    CHECK_FALSE(isSeen());
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_FindNodules"}); });
    CHECK(isSeen());
    TakePicture(crew, host, "scan-order");
}
