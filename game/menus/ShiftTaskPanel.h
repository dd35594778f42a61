// The shift's work orders in the night's results, one after the other: how far each got, and a stamp on the finished
// ones.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"

#include <vector>

class RevealClock;
struct ShiftTaskResult;

class ShiftTaskPanel : public Component {
    COMPONENT(ShiftTaskPanel, Component);

public:
    Ref<CanvasGroup> group, stamp;
    Ref<UiText> descriptionText, figureText;
    Ref<UiImage> fill;
    Sound tickSound, stampSound;
    float fillDuration = 1.2f, stampHoldSeconds = 1.1f;

    void Hide();
    Routine Reveal(RevealClock& clock, std::vector<ShiftTaskResult> tasks);

private:
    void Show(const ShiftTaskResult& task, float share);
};
