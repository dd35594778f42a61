#include "game/scaffold/PieceType.h"

DESCRIBE_ENUM(PieceType, Pole, FullFloor, HalfFloor, CrossBeamH, CrossBeamDiag, Ladder, CrossBeamOverhang,
              HalfPole, HalfCrossBeamOverhang, CrossBeamDiagFlipped, LadderHalf)
