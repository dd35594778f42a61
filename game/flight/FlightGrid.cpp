#include "game/flight/FlightGrid.h"

static constexpr Vector3Int Faces[] = {{0, -1, 0}, {1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}, {0, 1, 0}};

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

int FlightGrid::FindFree(Vector3 world, int clearance, float radius, uint16_t ofRegion) const {
    return FindNear(world, radius, [&](Vector3Int cell) {
        return IsFree(cell, clearance) && (ofRegion == 0 || region[size_t(Index(cell))] == ofRegion);
    });
}

std::pair<int, int> FlightGrid::FindEnds(Vector3 from, Vector3 to, int clearance, float radius) const {
    int start = FindFree(from, clearance, radius);
    if (start < 0) return {-1, -1};
    int goal = FindFree(to, clearance, radius, region[size_t(start)]);
    if (goal >= 0) return {start, goal};
    goal = FindFree(to, clearance, radius);                   // as near as possible
    if (goal >= 0 && start != Index(Clamped(CellAt(from)))) { // beside a wall, it can leave on either side
        int other = FindFree(from, clearance, radius, region[size_t(goal)]);
        if (other >= 0) start = other;
    }
    return {start, goal};
}

void FlightGrid::Derive(Vector3Int min, Vector3Int max) {
    min = Clamped(min), max = Clamped(max);
    for (int z = min.z; z <= max.z; ++z)
        for (int x = min.x; x <= max.x; ++x)
            for (int y = 0, beneath = 0; y < size.y; ++y) {
                Vector3Int cell{x, y, z};
                auto index = size_t(Index(cell));
                clearanceBelow[index] = uint8_t(blocked[index] ? 0 : std::min(beneath, 255));
                beneath = blocked[index] ? 0 : beneath + 1;
                crowding[index] = uint8_t(std::ranges::count_if(Faces, [&](Vector3Int face) {
                    Vector3Int next = cell + face;
                    return !Contains(next) || blocked[size_t(Index(next))];
                }));
            }
}

void FlightGrid::FindRegions() {
    region.assign(Count(), 0);
    uint16_t count = 0;
    std::vector<int> open;
    for (int seed = 0; seed < int(Count()); ++seed) {
        if (blocked[size_t(seed)] || region[size_t(seed)] || count == UINT16_MAX) continue;
        region[size_t(seed)] = ++count;
        open.push_back(seed);
        while (!open.empty()) {
            Vector3Int cell = Cell(open.back());
            open.pop_back();
            for (Vector3Int face : Faces) {
                if (!IsFree(cell + face)) continue;
                int next = Index(cell + face);
                if (std::exchange(region[size_t(next)], count) != count) open.push_back(next);
            }
        }
    }
}
