// Tells what the crew has already of what an order asks for, and how much is left to be had. So what was done before
// an order came counts for it, and an order that can't be finished any more counts as done. What knows either enters
// itself, by the order's verb:
//
//     static int SacksLeft(const WorkOrderStep& step);  // -1: can't be told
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
