/*
 * Searches the egg's air breadth-first from a place inside to the edge of the sample grid, and
 * turns the result into a smooth line in world space. PlanEscapePath waits for a density readback,
 * runs FindPath on it, lets BuildSurfaceExit cut the line at the shell and rounds it with
 * ChaikinSmooth. The finder only views the samples, so they must outlive it. Missing density and a
 * missing way out both reach the caller as an empty path.
 */
#include "game/terrain/queries/EggEscapePathfinder.h"

#include "engine/objects/GameObject.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"

#include <algorithm>

namespace {
constexpr Vector3Int Neighbours[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
}

bool EggEscapePathfinder::Contains(Vector3Int at) const {
    return at.x >= 0 && at.y >= 0 && at.z >= 0 && at.x < _size.x && at.y < _size.y && at.z < _size.z;
}

bool EggEscapePathfinder::OnBorder(Vector3Int at) const {
    return at.x == 0 || at.y == 0 || at.z == 0 || at.x == _size.x - 1 || at.y == _size.y - 1 ||
           at.z == _size.z - 1;
}

size_t EggEscapePathfinder::Index(Vector3Int at) const {
    return size_t(at.x) + size_t(_size.x) * (size_t(at.y) + size_t(_size.y) * size_t(at.z));
}

// Clearance is tested along the six axes only, not diagonally. Samples beyond the grid count as
// free, otherwise a wide body could never reach the border.
bool EggEscapePathfinder::Passable(Vector3Int at, int clearance) const {
    if (!Contains(at) || !IsAir(at)) return false;
    for (int i = 1; i <= clearance; ++i)
        for (Vector3Int step : Neighbours) {
            Vector3Int beside = at + Vector3Int{step.x * i, step.y * i, step.z * i};
            if (Contains(beside) && !IsAir(beside)) return false;
        }
    return true;
}

// Tries growing cube shells, so the hit isn't always the closest in a straight line: at r = 1 the
// corner (-1, -1, -1) comes before (1, 0, 0). `found` is overwritten even on failure.
bool EggEscapePathfinder::TryFindNearbyAir(Vector3Int centre, Vector3Int& found) const {
    constexpr int Farthest = 8;
    for (int r = 1; r <= Farthest; ++r)
        for (int x = -r; x <= r; ++x)
            for (int y = -r; y <= r; ++y)
                for (int z = -r; z <= r; ++z) {
                    found = centre + Vector3Int{x, y, z};
                    bool isOnShell = std::max({std::abs(x), std::abs(y), std::abs(z)}) == r;
                    if (isOnShell && Contains(found) && IsAir(found)) return true;
                }
    return false;
}

std::vector<Vector3Int> EggEscapePathfinder::FindPath(Vector3Int start, int clearance) const {
    if (_size.x <= 0 || _size.y <= 0 || _size.z <= 0) return {};
    size_t count = size_t(_size.x) * size_t(_size.y) * size_t(_size.z);
    if (_density.size() < count) return {};
    if ((!Contains(start) || !IsAir(start)) && !TryFindNearbyAir(start, start)) return {};

    // The index from which each sample was reached, or -1 if it is unvisited. The start points to
    // itself, which ends the walk back.
    std::vector<int32_t> cameFrom(count, -1);
    std::vector<Vector3Int> queue{start};
    cameFrom[Index(start)] = int32_t(Index(start));
    for (size_t next = 0; next < queue.size(); ++next) {
        Vector3Int at = queue[next];
        // Samples leave the queue in order of their steps from the start, so the first on the
        // border ends a shortest way.
        if (OnBorder(at)) {
            std::vector<Vector3Int> path{at};
            for (size_t i = Index(at); size_t(cameFrom[i]) != i;) {
                i = size_t(cameFrom[i]);
                // Undoes Index: in a grid of 4 x 5 x 6, (1, 2, 3) has index 1 + 4 * (2 + 5 * 3) =
                // 69, so x = 69 % 4 = 1, row = 17, y = 17 % 5 = 2 and z = 17 / 5 = 3.
                int row = int(i / size_t(_size.x));
                path.push_back({int(i % size_t(_size.x)), row % _size.y, row / _size.y});
            }
            std::reverse(path.begin(), path.end());
            return Simplify(path);
        }
        for (Vector3Int step : Neighbours) {
            Vector3Int beside = at + step;
            if (!Contains(beside) || cameFrom[Index(beside)] >= 0 || !Passable(beside, clearance)) continue;
            cameFrom[Index(beside)] = int32_t(Index(at));
            queue.push_back(beside);
        }
    }
    return {};
}

std::vector<Vector3Int> EggEscapePathfinder::Simplify(const std::vector<Vector3Int>& path) {
    if (path.size() <= 2) return path;
    std::vector<Vector3Int> turns{path[0]};
    for (size_t i = 1; i + 1 < path.size(); ++i)
        if (!(path[i + 1] - path[i] == path[i] - path[i - 1])) turns.push_back(path[i]);
    turns.push_back(path.back());
    return turns;
}

std::vector<Vector3> EggEscapePathfinder::ChaikinSmooth(std::vector<Vector3> points, int iterations) {
    // Each round replaces the inner points by two on every segment and keeps both ends, so 3
    // points become 6, then 12. Two points are a straight line with no corner to cut.
    for (int i = 0; i < iterations && points.size() > 2; ++i) {
        std::vector<Vector3> smooth{points[0]};
        for (size_t k = 0; k + 1 < points.size(); ++k)
            for (float t : {0.25f, 0.75f}) smooth.push_back(Lerp(points[k], points[k + 1], t));
        smooth.push_back(points.back());
        points = std::move(smooth);
    }
    return points;
}

// EggTerrain's part

void EggTerrain::PlanEscapePath(Vector3 worldStart, float bodyRadius, float exitDistance,
                                std::function<void(std::vector<Vector3>)> onComplete) const {
    if (!onComplete) return;
    Vector3Int start = _field.LocalToVoxel(transform.ToLocalPoint(worldStart));
    RequestDensityReadback([this, start, bodyRadius, exitDistance, onComplete = std::move(onComplete)](
                               std::vector<float>* density, Vector3Int size) {
        if (!density) return onComplete({});
        Vector3 edges = {_field.boundsSize.x / float(size.x), _field.boundsSize.y / float(size.y),
                         _field.boundsSize.z / float(size.z)};
        float edge = Max(Min(edges.x, Min(edges.y, edges.z)), 0.001f);
        // In whole samples: a radius of 0.25 with edges of 0.2 gives 1, and anything large stops
        // at 2.
        int clearance = Clamp(RoundToInt(bodyRadius / edge), 0, 2);
        EggEscapePathfinder finder(*density, size, _isoLevel);
        std::vector<Vector3Int> cells = finder.FindPath(start, clearance);
        if (cells.empty() && clearance > 0)
            cells = finder.FindPath(start, 0); // a tight way is better than none

        std::vector<Vector3> path;
        for (Vector3Int cell : cells) path.push_back(transform.ToWorldPoint(_field.VoxelToLocal(cell)));
        onComplete(EggEscapePathfinder::ChaikinSmooth(BuildSurfaceExit(std::move(path), exitDistance), 2));
    });
}

// Ends the path at the shell, then adds a step outside.
std::vector<Vector3> EggTerrain::BuildSurfaceExit(std::vector<Vector3> path, float exitDistance) const {
    if (path.size() <= 1 || !_eggMesh) return path;
    for (size_t i = 0; i < path.size(); ++i) {
        Vector3 local = transform.ToLocalPoint(path[i]);
        // At the egg's centre there is no direction in which to look for the shell.
        if (local.SqrLength() < 1e-6f) continue;
        Vector3 way = local / local.Length();
        Vector3 surface = _eggMesh->transform.ToWorldPoint(_eggMesh->GetOuterPoint(way));
        // The shell point goes through world space into the terrain's own space, so that both
        // lengths are measured from the same origin and in the same scale.
        if (local.Length() < transform.ToLocalPoint(surface).Length()) continue;
        // A path that starts outside the shell has nothing to cut and stays as it is.
        if (i == 0) return path;
        Vector3 normal = _eggMesh->transform.ToWorldDirection(_eggMesh->GetSurfaceNormal(way));
        path.resize(i);
        path.push_back(surface);
        path.push_back(surface + normal.Normalized() * exitDistance);
        return path;
    }
    return path;
}
