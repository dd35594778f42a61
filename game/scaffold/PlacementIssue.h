// Why a piece can't, or shouldn't, be placed somewhere.
#pragma once

#include "engine/data/Type.h"

enum class PlacementIssue { None, NothingToAttach, NeedsConnections, Blocked, WillCollapse, CantPlace };
ENUM(PlacementIssue);
