// At noon somebody tries a machine that takes bets, until the money or the break is gone.
#include "engine/objects/GameObject.h"
#include "game/arcade/prizes/PrizeMachine.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Lever.h"
#include "game/facility/PushButton.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"

static Routine Gamble(Worker& me) {
    auto isBreak = [] { return BreakManager::Phase() == BreakManager::State::Break; };
    std::vector<PrizeMachine*> machines = GameObject::FindAll<PrizeMachine>();
    if (!isBreak() || machines.empty()) co_return;
    Ref<PrizeMachine> machine = machines.at(size_t(me.random.Int(0, int(machines.size()))));
    Vector3 before = machine->transform.ToWorldPoint({0, 0, 1.6f});
    if (!me.CanReach(before)) co_return;
    co_await me.WalkTo(before);
    BadgeReader& reader = *machine->gameObject.GetInChildren<BadgeReader>();
    bool done = reader.HasBadge(); // somebody else pays
    if (!done) co_await me.Use(reader, done);
    co_await Seconds{1};
    std::vector<PushButton*> bets = machine->gameObject.GetAllInChildren<PushButton>();
    co_await me.Use(bets.at(size_t(me.random.Int(0, int(bets.size())))), done);
    for (int spins = me.random.Int(1, 6); spins > 0 && isBreak(); --spins) {
        co_await me.Use(machine->gameObject.GetInChildren<Lever>(), done);
        co_await Until{[machine] { return !machine->IsSpinning(); }};
        co_await Seconds{1};
    }
    co_await me.TakeBadge();
    if (!isBreak()) co_await me.WalkTo({14, 0, -7}); // who stays pays
}
static Chore s_gamble("gambles", {1, 1, 1}, Gamble);
