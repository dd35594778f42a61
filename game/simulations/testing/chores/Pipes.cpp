#include "engine/objects/GameObject.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/PipeLeak.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

// With a bucket of what the pipe takes, one leak after the other
static Routine PatchPipe(Worker& me) {
    auto pipes = BurstPipe::All();
    auto leaking = std::ranges::find_if(pipes, &BurstPipe::IsLeaking);
    if (leaking == pipes.end()) co_return;
    BurstPipe& pipe = **leaking;
    bool isReady = false;
    me.Note("fetches something for a leak");
    auto isEnough = [&](HeldItem& item) { return pipe.Accepts(&item); };
    co_await me.Take(isEnough, isReady);
    if (!isReady) {
        co_await FillBucket(me, pipe.RequiredResource());
        co_await me.Take(isEnough, isReady);
    }
    if (!isReady) co_return;
    me.Note("patches a pipe");
    co_await me.WalkTo(pipe.transform.ToWorldPoint({0, 0, 1.4f}), 0.5f);
    for (PipeLeak* leak : pipe.gameObject.GetAllInChildren<PipeLeak>())
        if (pipe.IsLeakOpen(*leak) && pipe.Accepts(me.Hands().CurrentItem())) co_await me.Use(leak, isReady);
}
static Chore s_patchPipe("patches pipes", {.opener = 2, .digger = 4, .builder = 1}, PatchPipe);
