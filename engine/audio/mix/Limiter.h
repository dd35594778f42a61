// Turns the whole mix down for a moment where it would be too loud for the sound card. It hears everything a
// few milliseconds before letting it out, so it can do so gently.
#pragma once

#include <array>

class Limiter {
public:
    static constexpr float Ceiling = 0.84f; // -1.5 dB, as the card's wave rises a little between two samples
    static constexpr int Delay = 240;       // frames

    void Process(float* stereo, int frames);

private:
    static constexpr int Stretches = 5, Stretch = Delay / Stretches; // each has one allowed level
    void AimAtNextStretch();

    std::array<float, 2 * Delay> _held{}; // heard, but not yet let out
    std::array<float, Stretches> _allowed{1, 1, 1, 1, 1};
    int _at = 0;
    float _peak = 0, _gain = 1, _step = 0;
};
