// What saves and joiners get of the egg's shell: everything that was ever done to it, in order, and its scars.
// Replaying it on a new shell gives the same one.
#pragma once

#include "engine/data/Type.h"

#include <vector>

struct ShellOp {
    int seq = 0; // its place in the log
    int chunkId = 0;
    float threshold = 0; // for a split, or for releasing a chunk that is no larger
    bool isPeel = false;
    float peelStrength = 0;    // above 0 for the progress of a peel
    int anchorCellPlusOne = 0; // the chunk's first cell; 0: none

    bool IsSplit() const { return !isPeel && !(peelStrength > 0); } // or a release

    RECORD(ShellOp);
};

struct EggShellSaveData {
    std::vector<ShellOp> operations;
    std::vector<int> scarCells, scarLevels; // levels in thousandths

    RECORD(EggShellSaveData);
};
