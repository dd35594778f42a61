/*
 * Registers the marker's fields, including the axes and tag that BuildSlots copies.
 */
#include "game/scaffold/ScaffoldStructuralPoint.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(ScaffoldStructuralPoint) {
    FIELDS(sameCellVisual, otherCellVisual, connectionAxis, connectionAxis2, connectionTag);
}
