// What saved worlds keep of the egg's agitation, and of the attempts to calm it
#include "game/agitation/AgitationManager.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/save/SavePart.h"

// The steps used are kept by the director, not the egg, so they are added here. Without an egg,
// nothing is captured.
static std::optional<AgitationSaveData> CaptureHeat() {
    const AgitationManager* egg = AgitationManager::Instance();
    if (!egg) return {};
    AgitationSaveData data = egg->GetSaveData();
    if (auto* station = CreatureWarningDirector::Instance()) data.calmStepsUsed = station->SolvesThisCycle();
    return data;
}

// Null data resets both: the egg's heat is cleared and the calming steps start over. Without an
// egg, the steps aren't restored either.
static void RestoreHeat(const AgitationSaveData* data) {
    AgitationManager* egg = AgitationManager::Instance();
    if (!egg) return;
    data ? egg->ServerApplySaveData(*data) : egg->ServerClearHeat();
    if (auto* station = CreatureWarningDirector::Instance())
        station->ServerRestoreCycle(data ? data->calmStepsUsed : 0);
}

static SavePart s_agitation(SaveMember::agitation, &CaptureHeat, &RestoreHeat);
