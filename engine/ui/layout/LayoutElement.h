// What an element asks of the group or fitter that places it.
#pragma once

#include "engine/objects/Component.h"
#include "engine/ui/layout/LayoutField.h"

class LayoutElement : public Component {
    COMPONENT(LayoutElement, Component);

public:
    LayoutField<bool> ignoreLayout = false;  // positioned by its anchors, even inside a group
    LayoutField<float> preferredWidth = -1;  // negative: its content's preference, or its own size
    LayoutField<float> preferredHeight = -1; // likewise
    LayoutField<float> grow = 0;             // its share of the space left in a row
    LayoutField<bool> keepsWidth = false;    // if a row is too narrow, only others shrink

protected:
    void OnEnable() override { LayoutChanged(); }
    void OnDisable() override { LayoutChanged(); }
};

// Components whose content has a natural size, such as texts and groups.
class SizedContent {
public:
    virtual Vector2 PreferredSize(float width) const = 0;

protected:
    ~SizedContent() = default;
};
