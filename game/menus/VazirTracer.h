// Finds the pieces that drawn cracks divide something flat into, so that it can break along them.
#pragma once

#include "game/menus/ShardPattern.h"

struct Image;

// A vazir is a crack, or the moment something breaks.
namespace VazirTracer {

struct Options {
    bool sampleAlpha = true; // otherwise the drawing's brightness
    bool cracksAreBright = true;
    float threshold = 0.5f;
    int maxRes = 96; // cells along the drawing's longer side
    int minRegionPixels = 6;
    float simplifyTol = 1.5f; // how far off an outline can be, in cells
};

// Returns no pieces if nothing is left between the cracks.
ShardPattern Trace(const Image& drawing, const Options& options = {});
}
