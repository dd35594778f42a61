// The orders that a crew works through, one after the other: content/Tasks. What is open depends on how many the crew
// has completed.
#pragma once

#include "game/daycycle/WorkOrderStep.h"

struct WorkOrderTrack {
    std::vector<WorkOrderStep> steps;

    int Count() const { return int(steps.size()); }
    const WorkOrderStep* At(int index) const; // null beyond the ends

    bool IsCatalogUnlocked(const std::string& catalog, int completed) const;
    bool IsBreakUnlocked(int completed) const;
    // The last completed order that mentions a door decides.
    enum class DoorAction { None, Open, Close };
    DoorAction LastDoorAction(const std::string& id, int completed) const;

    // Whether some order opens it: until then, it stays closed.
    bool IsCatalogGated(const std::string& catalog) const;
    bool IsGarageGated(const std::string& id) const { return IndexOfStepUnlockingGarage(id) >= 0; }
    int IndexOfStepUnlockingGarage(const std::string& id) const; // -1 if there is none

    // The order with that key nearest to an index; -1 if there is none
    int IndexOfKey(const std::string& descriptionKey, int near) const;

    RECORD(WorkOrderTrack);
};
