// Finds the pieces into which drawn cracks cut something flat, so that it can break along them.
#pragma once

#include "game/menus/ShardPattern.h"

struct Image;

namespace VazirTracer {

struct Options {
    bool sampleAlpha = true; // else how light the drawing is
    bool cracksAreBright = true;
    float threshold = 0.5f;
    int maxRes = 96; // cells that the drawing is read in, along its longer side
    int minRegionPixels = 6;
    float simplifyTol = 1.5f; // cells by which an outline may be off
};

// No pieces when nothing is left between the cracks.
ShardPattern Trace(const Image& drawing, const Options& options = {});
}
