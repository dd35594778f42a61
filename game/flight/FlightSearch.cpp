#include "game/flight/FlightSearch.h"

#include <algorithm>
#include <array>

DESCRIBE_RECORD(FlightStyle, clearancePenalty, preferredFlightHeight, lowFlightPenalty, stringPullTolerance,
                heuristicWeight, maxSearchNodes, smoothPasses, snapSearchRadius)

namespace {
struct Step {
    Vector3Int way;
    float length;
    int faces; // that it passes through, as bits: −x, +x, −y, +y, −z, +z
};

// To the 26 cubes around a cube.
const std::array<Step, 26>& Steps() {
    static const auto steps = [] {
        std::array<Step, 26> all;
        size_t count = 0;
        for (int x = -1; x <= 1; ++x)
            for (int y = -1; y <= 1; ++y)
                for (int z = -1; z <= 1; ++z)
                    if (x || y || z)
                        all[count++] = {{x, y, z},
                                        Sqrt(float(x * x + y * y + z * z)),
                                        (x < 0) | (x > 0) << 1 | (y < 0) << 2 | (y > 0) << 3 | (z < 0) << 4 |
                                            (z > 0) << 5};
        return all;
    }();
    return steps;
}

// The shortest way from cube to cube in empty air.
float Estimate(Vector3Int a, Vector3Int b) {
    int far[] = {std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.z - b.z)};
    std::ranges::sort(far);
    return float(far[0]) * 1.7320508f + float(far[1] - far[0]) * 1.4142137f + float(far[2] - far[1]);
}
}

bool FlightSearch::FindPath(const FlightGrid& grid, const FlightStyle& style, Vector3 from, Vector3 to,
                            std::vector<Vector3>& path, float clearanceBelow) {
    _grid = &grid;
    _style = &style;
    _clearance = clearanceBelow > 0 ? CeilToInt(clearanceBelow / grid.voxelSize) : 0;
    path = {from, to};
    if (IsClear(grid.bounds.ClosestPoint(from), to)) return true;
    auto [start, goal] = grid.FindEnds(from, to, _clearance, style.snapSearchRadius);
    if (start >= 0 && start == goal) return true;

    path = {from};
    bool reached = false;
    if (start < 0 || goal < 0 || !Search(start, goal, reached)) {
        path.clear();
        return false;
    }
    PullString(path);
    if (reached) path.push_back(to);
    RoundCorners(path);
    return true;
}

// The search

// Through a narrow doorway, a search from one side can find the way much sooner than one from the other.
bool FlightSearch::Search(int start, int goal, bool& reached) {
    std::vector<int> partial;
    for (int limit : {_style->maxSearchNodes / 4, _style->maxSearchNodes}) {
        reached = Run(start, goal, limit);
        if (reached) break;
        partial = _cells;
        bool isShutIn = _open.empty();
        reached = Run(goal, start, limit);
        if (reached) return true; // its cubes already lead from the start to the goal
        _cells = partial;
        if (isShutIn || _open.empty()) break; // no way at all
    }
    std::ranges::reverse(_cells);
    return _cells.size() > 1;
}

// Finds the cubes from the goal, or the nearest one to it, back to the start.
bool FlightSearch::Run(int start, int goal, int maxNodes) {
    _cost.resize(_grid->Count());
    _cameFrom.resize(_grid->Count());
    _stamp.resize(_grid->Count());
    ++_search;
    _open.clear();
    _stamp[size_t(start)] = _search;
    _cost[size_t(start)] = 0;
    _cameFrom[size_t(start)] = -1;
    Push(start, goal);

    Vector3Int end = _grid->Cell(goal);
    int best = start;
    float nearest = Estimate(_grid->Cell(start), end);
    for (int count = 0; !_open.empty() && count < maxNodes && best != goal;) {
        std::pop_heap(_open.begin(), _open.end());
        auto [priority, cell] = _open.back();
        _open.pop_back();
        if (Priority(cell, goal) < priority) continue; // there was already a better way there
        ++count;
        float distance = Estimate(_grid->Cell(cell), end);
        if (distance < nearest) nearest = distance, best = cell;
        if (cell != goal) Expand(cell, goal);
    }
    _cells.clear();
    for (int cell = best; cell >= 0; cell = _cameFrom[size_t(cell)]) _cells.push_back(cell);
    return best == goal;
}

