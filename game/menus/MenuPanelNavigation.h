// Where the arrow keys and the gamepad begin on a panel, and the button that the gamepad's Cancel presses there.
#pragma once

#include "engine/ui/controls/Button.h"

class MenuPanelNavigation : public Component {
    COMPONENT(MenuPanelNavigation, Component);

public:
    Ref<GameObject> firstIn; // the first control below it that can be used,
    std::string firstNamed;  // of that name, if there is one
    Ref<Button> backButton;

protected:
    void OnEnable() override { _selects = true; }
    void Update() override;

private:
    Selectable* First() const;

    bool _selects = false;
};
