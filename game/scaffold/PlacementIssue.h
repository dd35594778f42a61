// Why a piece can't be placed somewhere, or is better not placed there.
#pragma once

#include "engine/data/Type.h"

enum class PlacementIssue { None, NothingToAttach, NeedsConnections, Blocked, WillCollapse, CantPlace };
ENUM(PlacementIssue);
