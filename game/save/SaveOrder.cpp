/*
 * Sets the order in which the members of a world are saved, loaded into a new world, or restored
 * over a running one. The reload routine asks for its three lists one after another and does
 * network work between them, so it matters which list a member is in. Each set of lists is checked
 * against the whole enum at compile time, so a member that is missing or listed twice stops the
 * build. The checks say nothing about order, so moving an entry needs a look at what its subsystem
 * depends on.
 */
#include "game/save/SaveOrder.h"

#include <algorithm>
#include <initializer_list>

DESCRIBE_ENUM(SaveMember, format, dayNumber, worldSeed, hasWorldSeed, runId, timelapseId, timelapseCamera,
              playtest, egg, scaffold, pickups, whiteboards, garageTerminals, removedDepositIndices,
              groundItems, vehicles, pushableScaffolds, finance, shopState, dailyTasks, scannerUpgrades,
              handbookClearance, botLevels, coats, puzzleHistory, dreams, arcade, eventHistory, agitation,
              paHistory, bedRecord, shiftSummary, burstPipes, boardedDoors, keypads, tunnels, tips,
              hotbarSlots, startOfDay)

namespace {
using enum SaveMember;

// Together, the lists contain each member once, so a new one can't be forgotten when worlds are saved, loaded or
// reloaded.
constexpr bool HoldEachOnce(std::initializer_list<std::span<const SaveMember>> lists) {
    // One counter per enumerator before Count. That includes startOfDay, which is why the lists
    // have to name it too.
    int times[size_t(Count)] = {};
    for (std::span<const SaveMember> list : lists)
        for (SaveMember member : list) ++times[size_t(member)];
    // A count of 0 is a forgotten member and 2 a repeated one. Saved has 38 entries and NotInFile
    // 1, which together make the 39 that Count stands for.
    return std::ranges::all_of(times, [](int each) { return each == 1; });
}

// The order in which parts are captured, not the order of the file: vehicles come before
// removedDepositIndices here, but after them in the enum.
constexpr SaveMember Saved[] = {format,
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
// Exists for the check below, so that a member left out of saving is left out on purpose.
constexpr SaveMember NotInFile[] = {startOfDay};
static_assert(HoldEachOnce({Saved, NotInFile}));

constexpr SaveMember ReadBefore[] = {format, worldSeed, hasWorldSeed}; // before the world is created

// A garage opened by a work order asks for that order, so terminals come after the daily tasks.
constexpr SaveMember Loaded[] = {runId,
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
// The 36 members of Loaded and the 3 read earlier make up the 39. A member moved to ReadBefore has
// to leave Loaded.
static_assert(HoldEachOnce({Loaded, ReadBefore}));

// Restored before the world is sent to the crew, so the peers receive these parts in their loaded
// state. A part that travels with that world belongs here and not in the next list.
constexpr SaveMember ReloadedWorld[] = {playtest, timelapseId, timelapseCamera, removedDepositIndices,
                                        egg,      scaffold,    pickups,         whiteboards};
// Follows the order of Loaded, with hotbarSlots still ahead of groundItems.
constexpr SaveMember ReloadedRest[] = {
    vehicles,   pushableScaffolds, hotbarSlots,       groundItems, finance,   shiftSummary,
    shopState,  scannerUpgrades,   handbookClearance, dreams,      arcade,    botLevels,
    burstPipes, boardedDoors,      keypads,           tunnels,     coats,     dailyTasks,
    agitation,  puzzleHistory,     eventHistory,      paHistory,   bedRecord, tips};
// Restored after the wait for the peers. The terminals still come after the daily tasks, as those
// are in the list before.
constexpr SaveMember ReloadedDay[] = {garageTerminals, startOfDay};
constexpr SaveMember NotReloaded[] = {runId, dayNumber}; // the run continues; ReadWorld sets the day
// Five lists share the 39 members here: 8, 24, 2, 3 and 2. NotReloaded names what a reload skips,
// so that the sum still works out.
static_assert(HoldEachOnce({ReloadedWorld, ReloadedRest, ReloadedDay, ReadBefore, NotReloaded}));
}

namespace SaveOrder {
// The spans point to constants that exist as long as the program, so callers may keep them, even
// across the waits of a routine.
std::span<const SaveMember> Capture() { return Saved; }
std::span<const SaveMember> Load() { return Loaded; }
std::span<const SaveMember> ReloadWorld() { return ReloadedWorld; }
std::span<const SaveMember> ReloadRest() { return ReloadedRest; }
std::span<const SaveMember> ReloadDay() { return ReloadedDay; }
}
