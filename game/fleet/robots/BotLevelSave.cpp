// What saved worlds keep of the robots: what each has learnt. A robot that isn't in the save is new.
#include "engine/base/Log.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/save/SavePart.h"
#include "game/save/SavedObjects.h"

namespace {
struct AllBotLevelsSaveData {
    std::vector<BotLevelSaveData> bots;
    RECORD(AllBotLevelsSaveData);
};
DESCRIBE_RECORD(AllBotLevelsSaveData, bots)

std::optional<AllBotLevelsSaveData> CaptureLevels() {
    AllBotLevelsSaveData all;
    for (const BotLevel* each : SavedObjects<BotLevel>()) {
        // The terminal id is the only key, so a robot without one can't be saved. The warning
        // comes only if it has learnt something that would be lost.
        if (!each->SaveId().empty())
            all.bots.push_back({each->SaveId(), each->Level()});
        else if (each->Level() > 1)
            LogWarning("[BotLevel] '{}' is level {} but has no purchase terminal for save key",
                       each->gameObject.name, each->Level());
    }
    return all;
}

void RestoreLevels(const AllBotLevelsSaveData* data) {
    std::vector<BotLevel*> robots = SavedObjects<BotLevel>();
    // Resetting comes first, so that robots the save doesn't name, or all of them if there is no
    // data, don't keep what they learnt before the load.
    for (BotLevel* robot : robots) robot->ServerSetLevel(1);
    if (!data) return;
    for (const BotLevelSaveData& saved : data->bots) {
        auto robot = std::ranges::find(robots, saved.terminalId, &BotLevel::SaveId);
        // An empty id would match the first robot that has no terminal.
        if (saved.terminalId.empty()) continue;
        // ServerSetLevel clamps the saved number, so 99 ends at the robot's maxLevel.
        if (robot != robots.end())
            (*robot)->ServerSetLevel(saved.level);
        else
            LogWarning("[BotLevel] save has level for terminal '{}' but no robot uses it", saved.terminalId);
    }
}
}

DESCRIBE_RECORD(BotLevelSaveData, terminalId, level)
static SavePart s_levels(SaveMember::botLevels, &CaptureLevels, &RestoreLevels);
