// How many creatures come out of the egg: more, the hotter its hottest spot. The range can be given either way round.
#pragma once

#include "game/agitation/AgitationManager.h"

#include <algorithm>

inline int CountByHeat(Vector2Int range) {
    const AgitationManager* agitation = AgitationManager::Instance();
    std::optional<AgitationManager::Spot> hottest = agitation ? agitation->HottestSpot() : std::nullopt;
    int low = std::max(1, std::min(range.x, range.y)), high = std::max({low, range.x, range.y});
    return RoundToInt(float(low) + float(high - low) * (hottest ? Clamp01(hottest->heat01) : 0));
}
