// Knows how much of what an order asks for the crew already has, and how much can still be had. So anything done before
// an order came counts for it, and an order that can no longer be finished counts as done. Whatever can answer either
// question registers itself, with the order's verb:
//
//     static int SacksLeft(const WorkOrderStep& step);  // -1: unknown
//     static WorkOrderSupply s_sacks(WorkOrderVerb::BurstArterySacks, {.left = &SacksLeft});
#pragma once

#include "game/daycycle/WorkOrderStep.h"

class WorkOrderSupply {
public:
    using Count = int (*)(const WorkOrderStep& step);
    struct Counts {
        Count left = nullptr, owned = nullptr;
    };
    WorkOrderSupply(WorkOrderVerb verb, Counts counts);

    static int LeftFor(const WorkOrderStep& step);
    static int OwnedFor(const WorkOrderStep& step);
};