float FlightSearch::Priority(int cell, int goal) const {
    return _cost[size_t(cell)] + Estimate(_grid->Cell(cell), _grid->Cell(goal)) * _style->heuristicWeight;
}

void FlightSearch::Push(int cell, int goal) {
    _open.push_back({Priority(cell, goal), cell});
    std::push_heap(_open.begin(), _open.end());
}

float FlightSearch::StepCost(int cell) const {
    float height = _style->preferredFlightHeight / _grid->voxelSize;
    float beneath = float(_grid->clearanceBelow[size_t(cell)]);
    float low = height > 0 && beneath < height ? _style->lowFlightPenalty * (1 - beneath / height) : 0;
    return 1 + _style->clearancePenalty * float(_grid->crowding[size_t(cell)]) / 6 + low;
}

void FlightSearch::Expand(int cell, int goal) {
    Vector3Int from = _grid->Cell(cell);
    constexpr Vector3Int faces[] = {{-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}};
    int free = 0;
    for (int i = 0; i < 6; ++i) free |= _grid->IsFree(from + faces[i]) << i;

    float cost = _cost[size_t(cell)];
    for (const Step& step : Steps()) {
        if (step.faces & ~free) continue; // the drone would clip a corner
        Vector3Int next = from + step.way;
        if (!_grid->IsFree(next, _clearance)) continue;
        int index = _grid->Index(next);
        auto at = size_t(index);
        float total = cost + step.length * StepCost(index);
        if (_stamp[at] == _search && total >= _cost[at]) continue;
        _stamp[at] = _search;
        _cost[at] = total;
        _cameFrom[at] = cell;
        Push(index, goal);
    }
}

// From cubes to a route

bool FlightSearch::IsClear(Vector3 from, Vector3 to) const {
    int count = CeilToInt(Distance(from, to) / (_grid->voxelSize / 2));
    for (int i = 1; i < count; ++i)
        if (!_grid->IsFree(_grid->CellAt(from + (to - from) * (float(i) / float(count))), _clearance))
            return false;
    return true;
}

bool FlightSearch::KeepsShape(size_t anchor, size_t probe) const {
    Vector3 from = _grid->Center(_grid->Cell(_cells[anchor])),
            leg = _grid->Center(_grid->Cell(_cells[probe])) - from;
    for (size_t i = anchor + 1; i < probe; ++i) {
        Vector3 way = _grid->Center(_grid->Cell(_cells[i])) - from;
        float share = leg.SqrLength() < 1e-4f ? 0 : Clamp01(Dot(way, leg) / leg.SqrLength());
        if (Distance(way, leg * share) > _style->stringPullTolerance) return false;
    }
    return true;
}

void FlightSearch::PullString(std::vector<Vector3>& path) const {
    auto center = [&](size_t i) { return _grid->Center(_grid->Cell(_cells[i])); };
    for (size_t anchor = 0; anchor + 1 < _cells.size();) {
        size_t probe = _cells.size() - 1;
        while (probe > anchor + 1 && !(KeepsShape(anchor, probe) && IsClear(center(anchor), center(probe))))
            --probe;
        path.push_back(center(probe));
        anchor = probe;
    }
}

void FlightSearch::RoundCorners(std::vector<Vector3>& path) const {
    for (int pass = 0; pass < _style->smoothPasses && path.size() >= 3; ++pass) {
        std::vector<Vector3> round{path.front()};
        for (size_t i = 1; i < path.size(); ++i) {
            Vector3 leg = path[i] - path[i - 1];
            round.push_back(path[i - 1] + leg * 0.25f);
            round.push_back(path[i - 1] + leg * 0.75f);
        }
        round.push_back(path.back());
        for (size_t i = 1; i < round.size(); ++i)
            if (!IsClear(round[i - 1], round[i])) return;
        path = std::move(round);
    }
}
