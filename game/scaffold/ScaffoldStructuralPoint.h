// Marks, in a piece's template, a point of its frame to which others may be bolted.
#pragma once

#include "engine/objects/Component.h"

class GameObject;

class ScaffoldStructuralPoint : public Component {
    COMPONENT(ScaffoldStructuralPoint, Component);

public:
    Ref<GameObject> sameCellVisual,
        otherCellVisual;                     // shown when a piece of the same or another cell is there
    Vector3 connectionAxis, connectionAxis2; // along which pieces may hang here; zero: along any
    int connectionTag = -1;                  // what bolts ask for
};
