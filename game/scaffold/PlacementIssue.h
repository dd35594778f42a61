// Why a piece cannot be placed somewhere, or had better not be.
#pragma once

#include "engine/data/Type.h"

enum class PlacementIssue { None, NothingToAttach, NeedsConnections, Blocked, WillCollapse, CantPlace };
ENUM(PlacementIssue);
