#include "game/menus/DailyTaskUI.h"

#include "engine/objects/GameObject.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/player/testing/PlayerCrew.h"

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
