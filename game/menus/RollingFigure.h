// Figures that roll up to their value, with a tick of rising pitch.
#pragma once

#include "game/audio/SoundFX.h"

#include <string>

namespace RollingFigure {
int At(int target, float share); // slows down towards the end; the last one is exact
float Pitch(float semitones);
// As wide as the longest one, so that every digit keeps its place.
std::string FixedWidth(const std::string& figure, const std::string& longest);
}

class RisingTicks {
public:
    explicit RisingTicks(Sound sound) : _sound(std::move(sound)) {}
    void At(float share);

private:
    Sound _sound;
    int _last = -1;
};
