// What an element tells the group or fitter that places it.
#pragma once

#include "engine/objects/Component.h"
#include "engine/ui/layout/LayoutField.h"

class LayoutElement : public Component {
    COMPONENT(LayoutElement, Component);

public:
    LayoutField<bool> ignoreLayout = false;  // stands by its anchors, also inside a group
    LayoutField<float> preferredWidth = -1;  // negative: what its content likes, or its own size
    LayoutField<float> preferredHeight = -1; // likewise
    LayoutField<float> grow = 0;             // its share of the room that a row has left
    LayoutField<bool> keepsWidth = false;    // where a row has too little, only others give way

protected:
    void OnEnable() override { LayoutChanged(); }
    void OnDisable() override { LayoutChanged(); }
};

// Components whose content has a size by itself, such as texts and groups.
class SizedContent {
public:
    virtual Vector2 PreferredSize(float width) const = 0;

protected:
    ~SizedContent() = default;
};
