// Makes an object solid where its mesh has boxes, by giving it a BoxCollider for each:
//     "components": {"MeshRenderer": {"mesh": "Meshes/Furniture/Bed"}, "SolidBoxes": {}}
#pragma once

#include "engine/objects/Component.h"

class SolidBoxes : public Component {
    COMPONENT(SolidBoxes, Component);

protected:
    void Awake() override;

private:
    bool _made = false; // true in copies too, which already have the colliders
};
