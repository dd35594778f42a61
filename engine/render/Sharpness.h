// A picture must not be sharper than there is time for. This finds the share of its pixels, in each
// direction, that takes the desired time: in every room, and for every window size.
#pragma once

#include <vector>

class Sharpness {
public:
    static constexpr size_t PicturesToLookAt = 7;

    // The share for the next picture, after one with the current share took that many seconds.
    float After(float share, double seconds, double wanted);

private:
    std::vector<double> _times; // for the pictures since the last change
};
