#include "game/economy/ResourceData.h"

DESCRIBE_RECORD(ResourceData, resourceType, centsPerUnit, icon)
