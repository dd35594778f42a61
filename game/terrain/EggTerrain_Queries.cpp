/*
 * Answers questions about the terrain: its densities, what is solid, and which type lies where.
 * World positions are converted to local space before they are looked up. The two Request methods
 * deliver through a callback, by way of ReadBack, and pass null at once if the terrain isn't
 * initialized. The others return their answer directly.
 */
#include "engine/jobs/Answers.h"
#include "engine/jobs/Kernel.h"
#include "engine/objects/GameObject.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainMesher.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>

void EggTerrain::RequestDensityReadback(
    std::function<void(std::vector<float>*, Vector3Int)> onComplete) const {
    if (!onComplete) return;
    if (!_initialized) return onComplete(nullptr, _field.textureSize);
    ReadBack(*this, _field.density,
             [size = _field.textureSize, onComplete = std::move(onComplete)](std::vector<float>* density) {
                 onComplete(density, size);
             });
}

// Looks up the sample nearest to the point in a field that the caller holds, such as one from
// RequestDensityReadback. An empty or flat field counts as not solid.
bool EggTerrain::IsSolidAt(Vector3 worldPoint, std::span<const float> field, Vector3Int size) const {
    if (field.empty() || size.x <= 1 || size.y <= 1 || size.z <= 1) return false;
    Vector3 local = transform.ToLocalPoint(worldPoint);
    size_t index = 0;
    // Goes from z to x, so that x varies fastest in the index. A local 0 with 5 samples gives (0 +
    // 0.5) * 4 = 2, the middle one. Points outside are clamped to the border samples.
    for (auto [at, whole, count] : {std::tuple(local.z, _field.boundsSize.z, size.z),
                                    {local.y, _field.boundsSize.y, size.y},
                                    {local.x, _field.boundsSize.x, size.x}})
        index = index * size_t(count) +
                size_t(Clamp(RoundToInt((at / whole + 0.5f) * float(count - 1)), 0, count - 1));
    return index < field.size() && field[index] < _isoLevel;
}

void EggTerrain::RequestTypeCounts(Vector3 worldCentre, Vector3 worldAxis, float worldRadius,
                                   float halfAngleDegrees,
                                   std::function<void(std::vector<int>*)> onComplete) const {
    if (!onComplete) return;
    if (!_initialized) return onComplete(nullptr);

    Vector3 centre = transform.ToLocalPoint(worldCentre);
    Vector3 axis = transform.ToLocalVector(worldAxis).Normalized();
    float radius = worldRadius / Max(transform.WorldScale().x, 1e-4f);
    // Staying below 90 degrees keeps the cosine positive, so nothing behind the centre is counted.
    float cosine = Cos(Clamp(halfAngleDegrees, 0.0f, 89.0f) * DegToRad);
    Vector3 reach = Vector3::One() * radius;
    Vector3Int min = _field.LocalToVoxel(centre - reach), max = _field.LocalToVoxel(centre + reach);

    int counts[8] = {};
    RunKernel(
        [&](Vector3Int v) {
            size_t i = _field.Index(v);
            Vector3 away = _field.VoxelToLocal(v) - centre;
            float distance = away.Length();
            // Multiplying by the distance instead of dividing by it also works at the centre
            // itself, where both sides are 0.
            if (_field.IsSolid(i) && distance <= radius && Dot(away, axis) >= cosine * distance)
                AddTo(counts[_field.types[i] & 7], 1);
        },
        min, max - min + Vector3Int{1, 1, 1});
    // The result has one entry per type, or a single one without a registry. There are eight
    // counters, so the registry must not have more types than that.
    int types = _typeRegistry ? std::max(_typeRegistry->TypeCount(), 1) : 1;
    ReadBack(*this, std::vector<int>(counts, counts + types), std::move(onComplete));
}

// Works from the shape and the registry's rules, not from the field, so digging doesn't change the
// answer.
int EggTerrain::GetTerrainTypeAt(Vector3 worldPoint) const {
    if (!_typeRegistry || _typeRegistry->TypeCount() < 2) return 0;
    Vector3 p = transform.ToLocalPoint(worldPoint);
    return _typeRegistry->CPUTerrainType(_shape.Depth(p), _shape.Height(p), p, _shape);
}

int EggTerrain::VisibleTypeAt(Vector3 worldPoint) const {
    // A negative type means that the field has no answer here, and then the rules decide.
    int type = _initialized ? VisibleType(_field, transform.ToLocalPoint(worldPoint)) : -1;
    return type >= 0 ? type : GetTerrainTypeAt(worldPoint);
}
