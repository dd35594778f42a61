/*
 * Changes the densities of a TerrainField: ApplyBrush cuts or fills, Erode removes flesh with too
 * little support, and Heal brings samples back towards their untouched values. Each works on a box
 * of samples in parallel kernels, where a sample's result must not depend on the order of the
 * others. ApplyBrush therefore looks only at the sample itself, while Erode and Heal first record
 * what they need of the neighbours and write densities in a later kernel. ApplyBrush and Erode
 * mark the chunks they touch, including all that share a sample.
 */
#include "game/terrain/TerrainKernels.h"

#include "engine/jobs/Kernel.h"
#include "game/terrain/DepositCarveShape.h"

#include <algorithm>
#include <atomic>

namespace {

// Several threads can mark the same chunk at once, which would be a data race with a plain write.
// All store 1, so their order doesn't matter.
void Mark(uint8_t& flag) { std::atomic_ref(flag).store(1, std::memory_order_relaxed); }

// Calls visit(chunk) for each chunk that has the sample; up to eight share one.
template <class Visit>
void ForEachChunkWith(const TerrainField& field, Vector3Int voxel, Visit&& visit) {
    int cells = field.numPointsPerAxis - 1;
    Vector3Int last{std::min(voxel.x / cells, field.numChunks.x - 1),
                    std::min(voxel.y / cells, field.numChunks.y - 1),
                    std::min(voxel.z / cells, field.numChunks.z - 1)};
    // With 16 cells per chunk, sample 16 lies on a common face: 15 / 16 = 0 and 16 / 16 = 1, so
    // both chunks are visited. Sample 17 gives 1 both times.
    Vector3Int first{std::max(voxel.x - 1, 0) / cells, std::max(voxel.y - 1, 0) / cells,
                     std::max(voxel.z - 1, 0) / cells};
    for (int y = first.y; y <= last.y; ++y)
        for (int x = first.x; x <= last.x; ++x)
            for (int z = first.z; z <= last.z; ++z) visit(field.ChunkIndex({x, y, z}));
}

Vector3Int Clamped(const TerrainField& field, Vector3Int v) {
    return {std::clamp(v.x, 0, field.textureSize.x - 1), std::clamp(v.y, 0, field.textureSize.y - 1),
            std::clamp(v.z, 0, field.textureSize.z - 1)};
}

Vector3Int Cube(int reach) { return {reach, reach, reach}; }
}

