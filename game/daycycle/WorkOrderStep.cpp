#include "game/daycycle/WorkOrderStep.h"

#include "game/daycycle/DifficultyScale.h"

#include <algorithm>

DESCRIBE_RECORD(WorkOrderStep, descriptionKey, verb, resource, subjectIds, amount, amountByCrew, rewardCents,
                unlockCatalogs, unlockGarageIds, closeDoorIds, unlocksBreak, unlockNameKey, waypointTargetIds,
                startWaypointTargetIds, startAnnouncementId, startTipId, stuckTipId, skipAheadIfDoneEarly)

static bool Has(const std::vector<std::string>& ids, const std::string& id) {
    return !id.empty() && std::find(ids.begin(), ids.end(), id) != ids.end();
}

bool WorkOrderStep::HasUnlocks() const {
    return unlocksBreak || !unlockCatalogs.empty() || !unlockGarageIds.empty();
}
bool WorkOrderStep::UnlocksCatalog(const std::string& catalog) const { return Has(unlockCatalogs, catalog); }
bool WorkOrderStep::UnlocksGarage(const std::string& id) const { return Has(unlockGarageIds, id); }
bool WorkOrderStep::ClosesDoor(const std::string& id) const { return Has(closeDoorIds, id); }
bool WorkOrderStep::AcceptsSubject(const std::string& id) const {
    return subjectIds.empty() || Has(subjectIds, id);
}

std::optional<ResourceType> WorkOrderStep::Resource() const {
    if (resource && WorkOrderVerbs::TakesResource(verb)) return resource;
    if (verb == WorkOrderVerb::BurstArterySacks) return ResourceType::EggArterySack;
    return {};
}

int WorkOrderStep::TargetFor(int players, float crewScaleSlope) const {
    if (!amountByCrew.empty())
        return std::max(1, amountByCrew[size_t(std::clamp(players, 1, int(amountByCrew.size())) - 1)]);
    bool scales = amount > 1 && WorkOrderVerbs::ScalesWithCrew(verb);
    return scales ? DifficultyScale::Scale(amount, players, crewScaleSlope) : std::max(1, amount);
}

int WorkOrderStep::MinimumTarget() const {
    if (amountByCrew.empty()) return std::max(1, amount);
    return std::max(1, *std::min_element(amountByCrew.begin(), amountByCrew.end()));
}
