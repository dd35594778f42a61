// How loud sound seems to people (ITU-R BS.1770): for measuring, not for playing. Feed it stereo at 48 kHz.
#pragma once

#include <span>
#include <vector>

class Loudness {
public:
    void Add(const float* stereo, int frames);

    // For each tenth of a second. Before ToLufs, average them over time, or add up those of several sounds.
    const std::vector<double>& Powers() const { return _powers; }
    float Integrated() const { return Integrated(_powers); }
    float TruePeak() const; // decibels, including peaks between two samples

    // Over a longer time: silence, and whatever is much softer than the rest, doesn't count.
    static float Integrated(std::span<const double> powers);
    static float ToLufs(double power);

private:
    struct Filter {
        double b0, b1, b2, a1, a2;
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
        double Next(double x);
    };
    struct Side {
        // The head's shadow, then the ear's deafness to low frequencies.
        Filter head{1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241,
                    0.73248077421585};
        Filter low{1, -2, 1, -1.99004745483398, 0.99007225036621};
        float recent[16] = {};
    };
    void NotePeak(Side& side, float sample);

    Side _sides[2];
    size_t _at = 0;
    int _frames = 0;
    double _sum = 0;
    float _peak = 0;
    std::vector<double> _powers;
};
