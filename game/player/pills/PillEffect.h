// What a pill does to who swallows it. Saves hold the names.
#pragma once

#include "engine/data/Type.h"

enum class PillEffect : int32_t { Placebo, Jump, Sprint, SwingSpeed, Luck, Impaired, Acid };
ENUM(PillEffect);
