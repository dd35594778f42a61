/*
 * Animates a text by rebuilding its letters and then shifting, turning and scaling their corners.
 * The routines for typing and transitions only set `_size`, which gives each letter's scale at the
 * current time, and MoveLetters applies it together with the chosen type. TransitionText and
 * TypeIn both stop the running routines first, so two never compete for `_size`.
 */
#include "game/hud/AnimatedText.h"

#include "engine/math/Noise.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

DESCRIBE_ENUM(AnimatedText::AnimationType, None, Wavy, WavyCharacter, Shake)
COMPONENT_CLASS(AnimatedText) {
    FIELDS(type, waveSpeed, waveFrequency, waveHeight, shakePositionIntensity, shakeRotationIntensity,
           shakeSpeed);
    type.Requires<UiText>();
}

AnimatedText::AnimatedText() : _text(*gameObject.Get<UiText>()) {}

void AnimatedText::TransitionText(std::string text, float duration, float charDelay) {
    FinishTyping();
    if (IsActive())
        _transition = StartRoutine(Transition(std::move(text), duration, charDelay));
    else
        _text.text = std::move(text);
}

Routine AnimatedText::Transition(std::string text, float duration, float charDelay) {
    if (!_text.text->empty()) co_await Pop(false, duration, charDelay);
    _text.text = std::move(text);
    co_await Pop(true, duration, charDelay);
    _size = nullptr;
    _text.Rebuild();
}

Routine AnimatedText::Pop(bool in, float duration, float charDelay) {
    double begin = Time::Unscaled();
    _size = [=](int character) {
        // With a duration of 1 and a delay of 0.1, letter 3 starts at 0.3 seconds and is done at
        // 0.8.
        float grown =
            SmoothStep(0, 1, (float(Time::Unscaled() - begin) - charDelay * float(character)) * 2 / duration);
        return in ? grown : 1 - grown;
    };
    // Applied at once, or a new text could show at full size until the next Update. It also
    // rebuilds the letters that are counted below.
    MoveLetters();
    auto last = float(_text.Letters().characters.size()) - 1;
    // Waits for the last letter: five letters in the example above take 0.5 + 0.1 * 4 = 0.9
    // seconds. Max covers an empty text, where `last` is -1.
    co_await RealSeconds{duration / 2 + charDelay * Max(last, 0)};
}

void AnimatedText::TypeIn(std::string text, float secondsPerChar) {
    FinishTyping();
    _text.text = std::move(text);
    if (IsActive() && secondsPerChar > 0) _typing = StartRoutine(Type(secondsPerChar));
}

Routine AnimatedText::Type(float secondsPerChar) {
    double begin = Time::Unscaled();
    _size = [=](int character) {
        // The first letter also waits its turn: at 0.05 seconds per letter, two are visible after
        // 0.12 seconds.
        return float(Time::Unscaled() - begin) >= secondsPerChar * float(character + 1) ? 1.0f : 0.0f;
    };
    MoveLetters();
    co_await RealSeconds{secondsPerChar * float(_text.Letters().characters.size())};
    _size = nullptr;
    _text.Rebuild();
}

void AnimatedText::FinishTyping() {
    _transition.Stop();
    _typing.Stop();
    // A stopped routine never reaches its own cleanup, so its sizes are dropped here.
    _size = nullptr;
    _text.Rebuild();
}

void AnimatedText::Update() {
    if ((type != None || _size) && _text.IsSeen()) MoveLetters();
}

void AnimatedText::MoveLetters() {
    // Corners are changed in place, so each pass has to start from a fresh layout, or the shifts
    // would add up.
    _text.Rebuild();
    TextLayout& letters = _text.Letters();
    auto time = float(Time::Unscaled());
    for (int i = 0; i < int(letters.characters.size()); ++i) {
        TextCharacter& letter = letters.characters[size_t(i)];
        Vector2 middle = (letter.corners[0] + letter.corners[2]) * 0.5f;
        float size = _size ? _size(i) : 1, angle = 0;
        Vector2 shift;
        if (type == WavyCharacter) shift.y = waveHeight * Sin(float(i) * waveFrequency - time * waveSpeed);
        if (type == Shake) {
            float way = 6.66f * float(i) + time * shakeSpeed;
            shift = Vector2(GradientNoise(way, 0) * 2 - 1, GradientNoise(0, way) * 2 - 1) *
                    shakePositionIntensity;
            angle = shakeRotationIntensity * DegToRad * (2 * GradientNoise(way / 2, 100) - 1);
        }
        for (Vector2& corner : letter.corners) {
            Vector2 out = (corner - middle) * size;
            // Worked out for each corner from its distance to the line's left edge, which is what
            // bends the letter. It has to read corner.x before the corner is overwritten.
            if (type == Wavy)
                shift.y =
                    waveHeight * Sin((corner.x - letters.lines[size_t(letter.line)].left) * waveFrequency -
                                     time * waveSpeed);
            corner =
                middle + shift +
                Vector2(out.x * Cos(angle) - out.y * Sin(angle), out.x * Sin(angle) + out.y * Cos(angle));
        }
    }
    _text.ShowLetters();
}
