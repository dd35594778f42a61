/*
 * Looks for dug pockets in the egg's flesh in which a ball can rest, and ranks them. Find passes
 * the samples through ever costlier tests: dug air, a way to the open, contact with flesh, then
 * the shape of the surroundings at several scales. The survivors are sorted, thinned out and
 * measured for the ball that fits. The finder works in samples and the egg's own units;
 * EggTerrain::FindRecesses runs it in the background and converts the spots to world space before
 * handing them over.
 */
#include "game/terrain/queries/EggRecessFinder.h"

#include "engine/jobs/Job.h"
#include "engine/math/ForEachCell.h"
#include "engine/objects/GameObject.h"
#include "game/terrain/EggTerrain.h"

#include <algorithm>
#include <fmt/format.h>

DESCRIBE_RECORD(EggRecessQuery, fitRadiusRange, fitProbeSteps, neighbourhood, occlusionRange, minMouthFocus,
                minClearance, minDugFraction, maxProtrusion, minSeparation, maxSpots, requireOpenAir,
                surfaceMode)

namespace {
constexpr Vector3Int Steps[] = {{-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}};
constexpr float MaxBallSamples = 256; // larger balls are sampled more coarsely

// Puts the ends in order, so a query with a range of (0.6, 0.2) works like one with (0.2, 0.6).
struct Range {
    float low, high;
    explicit Range(Vector2 ends) : low(Min(ends.x, ends.y)), high(Max(ends.x, ends.y)) {}
};
}

// Each number counts what was left after that stage, in the order in which Find applies them, so
// the first sharp drop shows which setting rejects the most.
std::string EggRecessStats::ToString() const {
    return fmt::format(
        "scales {} | dug {} > open {} > seated {} > occ {} > focus {} > dug% {} > clear {} > sep {} > "
        "fit {}",
        probeScales, dugAir, openAir, seated, occlusion, focus, dugFraction, clearance, separated, fitted);
}

// The outer samples lie on the faces of the bounds, so n samples have n - 1 gaps: 5 samples across
// 2 units are 0.5 apart. The lower limit of 1 avoids a division by zero on an axis with a single
// sample.
EggRecessFinder::EggRecessFinder(std::span<const float> density, std::span<const float> virgin,
                                 Vector3Int size, Vector3 boundsSize, float isoLevel,
                                 const EggRecessQuery& query)
    : _density(density), _virgin(virgin), _size(size),
      _spacing(boundsSize.x / float(std::max(size.x - 1, 1)), boundsSize.y / float(std::max(size.y - 1, 1)),
               boundsSize.z / float(std::max(size.z - 1, 1))),
      _isoLevel(isoLevel), _query(query) {}

bool EggRecessFinder::Contains(Vector3Int at) const {
    return at.x >= 0 && at.y >= 0 && at.z >= 0 && at.x < _size.x && at.y < _size.y && at.z < _size.z;
}

size_t EggRecessFinder::Index(Vector3Int at) const {
    return size_t(at.x) + size_t(_size.x) * (size_t(at.y) + size_t(_size.y) * size_t(at.z));
}

// `distance` is in the egg's units and is turned into samples on each axis separately, because the
// spacings may differ: 1 unit along x with a spacing of 0.25 is 4 samples.
Vector3Int EggRecessFinder::Along(Vector3Int from, Vector3 way, float distance) const {
    return {RoundToInt(float(from.x) + way.x / _spacing.x * distance),
            RoundToInt(float(from.y) + way.y / _spacing.y * distance),
            RoundToInt(float(from.z) + way.z / _spacing.z * distance)};
}

