#include "game/menus/RollingFigure.h"

#include "engine/math/Scalar.h"

#include <fmt/core.h>

float RollingFigure::Pitch(float semitones) { return Pow(2, semitones / 12); }

int RollingFigure::At(int target, float share) {
    float left = 1 - Clamp01(share);
    return share >= 1 ? target : RoundToInt(float(target) * (1 - left * left * left));
}

std::string RollingFigure::FixedWidth(const std::string& figure, const std::string& longest) {
    constexpr const char* DigitWidth = "<mspace=0.62em>";
    std::string padded = figure;
    if (padded.size() < longest.size()) padded.insert(0, longest.size() - padded.size(), ' ');
    std::string text;
    bool isFixed = false;
    for (char c : padded) {
        bool fixes = c == ' ' || (c >= '0' && c <= '9');
        if (fixes != isFixed) text += fixes ? DigitWidth : "</mspace>";
        isFixed = fixes;
        text += c;
    }
    return isFixed ? text + "</mspace>" : text;
}

void RisingTicks::At(float share) {
    constexpr int Ticks = 32;
    constexpr float Rise = 12; // semitones
    int tick = int(share * Ticks);
    if (std::exchange(_last, tick) != tick)
        SoundFX::Play(_sound, RollingFigure::Pitch(Rise * Clamp01(share)));
}
