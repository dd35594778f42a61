// Tells how much of what an order asks for is left to be had, so that an order that can't be finished any more
// counts as done. What holds the supply enters itself, by the order's verb:
//
//     static int SacksLeft(const WorkOrderStep& step);  // -1: can't be told
//     static WorkOrderSupply s_sacks(WorkOrderVerb::BurstArterySacks, &SacksLeft);
#pragma once

#include "game/daycycle/WorkOrderStep.h"

class WorkOrderSupply {
public:
    using Left = int (*)(const WorkOrderStep& step);
    WorkOrderSupply(WorkOrderVerb verb, Left left);

    static int LeftFor(const WorkOrderStep& step);
};
