// Where a processor draws, a picture must not be sharper than there is time for. This finds the share of a
// picture's pixels, each way, that takes the time wanted: in every room, and for every size of window.
#pragma once

#include <vector>

class Sharpness {
public:
    static constexpr size_t PicturesToLookAt = 7;

    // The share for the next picture, after one of the present share took so many seconds.
    float After(float share, double seconds, double wanted);

private:
    std::vector<double> _times; // of the pictures since the last change
};
