// How long frames take, counted in whole milliseconds, so that hours of frames take no more memory than a few.
#pragma once

#include <array>

class FrameTimes {
public:
    void Add(float seconds);

    // Frames a second; 0 while there are none.
    float Average() const { return _count ? float(_count / _seconds) : 0; }
    float OnePercentLow() const; // only one frame in a hundred is slower
    int Hitches() const;         // frames that anybody notices

private:
    static constexpr int MaxFrameMs = 250; // and longer ones

    std::array<int, MaxFrameMs + 1> _histogram{};
    int _count = 0;
    double _seconds = 0;
};
