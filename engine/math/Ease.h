// How a movement is spread over its time. All run from 0 to 1 except Punch, which returns to 0. Back,
// Elastic, Spring and Punch leave 0..1 on the way.
#pragma once

#include <cstdint>

// clang-format off
enum class Ease : uint8_t {
    Linear,
    InQuad, OutQuad, InOutQuad,
    InCubic, OutCubic, InOutCubic,
    InQuart, OutQuart, InOutQuart,
    InQuint, OutQuint, InOutQuint,
    InSine, OutSine, InOutSine,
    InExpo, OutExpo, InOutExpo,
    InCirc, OutCirc, InOutCirc,
    InBounce, OutBounce, InOutBounce,
    InBack, OutBack, InOutBack,
    InElastic, OutElastic, InOutElastic,
    Spring, // swings around 1 until it settles there
    Punch,  // a knock: out to 1 at once, then back to 0 with a fading wobble
};
// clang-format on

float Evaluate(Ease ease, float t); // t is clamped to 0..1; exact at both ends
