#include "game/save/SaveOrder.h"

DESCRIBE_ENUM(SaveMember, format, dayNumber, worldSeed, hasWorldSeed, runId, timelapseId, timelapseCamera,
              playtest, egg, scaffold, pickups, whiteboards, garageTerminals, removedDepositIndices,
              groundItems, vehicles, pushableScaffolds, finance, shopState, dailyTasks, scannerUpgrades,
              handbookClearance, botLevels, coats, puzzleHistory, dreams, arcade, eventHistory, agitation,
              paHistory, bedRecord, shiftSummary, burstPipes, boardedDoors, keypads, tunnels, tips,
              hotbarSlots, startOfDay)

namespace SaveOrder {

using enum SaveMember;

std::span<const SaveMember> Capture() {
    static constexpr SaveMember order[] = {format,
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
                                           vehicles,
                                           removedDepositIndices,
                                           pushableScaffolds,
                                           groundItems,
                                           finance,
                                           shiftSummary,
                                           shopState,
                                           scannerUpgrades,
                                           handbookClearance,
                                           botLevels,
                                           burstPipes,
                                           boardedDoors,
                                           keypads,
                                           tunnels,
                                           coats,
                                           dailyTasks,
                                           agitation,
                                           puzzleHistory,
                                           eventHistory,
                                           paHistory,
                                           bedRecord,
                                           tips,
                                           hotbarSlots,
                                           dreams,
                                           arcade};
    return order;
}

// A garage that a work order opened asks for that order, so terminals come after the daily tasks.
std::span<const SaveMember> Load() {
    static constexpr SaveMember order[] = {runId,
                                           dayNumber,
                                           playtest,
                                           timelapseId,
                                           timelapseCamera,
                                           removedDepositIndices,
                                           egg,
                                           scaffold,
                                           pickups,
                                           whiteboards,
                                           startOfDay,
                                           vehicles,
                                           pushableScaffolds,
                                           hotbarSlots,
                                           groundItems,
                                           finance,
                                           shiftSummary,
                                           shopState,
                                           scannerUpgrades,
                                           handbookClearance,
                                           dreams,
                                           arcade,
                                           botLevels,
                                           burstPipes,
                                           boardedDoors,
                                           keypads,
                                           tunnels,
                                           coats,
                                           dailyTasks,
                                           garageTerminals,
                                           agitation,
                                           puzzleHistory,
                                           eventHistory,
                                           paHistory,
                                           bedRecord,
                                           tips};
    return order;
}

std::span<const SaveMember> ReloadWorld() {
    static constexpr SaveMember order[] = {playtest, timelapseId, timelapseCamera, removedDepositIndices,
                                           egg,      scaffold,    pickups,         whiteboards};
    return order;
}

std::span<const SaveMember> ReloadRest() {
    static constexpr SaveMember order[] = {
        vehicles,   pushableScaffolds, hotbarSlots,       groundItems, finance,   shiftSummary,
        shopState,  scannerUpgrades,   handbookClearance, dreams,      arcade,    botLevels,
        burstPipes, boardedDoors,      keypads,           tunnels,     coats,     dailyTasks,
        agitation,  puzzleHistory,     eventHistory,      paHistory,   bedRecord, tips};
    return order;
}

std::span<const SaveMember> ReloadDay() {
    static constexpr SaveMember order[] = {garageTerminals, startOfDay};
    return order;
}
}
