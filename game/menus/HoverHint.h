// Explains a control in one line, which a HoverHintBox shows while the control is hovered or selected.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "engine/ui/events/Handlers.h"

class HoverHint : public Component, public PointerEnterHandler, public PointerExitHandler {
    COMPONENT(HoverHint, Component);

public:
    std::string key;

    static const HoverHint* Current(); // null when there is nothing to say

    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
};

class HoverHintBox : public Component {
    COMPONENT(HoverHintBox, Component);

protected:
    void Update() override;
};