// A positive weight digs, a negative one fills, and its size up to 1 is the share of the way that
// one blow covers. Only removed flesh is counted in the result.
TerrainRemoval ApplyBrush(TerrainField& field, const TerrainBrush& brush,
                          std::vector<uint8_t>& changedChunks) {
    TerrainRemoval removed;
    float rate = Clamp01(Abs(brush.weight));
    float voxel = field.MeanVoxel();
    bool digs = brush.weight > 0;
    // The limit keeps a huge radius within the range of int, and the two extra samples cover the
    // rim outside the radius and the rounding of the centre. A brush with a shape is bounded by
    // this box too, so its radius must reach around the whole shape.
    int reach = CeilToInt(Min(brush.radius / voxel, 1000)) + 2;
    Vector3Int centre = field.LocalToVoxel(brush.point);
    Vector3Int min = Clamped(field, centre - Cube(reach)), max = Clamped(field, centre + Cube(reach));

    // A sample counts as solid by the share of its voxel below the surface.
    float perVoxel = 1 / (field.slope * voxel);
    // At the surface the share is 0.5; half a voxel deeper it is 1, and half a voxel outside it is
    // 0.
    auto solid = [&](float density) { return Clamp01(0.5f - (density - field.isoLevel) * perVoxel); };

    RunKernel(
        [&](Vector3Int v) {
            size_t i = field.Index(v);
            if (!(brush.allowedTypeMask >> field.types[i] & 1)) return;
            Vector3 p = field.VoxelToLocal(v);
            float inside = brush.shape.empty() ? brush.radius - Distance(p, brush.point)
                                               : -DepositCarveShape::Distance(brush.shape, p);
            // The rim of one voxel outside is still changed, because the surface is placed by the
            // densities on both sides of it.
            if (inside <= -voxel) return;

            // The fresh surface runs where `inside` is 0. Samples that are already beyond it stay.
            float old = field.density[i], cut = inside * brush.carveGradient;
            // With a gradient of 0.25 and an isoLevel of 0, a sample 0.2 m inside the brush aims
            // for 0.05 when digging and -0.05 when filling. Deeper ones stop at the limit.
            float target = TerrainField::Snap((digs ? cut : -cut) + field.isoLevel);
            // Digging never lowers a density and filling never raises one. Filling also leaves out
            // the box's faces, which must stay air.
            if (digs ? target <= old : target >= old || field.IsOnFace(v)) return;
            float density = TerrainField::Snap(old + (target - old) * rate);
            // A weak blow can round to no change at all; then the chunks needn't be marked.
            if (density == old) return;
            field.density[i] = density;
            ForEachChunkWith(field, v, [&](int chunk) { Mark(changedChunks[size_t(chunk)]); });

            // Whole thousandths add up to the same sum in whatever order the threads finish,
            // unlike floats. A sample that goes from half a voxel deep to just at the surface
            // counts 500.
            int taken = RoundToInt((solid(old) - solid(density)) * 1000);
            if (taken <= 0) return;
            AddTo(removed.perType[field.types[i] & 7], taken);
            AddTo(removed.perBand[field.bands[i] & 7], taken);
        },
        min, max - min + Cube(1));
    return removed;
}

// Solid samples between min and max, both included, turn to air if fewer than minSolidNeighbors of
// their six neighbours are solid. Each pass exposes new ones: with 2, a spike one sample wide
// loses its tip in every pass.
void Erode(TerrainField& field, Vector3Int min, Vector3Int max, int minSolidNeighbors, int iterations,
           std::vector<uint8_t>& changedChunks) {
    // The samples on the box's faces are air, so all others have six neighbours.
    Vector3Int size = field.textureSize;
    min = {std::max(min.x, 1), std::max(min.y, 1), std::max(min.z, 1)};
    max = {std::min(max.x, size.x - 2), std::min(max.y, size.y - 2), std::min(max.z, size.z - 2)};
    // No sample can have fewer than 0 solid neighbours, so a minimum below 1 would never remove
    // anything.
    if (minSolidNeighbors < 1 || min.x > max.x || min.y > max.y || min.z > max.z) return;
    Vector3Int region = max - min + Cube(1);
    // Distances in memory to the next sample along y and z, so that neighbours can be read
    // straight from a pointer. This works only off the faces, hence the narrower box above.
    ptrdiff_t row = size.x, layer = ptrdiff_t(size.x) * size.y;

    std::vector<uint8_t> loose(size_t(region.x) * size_t(region.y) * size_t(region.z));
    auto place = [&](Vector3Int v) {
        Vector3Int at = v - min;
        return size_t(at.x) + size_t(region.x) * (size_t(at.y) + size_t(region.y) * size_t(at.z));
    };
    for (int pass = 0; pass < iterations; ++pass) {
        // All are judged before any is removed.
        std::atomic<bool> any = false;
        // Removing samples right away would change the counts of their neighbours, and the result
        // would depend on how the threads run.
        RunKernel(
            [&](Vector3Int v) {
                const float* at = &field.density[field.Index(v)];
                uint8_t& isLoose = loose[place(v)];
                // Clears the mark of the previous pass.
                isLoose = false;
                if (*at >= field.isoLevel) return;
                int solid = 0;
                for (ptrdiff_t away : {ptrdiff_t(1), row, layer})
                    solid += (at[away] < field.isoLevel) + (at[-away] < field.isoLevel);
                if (solid >= minSolidNeighbors) return;
                isLoose = true;
                any.store(true, std::memory_order_relaxed);
            },
            min, region);
        // Nothing was loose, so further passes would find nothing either.
        if (!any) return;
        RunKernel(
            [&](Vector3Int v) {
                if (!loose[place(v)]) return;
                field.density[field.Index(v)] = TerrainField::Limit;
                ForEachChunkWith(field, v, [&](int chunk) { Mark(changedChunks[size_t(chunk)]); });
            },
            min, region);
    }
}

