// A box of air, cut into cubes: which of them a drone fits into, and how much air there is below and around each.
#pragma once

#include "engine/math/Shapes.h"

#include <algorithm>
#include <vector>

struct FlightGrid {
    FlightGrid() = default;
    FlightGrid(const Bounds& bounds, float voxelSize);

    Bounds bounds;
    float voxelSize = 1;
    Vector3Int size;                     // in cubes
    std::vector<uint8_t> blocked;        // x first, then y, then z
    std::vector<uint8_t> clearanceBelow; // free cubes below a free one, up to 255
    std::vector<uint8_t> crowding;       // blocked cubes at its six faces
    std::vector<uint16_t> region;        // free cubes with the same number are connected; 0 is blocked

    size_t Count() const { return blocked.size(); }
    bool Contains(Vector3Int cell) const {
        return cell.x >= 0 && cell.y >= 0 && cell.z >= 0 && cell.x < size.x && cell.y < size.y &&
               cell.z < size.z;
    }
    int Index(Vector3Int cell) const { return cell.x + size.x * (cell.y + size.y * cell.z); }
    Vector3Int Cell(int index) const {
        return {index % size.x, index / size.x % size.y, index / (size.x * size.y)};
    }
    Vector3Int CellAt(Vector3 world) const; // can be outside
    Vector3Int Clamped(Vector3Int cell) const;
    Vector3 Center(Vector3Int cell) const;

    // Whether the cube is free, with `clearance` free cubes below it.
    bool IsFree(Vector3Int cell, int clearance = 0) const {
        return Contains(cell) && !blocked[size_t(Index(cell))] &&
               clearanceBelow[size_t(Index(cell))] >= clearance;
    }
    // The nearest such cube, lower ones first; −1 if there is none within the radius. Cubes behind a wall belong to
    // another region; 0 accepts any.
    int FindFree(Vector3 world, int clearance, float radius, uint16_t ofRegion = 0) const;
    // The nearest good cube, lower ones first; −1 if there is none within the radius.
    template <class Choice>
    int FindNear(Vector3 world, float radius, Choice isGood) const {
        Vector3Int center = Clamped(CellAt(world));
        if (isGood(center)) return Index(center);
        int reach = std::max(1, CeilToInt(radius / voxelSize));
        for (int r = 1; r <= reach; ++r)
            for (int y = -r; y <= r; ++y)
                for (int z = -r; z <= r; ++z)
                    for (int x = -r; x <= r; ++x) {
                        bool isOnSurface = std::max({std::abs(x), std::abs(y), std::abs(z)}) == r;
                        Vector3Int cell = center + Vector3Int{x, y, z};
                        if (isOnSurface && isGood(cell)) return Index(cell);
                    }
        return -1;
    }
    // The cubes nearest to both ends of a way, in the same region if possible.
    std::pair<int, int> FindEnds(Vector3 from, Vector3 to, int clearance, float radius) const;

    void Derive(Vector3Int min, Vector3Int max); // clearance and crowding of these columns
    void FindRegions();
};