std::vector<EggRecessSpot> EggRecessFinder::Find(EggRecessStats& stats) {
    stats = {};
    if (_size.x < 1 || _size.y < 1 || _size.z < 1 || SmallestSpacing() <= 0) return {};
    size_t count = size_t(_size.x) * size_t(_size.y) * size_t(_size.z);
    if (_density.size() < count || _virgin.size() < count) return {};
    BuildScales();
    stats.probeScales = int(_scales.size());

    std::vector<bool> open = _query.requireOpenAir ? FloodOpenAir() : std::vector<bool>(count, true);
    std::vector<EggRecessSpot> spots;
    ForEachCell({0, 0, 0}, _size - Vector3Int{1, 1, 1}, [&](Vector3Int at) {
        // Dug means air now, but solid in the untouched flesh.
        if (!IsAir(at) || !WasSolid(at)) return;
        ++stats.dugAir;
        if (!open[Index(at)]) return;
        ++stats.openAir;
        if (!TouchesFlesh(at)) return;
        ++stats.seated;
        EggRecessSpot spot;
        Stage farthest = Occlusion;
        // Stops at the first scale that passes; otherwise it keeps the farthest stage reached at
        // any scale. This and the counts below need the stages to be declared in the order in
        // which Probe tests them.
        for (const Scale& scale : _scales)
            if ((farthest = std::max(farthest, Probe(at, scale, spot))) == Passed) break;
        // A sample that got as far as DugFraction counts for occlusion and focus, but not for
        // dugFraction or what follows.
        stats.occlusion += farthest > Occlusion;
        stats.focus += farthest > Focus;
        stats.dugFraction += farthest > DugFraction;
        stats.clearance += farthest > Clearance;
        if (farthest == Passed) spots.push_back(spot);
    });

    // Stable, so that spots with equal scores keep their grid order and the same egg gives the
    // same answer.
    std::stable_sort(spots.begin(), spots.end(),
                     [](const auto& a, const auto& b) { return a.score > b.score; });
    // Three times as many as wanted are kept, since the measurement below may reject some: for 4
    // spots, up to 12 are measured. With maxSpots at 0 there is no limit.
    spots = Separate(spots, 3 * _query.maxSpots);
    stats.separated = int(spots.size());
    std::erase_if(spots, [this](EggRecessSpot& spot) { return !MeasureFit(spot); });
    // These are already far enough apart, so this only cuts the list to its final length.
    spots = Separate(spots, _query.maxSpots);
    stats.fitted = int(spots.size());
    return spots;
}

// Where to look

void EggRecessFinder::BuildScales() {
    Range radii(_query.fitRadiusRange);
    int steps = std::max(_query.fitProbeSteps, 1);
    // The smallest pocket whose surrounding ball still reaches two samples out. With a spacing of
    // 0.1 and a neighbourhood of 2 that is a radius of 0.1, as its ball has a radius of 0.2.
    float around = Max(_query.neighbourhood, 1.05f), resolvable = SmallestSpacing() * 2 / around;
    float low = radii.low < resolvable ? resolvable : Min(radii.low, radii.high);
    _scales.clear();
    // Starts from the high end of the range, so that Find prefers the larger scale: radii from 0.2
    // to 0.6 in 3 steps are tried as 0.6, 0.4, 0.2. A single step uses the high end alone.
    for (int k = steps - 1; k >= 0; --k) {
        float radius = steps == 1 ? radii.high : LerpUnclamped(low, radii.high, float(k) / float(steps - 1));
        if (Scale ball = BuildBall(radius, around * radius); !ball.offsets.empty()) _scales.push_back(ball);
    }
}

EggRecessFinder::Scale EggRecessFinder::BuildBall(float pocketRadius, float radius) const {
    Scale ball{pocketRadius, {}, {}};
    Vector3Int half{std::max(1, CeilToInt(radius / _spacing.x)), std::max(1, CeilToInt(radius / _spacing.y)),
                    std::max(1, CeilToInt(radius / _spacing.z))};
    // The ball's volume divided by that of one cell estimates its samples. A stride of s leaves
    // about one in s cubed, hence the cube root: 2000 samples are 7.8 times too many, which gives
    // a stride of 2.
    float samples = 4.0f / 3 * Pi * radius * radius * radius / (_spacing.x * _spacing.y * _spacing.z);
    int stride = std::max(1, CeilToInt(Pow(Max(samples / MaxBallSamples, 0), 1.0f / 3)));
    ForEachCell(Vector3Int{} - half, half, stride, [&](Vector3Int offset) {
        Vector3 way(float(offset.x) * _spacing.x, float(offset.y) * _spacing.y, float(offset.z) * _spacing.z);
        // The centre has no direction, and the corners of the box lie outside the ball.
        if (offset == Vector3Int{} || way.Length() > radius) return;
        ball.offsets.push_back(offset);
        ball.directions.push_back(way.Normalized());
    });
    return ball;
}

