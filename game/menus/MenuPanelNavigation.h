// Where the arrow keys and the gamepad start on a panel, and the button that the gamepad's Cancel presses there.
#pragma once

#include "game/menus/UIShatter.h"

class MenuPanelNavigation : public Component {
    COMPONENT(MenuPanelNavigation, Component);

public:
    Ref<GameObject> firstIn; // the first usable control inside it,
    std::string firstNamed;  // preferably the one with this name
    Ref<UIShatter> backButton;

    // The first control of a panel that has been shown but not yet used with keys; null if there is no such panel.
    static Selectable* TakeUnusedFirst();
    static void SpendFirsts(); // the mouse is being used

protected:
    void OnEnable() override { _selects = true, _firstUsed = false; }
    void Update() override;
    void LateUpdate() override;

private:
    Selectable* First() const;

    bool _selects = false, _firstUsed = false;
    bool _isListOpen = false; // in the last frame; Cancel closes it first
};
