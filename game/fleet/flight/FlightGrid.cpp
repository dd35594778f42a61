#include "game/fleet/flight/FlightGrid.h"

#include <algorithm>

FlightGrid::FlightGrid(const Bounds& bounds, float voxelSize) : bounds(bounds), voxelSize(voxelSize) {
    Vector3 cells = bounds.Size() / voxelSize;
    size = {std::max(1, CeilToInt(cells.x)), std::max(1, CeilToInt(cells.y)),
            std::max(1, CeilToInt(cells.z))};
    size_t count = size_t(size.x) * size_t(size.y) * size_t(size.z);
    for (auto* values : {&blocked, &clearanceBelow, &crowding}) values->assign(count, 0);
}

Vector3Int FlightGrid::CellAt(Vector3 world) const {
    Vector3 way = (world - bounds.min) / voxelSize;
    return {FloorToInt(way.x), FloorToInt(way.y), FloorToInt(way.z)};
}

Vector3Int FlightGrid::Clamped(Vector3Int cell) const {
    return {Clamp(cell.x, 0, size.x - 1), Clamp(cell.y, 0, size.y - 1), Clamp(cell.z, 0, size.z - 1)};
}

Vector3 FlightGrid::Center(Vector3Int cell) const {
    return bounds.min + Vector3(float(cell.x) + 0.5f, float(cell.y) + 0.5f, float(cell.z) + 0.5f) * voxelSize;
}

int FlightGrid::FindFree(Vector3 world, int clearance, float radius) const {
    Vector3Int center = Clamped(CellAt(world));
    if (IsFree(center, clearance)) return Index(center);
    int reach = std::max(1, CeilToInt(radius / voxelSize));
    for (int r = 1; r <= reach; ++r)
        for (int y = -r; y <= r; ++y)
            for (int z = -r; z <= r; ++z)
                for (int x = -r; x <= r; ++x) {
                    bool isOnSurface = std::max({std::abs(x), std::abs(y), std::abs(z)}) == r;
                    Vector3Int cell = center + Vector3Int{x, y, z};
                    if (isOnSurface && IsFree(cell, clearance)) return Index(cell);
                }
    return -1;
}

void FlightGrid::Derive(Vector3Int min, Vector3Int max) {
    constexpr Vector3Int faces[] = {{0, -1, 0}, {1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}, {0, 1, 0}};
    min = Clamped(min), max = Clamped(max);
    for (int z = min.z; z <= max.z; ++z)
        for (int x = min.x; x <= max.x; ++x)
            for (int y = 0, beneath = 0; y < size.y; ++y) {
                Vector3Int cell{x, y, z};
                auto index = size_t(Index(cell));
                clearanceBelow[index] = uint8_t(blocked[index] ? 0 : std::min(beneath, 255));
                beneath = blocked[index] ? 0 : beneath + 1;
                crowding[index] = uint8_t(std::ranges::count_if(faces, [&](Vector3Int face) {
                    Vector3Int next = cell + face;
                    return !Contains(next) || blocked[size_t(Index(next))];
                }));
            }
}
