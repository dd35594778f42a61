#include "engine/objects/GameObject.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/Wrench.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

// A broken robot stays where it is, possibly in everybody's way.
static Routine RepairRobot(Worker& me) {
    auto robots = BotBreakdown::All();
    std::erase_if(robots, [&](BotBreakdown* robot) {
        return !robot->IsBroken() || !me.CanReach(robot->transform.Position() + Vector3(0, 0.9f, 0));
    });
    if (robots.empty()) co_return;
    Ref<BotBreakdown> robot = robots.front();
    bool isReady = false;
    me.Note("fetches a wrench");
    co_await me.Take<Wrench>(isReady);
    if (!isReady) co_await Buy(me, "Wrench", isReady);
    if (!isReady) co_return;
    me.Note("repairs a robot");
    for (int tries = 0; tries < 5 && robot->IsBroken() && me.IsFit(); ++tries) {
        co_await me.WalkTo(robot->transform.Position(), 1.2f);
        co_await me.Strike(robot->transform.Position() + Vector3(0, 0.4f, 0), "leftButton", 6);
    }
}
static Chore s_repairRobot("repairs a robot", {.opener = 2, .digger = 2, .builder = 4}, RepairRobot);