// All the air with a way out of the egg
std::vector<bool> EggRecessFinder::FloodOpenAir() const {
    std::vector<bool> open(_density.size());
    std::vector<Vector3Int> queue;
    // Marks a sample before queueing it, so none is queued twice. The flood starts from all the
    // air on the grid's faces and spreads through the six neighbours; enclosed cavities stay
    // unmarked.
    auto offer = [&](Vector3Int at) {
        if (!Contains(at) || open[Index(at)] || !IsAir(at)) return;
        open[Index(at)] = true;
        queue.push_back(at);
    };
    Vector3Int last = _size - Vector3Int{1, 1, 1};
    ForEachCell({0, 0, 0}, last, [&](Vector3Int at) {
        if (at.x == 0 || at.y == 0 || at.z == 0 || at.x == last.x || at.y == last.y || at.z == last.z)
            offer(at);
    });
    for (size_t next = 0; next < queue.size(); ++next)
        for (Vector3Int step : Steps) offer(queue[next] + step);
    return open;
}

bool EggRecessFinder::TouchesFlesh(Vector3Int at) const {
    return std::any_of(std::begin(Steps), std::end(Steps),
                       [&](Vector3Int step) { return !IsAir(at + step); });
}

// What is there

EggRecessFinder::Stage EggRecessFinder::Probe(Vector3Int at, const Scale& scale, EggRecessSpot& spot) const {
    int air = 0, dug = 0;
    Vector3 sum;
    for (size_t i = 0; i < scale.offsets.size(); ++i) {
        Vector3Int sample = at + scale.offsets[i];
        if (!IsAir(sample)) continue;
        ++air;
        dug += WasSolid(sample);
        sum += scale.directions[i];
    }
    if (air == 0) return Occlusion;
    Range accepted(_query.occlusionRange);
    float occlusion = 1 - float(air) / float(scale.offsets.size());
    float focus = sum.Length() / float(air), dugFraction = float(dug) / float(air);
    // In surface mode the shape doesn't matter and only the clearance can still reject the sample.
    if (!_query.surfaceMode) {
        if (occlusion < accepted.low || occlusion > accepted.high) return Occlusion;
        if (focus < _query.minMouthFocus) return Focus;
        if (dugFraction < _query.minDugFraction) return DugFraction;
    }
    Vector3 outward = sum.Normalized();
    if (!HasClearance(at, outward)) return Clearance;

    // The best place is neither a dent nor a slit.
    float middling = 1 - Abs(2 * Clamp01(InverseLerp(accepted.low, accepted.high, occlusion)) - 1);
    // With occlusion accepted from 0.5 to 0.9, `middling` is 1 at 0.7, 0.5 at 0.8 and 0 at either
    // end. The fit radius is provisional until MeasureFit, and the position is filled in by
    // FindRecesses.
    spot = {.voxel = at,
            .position = {},
            .outward = outward,
            .fitRadius = scale.radius,
            .pocketScale = scale.radius,
            .occlusion = occlusion,
            .focus = focus,
            .dugFraction = dugFraction,
            .score = focus * (_query.surfaceMode ? 1 : middling)};
    return Passed;
}

bool EggRecessFinder::HasClearance(Vector3Int at, Vector3 outward) const {
    if (_query.minClearance <= 0) return true;
    // The last probe is pulled back to the exact clearance: 0.5 in steps of 0.2 is tested at 0.2,
    // 0.4 and 0.5.
    int count = CeilToInt(_query.minClearance / ProbeStep());
    for (int i = 1; i <= count; ++i)
        if (!IsAir(Along(at, outward, Min(float(i) * ProbeStep(), _query.minClearance)))) return false;
    return true;
}

// The best of those that are too close together
std::vector<EggRecessSpot> EggRecessFinder::Separate(const std::vector<EggRecessSpot>& sorted,
                                                     int most) const {
    // Needs the best spots first: each is kept unless a better one already kept is too near. The
    // order is preserved.
    std::vector<EggRecessSpot> kept;
    for (const EggRecessSpot& spot : sorted) {
        if (most > 0 && kept.size() >= size_t(most)) break;
        bool isNear = std::any_of(kept.begin(), kept.end(), [&](const EggRecessSpot& other) {
            Vector3Int apart = spot.voxel - other.voxel;
            Vector3 way(float(apart.x) * _spacing.x, float(apart.y) * _spacing.y,
                        float(apart.z) * _spacing.z);
            return way.Length() < _query.minSeparation;
        });
        if (!isNear) kept.push_back(spot);
    }
    return kept;
}

