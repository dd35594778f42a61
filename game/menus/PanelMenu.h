// A menu of several panels, one of which is shown. Menus run on real time, as the game can be paused.
#pragma once

#include "engine/math/Ease.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/input/PlayerInputActions.h"

#include <optional>
#include <vector>

class Dropdown;

class PanelMenu : public Component {
    COMPONENT(PanelMenu, Component);

protected:
    void Awake() override;
    void LateUpdate() override;
    virtual std::vector<CanvasGroup*> AllPanels() const = 0; // the first leads to the others
    virtual void OnPanelShown(CanvasGroup& /*target*/, bool /*instant*/) {}

    void Show(const Ref<CanvasGroup>& panel);
    void SnapTo(const Ref<CanvasGroup>& panel);
    // An element that fades out ignores the mouse at once, and is switched off at the end.
    void Fade(CanvasGroup& element, bool show) const;
    bool GoBack(); // to the first panel; false if already there
    // Escape or a gamepad's Start, if pressed while the console is closed. Escape first closes an open list.
    const InputControl* PressedPause();

    float _fadeDuration = 0.2f;
    Ease _ease = Ease::OutQuad;
    Ref<CanvasGroup> _current;

private:
    std::optional<PlayerInputActions> _input;
    Ref<Dropdown> _openList; // in the last frame
    bool _isConsoleOpen = false;
};
