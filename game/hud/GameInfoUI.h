// The day and the time, during a day.
#pragma once

#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"

class GameInfoUI : public Component {
    COMPONENT(GameInfoUI, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    Ref<UiText> dayText, timeText;
    float fadeDuration = 0.4f;

protected:
    void LateUpdate() override;
};
