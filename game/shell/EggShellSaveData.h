// What saves and joiners get of the egg's shell: everything that ever happened to it, in order, and its
// scars. Done again on a new shell, it gives the same one.
#pragma once

#include "engine/data/Type.h"

#include <vector>

struct ShellOp {
    int seq = 0; // its place in the log
    int chunkId = 0;
    float threshold = 0; // a split, or the release of a chunk that is no larger
    bool isPeel = false;
    float peelStrength = 0;    // above 0 for the progress of a peel
    int anchorCellPlusOne = 0; // the chunk's first cell; 0 for none

    bool IsSplit() const { return !isPeel && !(peelStrength > 0); } // or a release

    RECORD(ShellOp);
};

struct EggShellSaveData {
    std::vector<ShellOp> operations;
    std::vector<int> scarCells, scarLevels; // levels in thousandths

    RECORD(EggShellSaveData);
};
