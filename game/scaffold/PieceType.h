// The kinds of pieces that scaffolds are built from. Saves and peers identify them by number.
#pragma once

#include "engine/data/Type.h"

enum class PieceType : int32_t {
    Pole,
    FullFloor,
    HalfFloor,
    CrossBeamH,
    CrossBeamDiag,
    Ladder,
    CrossBeamOverhang,
    HalfPole,
    HalfCrossBeamOverhang,
    CrossBeamDiagFlipped,
    LadderHalf
};
ENUM(PieceType);