// The ball that fits there

bool EggRecessFinder::MeasureFit(EggRecessSpot& spot) const {
    Range radii(_query.fitRadiusRange);
    float least = Max(radii.low, 0.001f), most = Max(radii.high, least);
    // A ball resting on the bottom rises by its diameter, which may exceed the former flesh by
    // maxProtrusion at most: a cover of 0.5 and a protrusion of 0.1 allow a radius of 0.3. Cover
    // beyond twice the largest radius makes no difference, so the search ends there.
    float cap = Min(most, (VirginCover(spot, 2 * most) + _query.maxProtrusion) / 2);
    spot.fitRadius = cap < least ? 0 : LargestFittingSphere(spot, least, cap);
    return spot.fitRadius > 0;
}

// How much flesh there was above the pocket's bottom
float EggRecessFinder::VirginCover(const EggRecessSpot& spot, float farthest) const {
    for (float distance = 0; distance <= farthest; distance += ProbeStep())
        if (!WasSolid(Along(spot.voxel, spot.outward, distance))) return distance;
    return farthest;
}

float EggRecessFinder::LargestFittingSphere(const EggRecessSpot& spot, float least, float most) const {
    if (!SphereIsClear(spot, least)) return 0;
    if (SphereIsClear(spot, most)) return most;
    // `least` always fits and `most` never does. Halving works because balls resting on the same
    // spot lie inside one another, so whatever blocks a small one blocks the larger ones too.
    // Eight rounds narrow a range of 0.8 to about 0.003.
    for (int i = 0; i < 8; ++i) {
        float middle = (least + most) / 2;
        (SphereIsClear(spot, middle) ? least : most) = middle;
    }
    return least;
}

// It rests on the spot.
bool EggRecessFinder::SphereIsClear(const EggRecessSpot& spot, float radius) const {
    // Relative to the spot, one radius outward, so that the ball's surface passes through the
    // spot. This needs `outward` to have a length of 1.
    Vector3 centre = spot.outward * radius;
    auto first = [&](int axis) { return FloorToInt((centre[axis] - radius) / _spacing[axis]); };
    auto last = [&](int axis) { return CeilToInt((centre[axis] + radius) / _spacing[axis]); };
    for (int z = first(2); z <= last(2); ++z)
        for (int y = first(1); y <= last(1); ++y)
            for (int x = first(0); x <= last(0); ++x) {
                Vector3 place(float(x) * _spacing.x, float(y) * _spacing.y, float(z) * _spacing.z);
                if (Distance(place, centre) <= radius && !IsAir(spot.voxel + Vector3Int{x, y, z}))
                    return false;
            }
    return true;
}

// EggTerrain's part

void EggTerrain::FindRecesses(const Component& owner, const EggRecessQuery& query,
                              Recesses onComplete) const {
    if (!_initialized) return onComplete(nullptr, {});
    struct Found {
        std::vector<EggRecessSpot> spots;
        EggRecessStats stats;
    };
    // The search carries its own inputs and doesn't refer to the terrain, which may be gone before
    // the search ends.
    auto search = [density = _field.density, virgin = _field.virgin, size = _field.textureSize,
                   bounds = _field.boundsSize, isoLevel = _isoLevel, query] {
        Found found;
        found.spots = EggRecessFinder(density, virgin, size, bounds, isoLevel, query).Find(found.stats);
        return found;
    };
    RunInBackground(
        owner, std::move(search),
        [terrain = Ref<const EggTerrain>(this), onComplete = std::move(onComplete)](Found* found) {
            // A failed search and a vanished terrain are both reported as null, which differs from
            // an empty list: that means there are no pockets.
            if (!found || !terrain) return onComplete(nullptr, {});
            for (EggRecessSpot& spot : found->spots) {
                const Transform& egg = terrain->transform;
                spot.position = egg.ToWorldPoint(terrain->_field.VoxelToLocal(spot.voxel));
                // Must come before `outward` is converted, as it needs the egg's own direction to
                // pick up the scale along it: at double scale 0.3 becomes 0.6. `pocketScale` stays
                // in the egg's units.
                spot.fitRadius = egg.ToWorldVector(spot.outward * spot.fitRadius).Length();
                spot.outward = egg.ToWorldDirection(spot.outward).Normalized();
            }
            onComplete(&found->spots, found->stats);
        });
}
