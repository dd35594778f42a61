// The mesh in the form of the library that searches it. Each peer makes its own copy of it, since doors open and
// close on each.
#pragma once

#include "engine/data/Bytes.h"
#include "engine/navigation/NavigationMesh.h"

// The library's areas: 1 for the ground, and those of volumes. A polygon's flags have the bit of its area; none
// while the way is shut.
constexpr int FirstOfVolumes = 2;
constexpr uint16_t FlagOfArea(int area) {
    return uint16_t(1u << (area < FirstOfVolumes ? 0 : area - FirstOfVolumes));
}

struct NavigationMesh::Data {
    Bytes bytes;
};
