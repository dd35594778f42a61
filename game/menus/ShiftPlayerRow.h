// One player in the night's results: an award or a remark, and the shift's income, with a bonus for good dreams; or
// what the gas cost.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"

class RevealClock;
struct ShiftPlayerResult;

class ShiftPlayerRow : public Component {
    COMPONENT(ShiftPlayerRow, Component);

public:
    Ref<CanvasGroup> group, awardGroup, multiplierGroup;
    Ref<UiText> nameText, statusText, earningsText, multiplierText;
    Ref<UiImage> awardIcon, colorSwatch;
    std::shared_ptr<Sprite> winnerIcon, nobodyIcon;
    Sound appearSound, awardSound, multiplierSound, payoutSound, feeSound;
    float appearDuration = 0.85f, bonusHoldSeconds = 0.45f, bonusCountDuration = 0.75f;

    void Bind(const ShiftPlayerResult& player, Color color); // hidden until it is revealed
    Routine Reveal(RevealClock& clock, float pitch);

private:
    int _income = 0, _bonus = 0;
    bool _dreamt = false, _paysForGas = false;
};
