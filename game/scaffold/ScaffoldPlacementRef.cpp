/*
 * Registers a marker without fields: BuildSlots reads only its transform.
 */
#include "game/scaffold/ScaffoldPlacementRef.h"

COMPONENT_CLASS(ScaffoldPlacementRef) {}
