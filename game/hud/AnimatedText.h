// Lets a text's letters wave or tremble, types it, and replaces it letter by letter. It runs on real time.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/ui/canvas/UiText.h"

class AnimatedText : public Component {
    COMPONENT(AnimatedText, Component);

public:
    AnimatedText();

    // Wavy letters bend; those of WavyCharacter move as a whole.
    enum AnimationType : uint8_t { None, Wavy, WavyCharacter, Shake };
    AnimationType type = None;
    float waveSpeed = 2, waveFrequency = 0.01f, waveHeight = 20; // radians, by unit or by character; units
    float shakePositionIntensity = 10, shakeRotationIntensity = 5, shakeSpeed = 20; // units; degrees

    // The old letters shrink away, then the new ones grow. A letter takes half of `duration` for each.
    void TransitionText(std::string text, float duration, float charDelay);

    // Shows the text letter by letter, or at once if `secondsPerChar` is 0.
    void TypeIn(std::string text, float secondsPerChar);
    void FinishTyping(); // for players who can't wait
    bool IsTyping() const { return _typing.IsRunning(); }

protected:
    void Update() override;

private:
    Routine Transition(std::string text, float duration, float charDelay);
    Routine Pop(bool in, float duration, float charDelay);
    Routine Type(float secondsPerChar);
    void MoveLetters();

    UiText& _text;
    std::function<float(int character)> _size; // of each letter, during a transition
    RoutineHandle _transition, _typing;
};
ENUM(AnimatedText::AnimationType);
