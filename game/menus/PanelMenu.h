// A menu of several panels, of which one is shown. Menus run on real time, as the game may be paused.
#pragma once

#include "engine/math/Ease.h"
#include "engine/ui/canvas/CanvasGroup.h"

#include <vector>

class PanelMenu : public Component {
    COMPONENT(PanelMenu, Component);

protected:
    virtual std::vector<CanvasGroup*> AllPanels() const = 0;
    virtual void OnPanelShown(CanvasGroup& /*target*/, bool /*instant*/) {}

    void Show(const Ref<CanvasGroup>& panel);
    void SnapTo(const Ref<CanvasGroup>& panel);
    // An element that vanishes is no longer there for the mouse at once, and switched off in the end.
    void Fade(CanvasGroup& element, bool show) const;

    float _fadeDuration = 0.2f;
    Ease _ease = Ease::OutQuad;
    Ref<CanvasGroup> _current;
};
