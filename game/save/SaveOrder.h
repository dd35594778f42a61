// What a saved world consists of, and in which order it is handled. A subsystem registers its part with a SavePart.
#pragma once

#include "engine/data/Type.h"

#include <span>

// In the order of the file, with these names.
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
    // Not in the file: steps of loading that happen between the members.
    startOfDay,
    Count
};
ENUM(SaveMember);

namespace SaveOrder {
std::span<const SaveMember> Capture();
std::span<const SaveMember> Load(); // when a saved world is continued

// When a save replaces the running world: first what is then sent to the crew's peers again, and last, once they have
// received it, what begins the day.
std::span<const SaveMember> ReloadWorld();
std::span<const SaveMember> ReloadRest();
std::span<const SaveMember> ReloadDay();
}
