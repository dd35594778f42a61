#include "engine/render/Sharpness.h"

#include "engine/math/Scalar.h"

#include <algorithm>

float Sharpness::After(float share, double seconds, double wanted) {
    _times.push_back(seconds);
    if (_times.size() < PicturesToLookAt) return share;
    // The median, since a hitch is no reason to change.
    auto middle = _times.begin() + long(_times.size() / 2);
    std::nth_element(_times.begin(), middle, _times.end());
    float spent = float(*middle / wanted);
    _times.clear();

    // Changes are visible. So there is a margin between too slow and too fast, and sharpness increases in
    // small steps that stay within it.
    if (spent > 0.75f && spent < 1.1f) return share;
    float change = Clamp(Sqrt(0.9f / spent), 0.7f, 1.1f);
    return Min(share * change, 1);
}
