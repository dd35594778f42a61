#include "game/scaffold/ScaffoldBoltPoint.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(ScaffoldBoltPoint) {
    FIELDS(boltVisualOverride, sameCellVisual, otherCellVisual, acceptTags);
}

Vector3 ScaffoldBoltPoint::BoltVisualLocalPosition() const {
    Vector3 position = transform.LocalPosition();
    return boltVisualOverride
               ? position + transform.LocalRotation() * boltVisualOverride->transform.LocalPosition()
               : position;
}

Quaternion ScaffoldBoltPoint::BoltVisualLocalRotation() const {
    Quaternion rotation = transform.LocalRotation();
    return boltVisualOverride ? rotation * boltVisualOverride->transform.LocalRotation() : rotation;
}
