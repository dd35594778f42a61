#include "engine/base/Log.h"
#include "engine/jobs/Answers.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/terrain/DepositCarveShape.h"
#include "game/terrain/EggContents.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainKernels.h"
#include "game/terrain/TerrainSurface.h"

#include <algorithm>
#include <chrono>

namespace {
PeerLocal<Event<Vector3, float>> s_dug;
}

Event<Vector3, float>& EggTerrain::Dug() { return *s_dug; }

float EggTerrain::CarveGradient() const {
    return _carveSharpness / Max(_eggMesh ? _shape.radius : 1, 0.001f);
}

void EggTerrain::ApplyTerraform(Vector3 localPoint, float weight, float radius, uint8_t allowedTypeMask,
                                Removed onRemoved) {
    Edit(localPoint, weight, radius, allowedTypeMask, {}, std::move(onRemoved));
}

void EggTerrain::Terraform(Vector3 worldPoint, float weight, float radius, uint8_t allowedTypeMask) {
    ApplyTerraform(transform.ToLocalPoint(worldPoint), weight, radius, allowedTypeMask);
}

void EggTerrain::ApplyShapeCarve(const std::vector<CarvePrimitive>& shape, float weight,
                                 uint8_t allowedTypeMask, Removed onRemoved) {
    if (shape.empty()) return;
    auto sphere = DepositCarveShape::BoundingSphere(shape);
    Edit(sphere.centre, weight, sphere.radius, allowedTypeMask,
         std::span(shape).first(std::min(shape.size(), DepositCarveShape::MaxPrimitives)),
         std::move(onRemoved));
}

void EggTerrain::Edit(Vector3 point, float weight, float radius, uint8_t mask,
                      std::span<const CarvePrimitive> shape, Removed onRemoved) {
    if (!_surface || !IsFinite(point) || !IsFinite(weight) || !(radius >= 0)) return;
    auto start = std::chrono::steady_clock::now();
    if (!_isReplaying) {
        ++_operationCount;
        Dug().Raise(transform.ToWorldPoint(point), radius);
    }
    MarkDensityChanged();

    // Cut, then remove the crumbs that the brush left behind.
    std::vector<uint8_t> changed(size_t(_field.ChunkCount()));
    TerrainRemoval removed = ApplyBrush(_field,
                                        {.point = point,
                                         .weight = weight * _digStrengthToRate,
                                         .radius = radius,
                                         .shape = shape,
                                         .allowedTypeMask = mask,
                                         .carveGradient = CarveGradient()},
                                        changed);
    float voxel = _field.MeanVoxel();
    int reach = CeilToInt(Min(radius / voxel, 1000));
    Vector3Int centre = _field.LocalToVoxel(point),
               around{reach + _erodePadding, reach + _erodePadding, reach + _erodePadding};
    Erode(_field, centre - around, centre + around, _minSolidNeighbors, _erodeIterations, changed);

    // The chunks that the brush reached, and those that crumbled beyond it
    float reached = voxel * float(reach + 1);
    int touched = 0;
    for (int chunk = 0; chunk < _field.ChunkCount(); ++chunk) {
        if (!changed[size_t(chunk)] && !_surface->IsNear(chunk, point, reached)) continue;
        _surface->SetModified(chunk, true);
        _surface->BuildLater(chunk);
        ++touched;
    }
    if (_debugTimings) {
        std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
        LogInfo("[EggTerrain] Terraform: {:.2f}ms total, chunks {}", taken.count(), touched);
    }

    if (onRemoved) {
        ExpectAnswer(this, nullptr, [this, removed, onRemoved = std::move(onRemoved)] {
            float total = 0;
            for (size_t i = 0; i < 8; ++i) {
                total += _lastRemovedPerType[i] = float(removed.perType[i]) / 1000;
                _lastOpenedPerBand[i] = float(removed.perBand[i]) / 1000;
            }
            _lastRemovedVoxels = total;
            _lastRemovedDominantType =
                int(std::max_element(_lastRemovedPerType.begin(), _lastRemovedPerType.end()) -
                    _lastRemovedPerType.begin());
            onRemoved(_lastRemovedVoxels, _lastRemovedDominantType);
        });
    }
    if (_isReplaying) return;
    if (_depositManager) _depositManager->OnTerraformApplied(point, radius, false);
    if (ResourcePickupManager* pickups = ResourcePickupManager::Instance())
        pickups->UnsupportPickupsNear(transform.ToWorldPoint(point), transform.WorldScale().x * reached);
}
