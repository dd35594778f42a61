// Where the arrow keys and the gamepad begin on a panel, and the button that the gamepad's Cancel presses there.
#pragma once

#include "game/menus/UIShatter.h"

class MenuPanelNavigation : public Component {
    COMPONENT(MenuPanelNavigation, Component);

public:
    Ref<GameObject> firstIn; // the first control below it that can be used,
    std::string firstNamed;  // of that name, if there is one
    Ref<UIShatter> backButton;

    // The first control of a panel that was shown and not yet used with keys; none when there is no such panel.
    static Selectable* TakeUnusedFirst();
    static void SpendFirsts(); // the mouse is in use

protected:
    void OnEnable() override { _selects = true, _firstUsed = false; }
    void Update() override;

private:
    Selectable* First() const;

    bool _selects = false, _firstUsed = false;
};
