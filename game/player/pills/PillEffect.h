// What a pill does to a player who swallows it. Saves contain the names.
#pragma once

#include "engine/data/Type.h"

enum class PillEffect : int32_t { Placebo, Jump, Sprint, SwingSpeed, Luck, Impaired, Acid };
ENUM(PillEffect);
