// Marks, in a piece's template, where one of its bolts goes.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"

#include <vector>

class GameObject;

class ScaffoldBoltPoint : public Component {
    COMPONENT(ScaffoldBoltPoint, Component);

public:
    Ref<GameObject> boltVisualOverride; // a child with the bolt's exact pose
    Ref<GameObject> sameCellVisual,
        otherCellVisual;         // shown when it is attached to a piece in the same or another cell
    std::vector<int> acceptTags; // of the structural points that it fits; empty: all

    Vector3 BoltVisualLocalPosition() const; // relative to the marker's parent
    Quaternion BoltVisualLocalRotation() const;
};
