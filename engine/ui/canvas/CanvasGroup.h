// Says for all elements on and below its object how much is seen of them and whether they can be used.
#pragma once

#include "engine/objects/Component.h"

class CanvasGroup : public Component {
    COMPONENT(CanvasGroup, Component);

public:
    float alpha = 1;
    bool interactable = true;
    bool blocksRaycasts = true; // else pointers go through
    bool ignoresParents = false;

    // Whether all groups above leave the object interactable.
    static bool AllowUse(const GameObject& object);
};

// Cuts off what lies outside its object's rectangle, for all elements below.
class RectMask : public Component {
    COMPONENT(RectMask, Component);
};
