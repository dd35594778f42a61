// The earth in the tunnels as samples on a grid: how dense it is and of what type. Every peer builds the same from the
// scene, so that only changes need to be sent.
//
// A sample's density is its distance to the nearest surface in grid steps, negative in the earth, from -1 to 1 stored
// as integers up to 127. Samples on the grid's faces are air, so that every surface is closed.
#pragma once

#include "engine/math/Shapes.h"

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

struct TunnelField {
    static constexpr int8_t Solid = -127, Air = 127;
    static int8_t Quantize(float distance);
    static float Solid01(int8_t density) { return Clamp01(float(density) / -254 + 0.5f); }

    float voxelSize = 0.15f;
    Vector3 origin;              // the first sample's
    Vector3Int points;           // samples on each axis
    std::vector<int8_t> density; // x first, then y, then z
    std::vector<uint8_t> typeOf; // for each sample, even in the air

    void Layout(Bounds bounds, float step);
    size_t Index(Vector3Int v) const {
        return size_t(v.x) + size_t(points.x) * (size_t(v.y) + size_t(points.y) * size_t(v.z));
    }
    Vector3 PointLocal(Vector3Int v) const {
        return origin + Vector3(float(v.x), float(v.y), float(v.z)) * voxelSize;
    }
    Vector3Int NearestPoint(Vector3 local) const; // even from outside
    bool SolidAt(Vector3 local) const;            // false outside
    bool IsOnFace(Vector3Int v) const {
        return v.x == 0 || v.y == 0 || v.z == 0 || v.x == points.x - 1 || v.y == points.y - 1 ||
               v.z == points.z - 1;
    }
    // The first and last sample in a box, limited to the grid
    std::pair<Vector3Int, Vector3Int> SamplesIn(Vector3 min, Vector3 max) const;

    // Digging. What it removes is added up for each type, in samples.
    using Removed = std::array<float, 8>;
    struct Erosion {
        int minSolidNeighbors = 5; // of 26: samples with fewer fall
        int iterations = 5;
        int padding = 8; // samples around the cut
    };
    struct Change {
        Vector3Int min, max; // the samples that may have changed
        bool any = false;
        void Include(Vector3Int v);
    };
    // Opens everything that is deep enough inside, where `depthInside` returns metres. A rate of 1 cuts it out at once.
    Change Carve(Vector3 centre, float reach, float rate, uint8_t typeMask, Removed& removed,
                 const std::function<float(Vector3)>& depthInside, const Erosion& erosion);

private:
    void Erode(Vector3Int min, Vector3Int max, const Erosion& erosion, Removed& removed, Change& change);
};
