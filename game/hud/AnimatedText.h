// Lets the letters of a text wave or tremble, types it, and replaces it by another one letter after letter. It runs on
// real time.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/ui/canvas/UiText.h"

class AnimatedText : public Component {
    COMPONENT(AnimatedText, Component);

public:
    AnimatedText();

    // Wavy letters bend, or move as a whole.
    enum AnimationType : uint8_t { None, Wavy, WavyCharacter, Shake };
    AnimationType type = None;
    float waveSpeed = 2, waveFrequency = 0.01f, waveHeight = 20; // radians, by unit or by character; units
    float shakePositionIntensity = 10, shakeRotationIntensity = 5, shakeSpeed = 20; // units; degrees

    // The old letters shrink away, then the new ones grow. A letter takes half of `duration` for each.
    void TransitionText(std::string text, float duration, float charDelay);

    // Shows the text one letter after the other; at once without a time for each.
    void TypeIn(std::string text, float secondsPerChar);
    void FinishTyping(); // whoever can't wait
    bool IsTyping() const { return _typing.IsRunning(); }

protected:
    void Update() override;

private:
    Routine Transition(std::string text, float duration, float charDelay);
    Routine Pop(bool in, float duration, float charDelay);
    Routine Type(float secondsPerChar);
    void MoveLetters();

    UiText& _text;
    std::function<float(int character)> _size; // of each letter, while they come or go
    RoutineHandle _transition, _typing;
};
ENUM(AnimatedText::AnimationType);
