// The mesh as the library that searches it needs it. Each peer makes its own copy, since doors open and close
// separately on each.
#pragma once

#include "engine/data/Bytes.h"
#include "engine/navigation/NavigationMesh.h"

// The library's areas: 1 for the ground, then those of volumes. A polygon's flags have its area's bit, or
// none while the way is shut.
constexpr int FirstOfVolumes = 2;
constexpr uint16_t FlagOfArea(int area) {
    return uint16_t(1u << (area < FirstOfVolumes ? 0 : area - FirstOfVolumes));
}

struct NavigationMesh::Data {
    Bytes bytes;
};
