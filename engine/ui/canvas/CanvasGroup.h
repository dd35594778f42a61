// Controls how visible all elements on its object and the object's children are, and whether they can be
// used.
#pragma once

#include "engine/objects/Component.h"

class CanvasGroup : public Component {
    COMPONENT(CanvasGroup, Component);

public:
    float alpha = 1;
    bool interactable = true;
    bool blocksRaycasts = true; // otherwise pointers go through
    bool ignoresParents = false;

    // Whether all parent groups allow the object to be used.
    static bool AllowUse(const GameObject& object);
};

// Cuts off whatever child elements show outside its object's rectangle.
class RectMask : public Component {
    COMPONENT(RectMask, Component);
};
