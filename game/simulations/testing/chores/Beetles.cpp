#include "engine/objects/GameObject.h"
#include "game/creatures/beetles/Beetle.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/tools/SwingItem.h"

// With whatever tool is at hand, until it is squashed or has got away
static Routine HuntBeetle(Worker& me) {
    constexpr int Blows = 12;
    auto beetles = GameObject::FindAll<Beetle>();
    auto near = [&](const Beetle* each) {
        return me.CanReach(each->transform.Position()) && !each->IsDead();
    };
    auto found = std::ranges::find_if(beetles, near);
    if (found == beetles.end()) co_return;
    Ref<Beetle> beetle = *found;
    bool isReady = false;
    me.Note("fetches something against beetles");
    co_await me.Take<SwingItem>(isReady);
    if (!isReady) co_return;
    me.Note("hunts a beetle");
    for (int i = 0; i < Blows && beetle && !beetle->IsDead(); ++i) {
        co_await me.WalkTo(beetle->transform.Position(), 1.2f);
        if (beetle) co_await me.Strike(beetle->transform.Position(), "leftButton", 0.6f);
    }
}
static Chore s_huntBeetle("hunts beetles", {.opener = 1, .digger = 1, .builder = 1}, HuntBeetle);