namespace {

// Whether the sample used to be flesh and is open now
bool IsDug(const TerrainField& field, size_t i) {
    return !field.IsSolid(i) && field.virgin[i] < field.isoLevel;
}

// The density that each dug sample should have, based on its distance from the nearest flesh. Its actual density only
// reflects that close to a fresh cut, and where cuts overlapped, it is low even far from any wall.
std::vector<float> MeasureOpen(const TerrainField& field, const TerrainHeal& heal, Vector3Int min,
                               Vector3Int region) {
    // Real depths are never negative, so this can't be mistaken for one.
    constexpr float Deep = -1;
    std::vector<float> below(field.SampleCount(), Deep); // depth below the surface, for solid samples next to air
    std::vector<float> measured(field.SampleCount(), TerrainField::Limit);
    // How far from a wall the distance matters, in metres. When healing by amount, it is where the
    // density would reach maxAirDensity.
    float farthest = heal.growth > 0 ? heal.growth : heal.maxAirDensity / heal.carveGradient;
    // At most 3 samples, since the search covers a cube around each dug sample: 7 * 7 * 7 = 343
    // places.
    int reach = std::clamp(CeilToInt(farthest / field.MeanVoxel()) + 1, 1, 3);
    // Wider than the healed box, because flesh just outside it also counts as a wall.
    Vector3Int from = Clamped(field, min - Cube(reach)), to = Clamped(field, min + region + Cube(reach - 1));
    RunKernel(
        [&](Vector3Int v) {
            size_t i = field.Index(v);
            if (!field.IsSolid(i) || field.IsOnFace(v)) return;
            for (Vector3Int step :
                 {Vector3Int{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}) {
                size_t next = field.Index(v + step);
                if (field.IsSolid(next)) continue;
                // Where the density crosses the isoLevel between the two: from -0.03 to 0.05
                // around 0, it is at 0.03 / 0.08 = 0.375 of the way. The divisor is above 0, since
                // one sample is solid and the other is not.
                float share = (field.isoLevel - field.density[i]) / (field.density[next] - field.density[i]);
                float away = share * Distance(field.VoxelToLocal(v), field.VoxelToLocal(v + step));
                below[i] = below[i] == Deep ? away : Min(below[i], away);
            }
        },
        from, to - from + Cube(1));

    // Needs all depths from the kernel above, since a wall near one sample can be found from any
    // side.
    RunKernel(
        [&](Vector3Int v) {
            size_t i = field.Index(v);
            if (!IsDug(field, i)) return;
            Vector3 p = field.VoxelToLocal(v);
            if (heal.radius > 0 && Distance(p, heal.centre) > heal.radius) return;
            Vector3Int first = Clamped(field, v - Cube(reach)), last = Clamped(field, v + Cube(reach));
            for (int z = first.z; z <= last.z; ++z) {
                for (int y = first.y; y <= last.y; ++y) {
                    for (int x = first.x; x <= last.x; ++x) {
                        float depth = below[field.Index({x, y, z})];
                        if (depth == Deep) continue;
                        // The distance to the solid sample, less the part that lies in flesh. A
                        // sample 0.3 m away from one that is 0.1 m deep is 0.2 m from the wall,
                        // which makes a density of 0.05 above the isoLevel with a gradient of
                        // 0.25.
                        float away = Distance(p, field.VoxelToLocal({x, y, z})) - depth;
                        measured[i] = Min(measured[i], away * heal.carveGradient + field.isoLevel);
                    }
                }
            }
        },
        min, region);
    return measured;
}
}

void Heal(TerrainField& field, const TerrainHeal& heal, std::span<const int> chunks) {
    if (chunks.empty()) return;

    // Chunks share samples, but each sample heals once, so they are marked first.
    std::vector<uint8_t> heals(field.SampleCount());
    // Starts out inverted, so that the first chunk sets both corners.
    Vector3Int min = field.textureSize, max;
    int points = field.numPointsPerAxis;
    for (int chunk : chunks) {
        Vector3Int first = field.ChunkOrigin(chunk), last = first + Cube(points - 1);
        min = {std::min(min.x, first.x), std::min(min.y, first.y), std::min(min.z, first.z)};
        max = {std::max(max.x, last.x), std::max(max.y, last.y), std::max(max.z, last.z)};
        for (int z = 0; z < points; ++z)
            for (int y = 0; y < points; ++y)
                std::fill_n(&heals[field.Index(first + Vector3Int{0, y, z})], points, uint8_t(1));
    }
    Vector3Int region = max - min + Cube(1);
    // Must come before the kernel below, which overwrites the densities that the distances are
    // measured from.
    std::vector<float> measured = MeasureOpen(field, heal, min, region);

    RunKernel(
        [&](Vector3Int v) {
            size_t i = field.Index(v);
            float old = field.density[i], virgin = field.virgin[i];
            // A sample outside the given chunks can be in the box around them, so the box alone
            // isn't enough.
            if (!heals[i] || old == virgin || !(heal.healMask >> field.types[i] & 1)) return;
            Vector3 p = field.VoxelToLocal(v);
            if (heal.radius > 0 && Distance(p, heal.centre) > heal.radius) return;

            // Walls grow inwards: open samples become flesh only near existing flesh. When healing by amount,
            // each heal brings a sample at least one step closer.
            float density = virgin, from = IsDug(field, i) ? measured[i] : old;
            if (heal.growth > 0) {
                // With a growth of 0.04 m and a gradient of 0.25, densities fall by 0.01, so a
                // sample 0.03 m from the wall goes from 0.0075 to -0.0025 and becomes flesh.
                // Samples denser than the untouched egg return to it at once.
                if (old > virgin) density = Max(virgin, from - heal.growth * heal.carveGradient);
            } else {
                // The cap sets how far a sample in the open can be from its untouched value before
                // the amount is applied.
                if (old > virgin) from = Max(virgin, Min(from, heal.maxAirDensity));
                float rest = (from - virgin) * (1 - heal.amount);
                if (Abs(rest) <= heal.snapEpsilon) rest = 0;
                // The remainder is cut off, not rounded: of 5 steps, an amount of 0.1 leaves 4.5,
                // so 4, and a last single step leaves 0.9, so 0. Rounding to the nearest would
                // leave that step there forever.
                density = virgin + float(ToInt(rest / TerrainField::Step)) * TerrainField::Step;
            }
            // The measured distance can be above the actual density where cuts overlapped, and
            // healing mustn't open a sample further.
            if (old > virgin) density = Min(density, old);

            // Keeps open what must stay open, as far as it was.
            auto keepOpen = [&](float inside) {
                // Inside the protected shape, this bound is above the isoLevel and keeps air as
                // air. Outside, it falls below it and lets flesh return. Taking the smaller of it
                // and the old density means that protection never digs.
                density = Max(density, Min(old, inside * heal.carveGradient + field.isoLevel));
            };
            // The band widens each sphere, so that the flesh stops a little way off.
            for (Vector4 sphere : heal.protect)
                keepOpen(sphere.w + heal.protectBand - Distance(p, sphere.Xyz()));
            if (!heal.pockets.empty()) keepOpen(-DepositCarveShape::Distance(heal.pockets, p));
            field.density[i] = TerrainField::Snap(density);
        },
        min, region);
}
