/*
 * Names the fields that the egg's records are stored by, and numbers the shell's log from 0 in
 * list order when a save is put together.
 */
#include "game/shell/EggSaveData.h"

DESCRIBE_RECORD(ShellOp, seq, chunkId, threshold, isPeel, peelStrength, anchorCellPlusOne)
DESCRIBE_RECORD(EggShellSaveData, operations, scarCells, scarLevels)
DESCRIBE_RECORD(EggSaveData, terrain, shell)

EggSaveData EggSaveData::CreateSave(std::optional<EggTerrainSaveData> terrain,
                                    std::optional<EggShellSaveData>& shell) {
    if (shell)
        for (size_t i = 0; i < shell->operations.size(); ++i) shell->operations[i].seq = int(i);
    return {std::move(terrain), shell};
}
