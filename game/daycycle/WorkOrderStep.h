// One order on the crew's track: what to do, how often, and what for
#pragma once

#include "game/daycycle/WorkOrderVerb.h"
#include "game/words/ResourceType.h"

#include <optional>
#include <string>
#include <vector>

struct WorkOrderStep {
    std::string descriptionKey; // its text, with the target as {0}; saves use it to identify the order
    WorkOrderVerb verb = WorkOrderVerb::PeelShell;
    std::optional<ResourceType> resource; // only this one counts
    std::vector<std::string> subjectIds;  // only these count; if empty, all do

    int amount = 1;                // for one player
    std::vector<int> amountByCrew; // for one player, two, and so on; replaces the amount

    int rewardCents = 0; // shared by the crew
    std::vector<std::string> unlockCatalogs;
    std::vector<std::string> unlockGarageIds, closeDoorIds; // ids of garage terminals and doors
    bool unlocksBreak = false;
    std::string unlockNameKey; // the name for all of that, which the announcer uses too

    // What guides the crew: marks on the screen when the order is done and while it is the current one, what the
    // announcer says, and tips
    std::vector<std::string> waypointTargetIds, startWaypointTargetIds;
    std::string startAnnouncementId, startTipId, stuckTipId;
    bool skipAheadIfDoneEarly = false; // one large report, before its turn, completes it and all orders before it

    bool HasUnlocks() const;
    bool UnlocksCatalog(const std::string& catalog) const;
    bool UnlocksGarage(const std::string& id) const;
    bool ClosesDoor(const std::string& id) const;
    bool AcceptsSubject(const std::string& id) const;
    std::optional<ResourceType> Resource() const; // the one it is about, if any

    int TargetFor(int players, float crewScaleSlope) const;
    int MinimumTarget() const;
    std::string FormatValue(int value) const { return WorkOrderVerbs::Format(verb, value); }

    RECORD(WorkOrderStep);
};
