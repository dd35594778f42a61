#include "game/daycycle/WorkOrderSupply.h"

#include <map>

static std::map<WorkOrderVerb, WorkOrderSupply::Counts>& Supplies() {
    static std::map<WorkOrderVerb, WorkOrderSupply::Counts> supplies;
    return supplies;
}

WorkOrderSupply::WorkOrderSupply(WorkOrderVerb verb, Counts counts) { Supplies()[verb] = counts; }

static int Ask(const WorkOrderStep& step, WorkOrderSupply::Count WorkOrderSupply::Counts::*what) {
    auto found = Supplies().find(step.verb);
    return found == Supplies().end() || !(found->second.*what) ? -1 : (found->second.*what)(step);
}
int WorkOrderSupply::LeftFor(const WorkOrderStep& step) { return Ask(step, &Counts::left); }
int WorkOrderSupply::OwnedFor(const WorkOrderStep& step) { return Ask(step, &Counts::owned); }
