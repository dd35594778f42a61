// Marks, in a piece's template, a point of its frame that others can be bolted to.
#pragma once

#include "engine/objects/Component.h"

class GameObject;

class ScaffoldStructuralPoint : public Component {
    COMPONENT(ScaffoldStructuralPoint, Component);

public:
    Ref<GameObject> sameCellVisual,
        otherCellVisual;                     // shown when a piece in the same or another cell is there
    Vector3 connectionAxis, connectionAxis2; // along which pieces can be attached here; zero: any direction
    int connectionTag = -1;                  // matched by bolts
};
