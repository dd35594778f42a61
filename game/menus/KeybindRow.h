// One control in the list of bindings: what it does, and the button that changes it.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"

class KeybindRow : public Component {
    COMPONENT(KeybindRow, Component);

public:
    Ref<UiText> actionLabel, bindingLabel;
    Ref<Button> rebindButton;
    Color conflictColor{1, 0.35f, 0.35f}; // when another row has the same control

    void SetBinding(const std::string& text, bool interactable = true);
    void SetConflict(bool conflict);
};
