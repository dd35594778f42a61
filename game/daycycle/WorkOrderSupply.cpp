#include "game/daycycle/WorkOrderSupply.h"

#include <map>

static std::map<WorkOrderVerb, WorkOrderSupply::Left>& Supplies() {
    static std::map<WorkOrderVerb, WorkOrderSupply::Left> supplies;
    return supplies;
}

WorkOrderSupply::WorkOrderSupply(WorkOrderVerb verb, Left left) { Supplies()[verb] = left; }

int WorkOrderSupply::LeftFor(const WorkOrderStep& step) {
    auto found = Supplies().find(step.verb);
    return found == Supplies().end() ? -1 : found->second(step);
}
