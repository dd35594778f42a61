/*
 * Keeps a block of earth as a grid of signed samples, negative where solid, each with a type.
 * Layout must come first, as it sizes both arrays. Carve then opens samples inside a shape, adds
 * what was lost to `removed` by type, and lets Erode drop the bits left with too little support.
 * Both widen the same Change, which bounds the samples that were altered.
 */
#include "game/tunnel/TunnelField.h"

#include "engine/math/ForEachCell.h"

#include <algorithm>

int8_t TunnelField::Quantize(float distance) {
    // Distances are in voxels and cut off at one either way, so -0.5 or 2 still fits a byte, the
    // latter as 127.
    return int8_t(RoundToInt(Clamp(distance, -1.0f, 1.0f) * 127));
}

void TunnelField::Layout(Bounds bounds, float step) {
    // A size of 1 with a step of 0.25 needs 5 points, since both ends have one.
    auto count = [&](float size) { return std::max(2, CeilToInt(size / step) + 1); };
    Vector3 size = bounds.Size();
    voxelSize = step;
    origin = bounds.min;
    points = {count(size.x), count(size.y), count(size.z)};
    size_t samples = size_t(points.x) * size_t(points.y) * size_t(points.z);
    density.assign(samples, Air);
    typeOf.assign(samples, 0);
}

Vector3Int TunnelField::NearestPoint(Vector3 local) const {
    Vector3 at = (local - origin) / voxelSize;
    return {std::clamp(RoundToInt(at.x), 0, points.x - 1), std::clamp(RoundToInt(at.y), 0, points.y - 1),
            std::clamp(RoundToInt(at.z), 0, points.z - 1)};
}

bool TunnelField::SolidAt(Vector3 local) const {
    Vector3 last = PointLocal(points - Vector3Int{1, 1, 1});
    // Points outside the grid aren't solid. The bounds are tested first because NearestPoint would
    // clamp them to the border.
    return !density.empty() && Bounds{origin, last}.Contains(local) &&
           density[Index(NearestPoint(local))] < 0;
}

std::pair<Vector3Int, Vector3Int> TunnelField::SamplesIn(Vector3 min, Vector3 max) const {
    // Rounding outwards includes the samples just beyond the box, and the clamps keep the indices
    // inside the grid.
    Vector3 first = (min - origin) / voxelSize, last = (max - origin) / voxelSize;
    return {{std::max(FloorToInt(first.x), 0), std::max(FloorToInt(first.y), 0),
             std::max(FloorToInt(first.z), 0)},
            {std::min(CeilToInt(last.x), points.x - 1), std::min(CeilToInt(last.y), points.y - 1),
             std::min(CeilToInt(last.z), points.z - 1)}};
}

void TunnelField::Change::Include(Vector3Int v) {
    // The first sample replaces whatever min and max held before.
    if (!std::exchange(any, true)) min = max = v;
    min = {std::min(min.x, v.x), std::min(min.y, v.y), std::min(min.z, v.z)};
    max = {std::max(max.x, v.x), std::max(max.y, v.y), std::max(max.z, v.z)};
}

TunnelField::Change TunnelField::Carve(Vector3 centre, float reach, float rate, uint8_t typeMask,
                                       Removed& removed, const std::function<float(Vector3)>& depthInside,
                                       const Erosion& erosion) {
    Change change;
    if (rate <= 0) return change;
    Vector3 margin = Vector3::One() * (voxelSize + reach);
    auto [min, max] = SamplesIn(centre - margin, centre + margin);
    ForEachCell(min, max, [&](Vector3Int v) {
        size_t i = Index(v);
        int8_t old = density[i];
        if (old == Air || !(typeMask >> typeOf[i] & 1)) return;
        float target = Clamp(depthInside(PointLocal(v)) / voxelSize, -1.0f, 1.0f), now = float(old) / 127;
        // Carving only ever opens: a sample already as open as the shape wants is left alone.
        if (target <= now) return;
        // At a rate of 0.5, a sample at -1 with a target of 1 moves to 0, which no longer counts
        // as solid. Steps too small to survive the rounding are skipped on the next line, so they
        // neither count as removed nor mark a change.
        int8_t opened = Quantize(now + Min(rate, 1) * (target - now));
        if (opened <= old) return;
        density[i] = opened;
        removed[typeOf[i]] += Solid01(old) - Solid01(opened);
        change.Include(v);
    });
    if (!change.any) return change;
    Vector3Int around{erosion.padding, erosion.padding, erosion.padding};
    Erode(min - around, max + around, erosion, removed, change);
    return change;
}

// All samples are judged in each pass before any of them falls.
void TunnelField::Erode(Vector3Int min, Vector3Int max, const Erosion& erosion, Removed& removed,
                        Change& change) {
    // The outermost samples are left out, so all 26 neighbours exist and the offsets below need no
    // bounds check.
    min = {std::max(min.x, 1), std::max(min.y, 1), std::max(min.z, 1)};
    max = {std::min(max.x, points.x - 2), std::min(max.y, points.y - 2), std::min(max.z, points.z - 2)};
    std::vector<ptrdiff_t> around;
    ForEachCell({0, 0, 0}, {2, 2, 2}, [&](Vector3Int v) {
        ptrdiff_t away = ptrdiff_t(Index(v)) - ptrdiff_t(Index({1, 1, 1}));
        if (away != 0) around.push_back(away);
    });
    std::vector<Vector3Int> loose;
    for (int pass = 0; pass < erosion.iterations; ++pass) {
        loose.clear();
        ForEachCell(min, max, [&](Vector3Int v) {
            const int8_t* at = &density[Index(v)];
            if (*at >= 0) return;
            int solid = 0;
            for (ptrdiff_t away : around) solid += at[away] < 0;
            // With a minimum of 5, a solid sample with 4 solid neighbours falls. Dropping it at
            // once would make the result depend on the order of the walk.
            if (solid < erosion.minSolidNeighbors) loose.push_back(v);
        });
        // A pass without losses leaves the grid unchanged, so further passes would find nothing
        // either.
        if (loose.empty()) return;
        for (Vector3Int v : loose) {
            size_t i = Index(v);
            removed[typeOf[i]] += Solid01(density[i]);
            density[i] = Air;
            change.Include(v);
        }
    }
}
