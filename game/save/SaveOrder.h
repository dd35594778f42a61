// What a saved world consists of, and the orders that matter. A subsystem enters its part with a SavePart.
#pragma once

#include "engine/data/Type.h"

#include <span>

// As they stand in the file, under these names.
enum class SaveMember : uint8_t {
    format,
    dayNumber,
    worldSeed,
    hasWorldSeed,
    runId,
    timelapseId,
    timelapseCamera,
    playtest,
    egg,
    scaffold,
    pickups,
    whiteboards,
    garageTerminals,
    removedDepositIndices,
    groundItems,
    vehicles,
    pushableScaffolds,
    finance,
    shopState,
    dailyTasks,
    scannerUpgrades,
    handbookClearance,
    botLevels,
    coats,
    puzzleHistory,
    dreams,
    arcade,
    eventHistory,
    agitation,
    paHistory,
    bedRecord,
    shiftSummary,
    burstPipes,
    boardedDoors,
    keypads,
    tunnels,
    tips,
    hotbarSlots,
    // Not in the file: what loading does between its members.
    startOfDay,
    Count
};
ENUM(SaveMember);

namespace SaveOrder {
std::span<const SaveMember> Capture();
std::span<const SaveMember> Load(); // when a saved world is continued

// When one takes the place of the running world: first what the crew's peers are then sent anew, and last, once
// they have it, what begins the day.
std::span<const SaveMember> ReloadWorld();
std::span<const SaveMember> ReloadRest();
std::span<const SaveMember> ReloadDay();
}
