/*
 * Blends between two values by a clamped share, bent by an optional shape curve.
 */
#include "game/fleet/robots/BotLevelCurve.h"

#include "engine/math/Scalar.h"

DESCRIBE_RECORD(BotLevelCurve, atLevel1, atMaxLevel, shape)

float BotLevelCurve::Evaluate(float share) const {
    share = Clamp01(share);
    // Unclamped, so a shape may overshoot either end value.
    return LerpUnclamped(atLevel1, atMaxLevel, shape.HasKeys() ? shape.Evaluate(share) : share);
}
