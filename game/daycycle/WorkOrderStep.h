// One order on the crew's track: what is to be done, how often, and what that brings.
#pragma once

#include "game/daycycle/WorkOrderVerb.h"
#include "game/words/ResourceType.h"

#include <optional>
#include <string>
#include <vector>

struct WorkOrderStep {
    std::string descriptionKey; // its text, with the target as {0}; saves know the order by it
    WorkOrderVerb verb = WorkOrderVerb::PeelShell;
    std::optional<ResourceType> resource; // only this one counts
    std::vector<std::string> subjectIds;  // only these count; empty: all

    int amount = 1;                // for one player
    std::vector<int> amountByCrew; // for one player, two, and so on; instead of the amount

    int rewardCents = 0; // shared by the crew
    std::vector<std::string> unlockCatalogs;
    std::vector<std::string> unlockGarageIds, closeDoorIds; // of garage terminals and doors
    bool unlocksBreak = false;
    std::string unlockNameKey; // what all that is called; the announcer knows it too

    // What leads the crew: marks on the screen when it is done and while it is the present one, what the
    // announcer says, and tips.
    std::vector<std::string> waypointTargetIds, startWaypointTargetIds;
    std::string startAnnouncementId, startTipId, stuckTipId;
    bool skipAheadIfDoneEarly = false; // one large report, before its turn, ends it and all before it

    bool HasUnlocks() const;
    bool UnlocksCatalog(const std::string& catalog) const;
    bool UnlocksGarage(const std::string& id) const;
    bool ClosesDoor(const std::string& id) const;
    bool AcceptsSubject(const std::string& id) const;
    std::optional<ResourceType> Resource() const; // what it is about, if it is about one

    int TargetFor(int players, float crewScaleSlope) const;
    int MinimumTarget() const;
    std::string FormatValue(int value) const { return WorkOrderVerbs::Format(verb, value); }

    RECORD(WorkOrderStep);
};
