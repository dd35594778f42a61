// How loud people find what they hear (ITU-R BS.1770): for measuring, not for play. Feed it stereo at 48 kHz.
#pragma once

#include <span>
#include <vector>

class Loudness {
public:
    void Add(const float* stereo, int frames);

    // Of each tenth of a second. Equal times can be averaged and sums of sounds added up before ToLufs.
    const std::vector<double>& Powers() const { return _powers; }
    float Integrated() const { return Integrated(_powers); }
    float TruePeak() const; // decibels, also between two samples

    // Of a longer time: silence, and what is much softer than the rest, don't count.
    static float Integrated(std::span<const double> powers);
    static float ToLufs(double power);

private:
    struct Filter {
        double b0, b1, b2, a1, a2;
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
        double Next(double x);
    };
    struct Side {
        // A head's shadow, then the deaf low end.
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
