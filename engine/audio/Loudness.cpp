#include "engine/audio/Loudness.h"

#include "engine/audio/mix/Effects.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {
constexpr size_t Taps = 16;
constexpr int Between = 3; // points between two samples

// How much the samples around it contribute to a point between the middle two.
struct FilterWeights {
    float at[Between][Taps];
    FilterWeights() {
        for (int point = 0; point < Between; ++point)
            for (size_t i = 0; i < Taps; ++i) {
                double x = double(i) - (Taps / 2 - 1) - (point + 1) / (Between + 1.0);
                double turn = std::numbers::pi * x, window = 0.5 + 0.5 * std::cos(2 * turn / Taps);
                at[point][i] = float(std::sin(turn) / turn * window);
            }
    }
};
}

double Loudness::Filter::Next(double x) {
    double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    x2 = x1, x1 = x;
    y2 = y1, y1 = y;
    return y;
}

void Loudness::Add(const float* stereo, int frames) {
    constexpr int Tenth = SampleRate / 10;
    for (int i = 0; i < frames; ++i) {
        for (size_t c = 0; c < 2; ++c) {
            float sample = stereo[2 * size_t(i) + c];
            double heard = _sides[c].low.Next(_sides[c].head.Next(double(sample)));
            _sum += heard * heard;
            NotePeak(_sides[c], sample);
        }
        ++_at;
        if (++_frames < Tenth) continue;
        _powers.push_back(_sum / Tenth);
        _frames = 0, _sum = 0;
    }
}

void Loudness::NotePeak(Side& side, float sample) {
    static const FilterWeights weights;
    side.recent[_at % Taps] = sample;
    _peak = std::max(_peak, std::abs(sample));
    if (std::abs(sample) < _peak / 2) return; // the wave between samples is hardly any higher
    for (auto& point : weights.at) {
        float between = 0;
        for (size_t i = 0; i < Taps; ++i) between += point[i] * side.recent[(_at + 1 + i) % Taps];
        _peak = std::max(_peak, std::abs(between));
    }
}

float Loudness::TruePeak() const { return 20 * std::log10(_peak + 1e-9f); }

float Loudness::ToLufs(double power) { return float(-0.691 + 10 * std::log10(power + 1e-12)); }

float Loudness::Integrated(std::span<const double> powers) {
    constexpr size_t Block = 4;
    std::vector<double> blocks;
    for (size_t i = 0; i + Block <= powers.size(); ++i)
        blocks.push_back(std::accumulate(&powers[i], &powers[i] + Block, 0.0) / Block);
    auto mean = [&](float above) {
        std::erase_if(blocks, [above](double power) { return ToLufs(power) <= above; });
        return blocks.empty() ? 0
                              : std::accumulate(blocks.begin(), blocks.end(), 0.0) / double(blocks.size());
    };
    return ToLufs(mean(ToLufs(mean(-70)) - 10));
}
