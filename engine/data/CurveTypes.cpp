// Curves, gradients and eases as fields of records and components.
#include "engine/data/Type.h"
#include "engine/math/Curve.h"
#include "engine/math/Ease.h"
#include "engine/math/Gradient.h"

static DESCRIBE_RECORD(CurveKey, time, value, inTangent, outTangent)
static DESCRIBE_RECORD(ColorKey, time, color)
static DESCRIBE_RECORD(AlphaKey, time, alpha)
DESCRIBE_RECORD(Curve, keys)
DESCRIBE_RECORD(Gradient, colors, alphas)
DESCRIBE_ENUM(Ease, Linear, InQuad, OutQuad, InOutQuad, InCubic, OutCubic, InOutCubic, InQuart, OutQuart,
              InOutQuart, InQuint, OutQuint, InOutQuint, InSine, OutSine, InOutSine, InExpo, OutExpo,
              InOutExpo, InCirc, OutCirc, InOutCirc, InBounce, OutBounce, InOutBounce, InBack, OutBack,
              InOutBack, InElastic, OutElastic, InOutElastic, Spring, Punch)
