// The run's time, for players who want to see it.
#pragma once

#include "engine/ui/canvas/UiText.h"

class SpeedrunTimerHUD : public Component {
    COMPONENT(SpeedrunTimerHUD, Component);

protected:
    void Awake() override;
    void Update() override;

private:
    // Set in content. The root can't be the object that decides about it.
    Ref<GameObject> _root;
    Ref<UiText> _text;
    Color _pausedColor{1, 1, 1, 0.5f};

    Color _runningColor;
    double _shownMs = -1;
};
