/*
 * Closes dug terrain again, at once or in the equal shares that BuildHealSteps works out.
 * HealAsync and HealAt turn their world-space arguments into local ones and pass them to
 * HealChunks. That routine picks the modified chunks in reach, changes the density field, queues
 * their meshes and waits until the chunks that closed fully have theirs. It holds _healing for all
 * that time, so a heal that starts meanwhile changes nothing and reports 1 at once.
 */
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/terrain/EggContents.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainKernels.h"
#include "game/terrain/TerrainSurface.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>

// Each step closes just enough of what is still open for the total closed share to grow evenly.
EggTerrain::HealSteps EggTerrain::BuildHealSteps(float total, float duration) const {
    total = Clamp01(total);
    int count = 1;
    // Without a positive duration there is a single step. The floor of 0.05 seconds prevents a
    // division by zero, and a duration too short for one step rounds to 0, which the next line
    // treats as a single step.
    if (duration > 0)
        count = std::min(RoundToInt(duration / Max(_healStepSeconds, 0.05f)), std::max(_healMaxSteps, 1));
    if (count <= 1) return {{total}, 0};

    HealSteps steps{{}, duration / float(count)};
    float closed = 0;
    for (int i = 1; i <= count; ++i) {
        float next = total * float(i) / float(count);
        // Heals multiply, so each amount is relative to what the earlier steps left open. A total
        // of 1 in two steps gives 0.5 and then (1 - 0.5) / (1 - 0.5) = 1, which closes all the
        // rest.
        steps.amounts.push_back(closed >= 1 ? 0 : Clamp01((next - closed) / (1 - closed)));
        closed = next;
    }
    return steps;
}

// Measures along x only, so the result holds for other directions as long as the transform scales
// uniformly.
float EggTerrain::ToLocalLength(float world) const { return transform.ToLocalVector({world, 0, 0}).Length(); }

std::vector<Vector4> EggTerrain::ToLocalSpheres(std::vector<Vector4> world) const {
    // The centre is in xyz and the radius in w, and both have to be converted.
    for (Vector4& sphere : world) sphere = {transform.ToLocalPoint(sphere.Xyz()), ToLocalLength(sphere.w)};
    return world;
}

Routine EggTerrain::HealAsync(float amount, bool settle, std::vector<Vector4> worldProtect,
                              Progress onProgress, std::vector<CarvePrimitive> localPockets) {
    return HealChunks({.amount = amount}, settle, ToLocalSpheres(std::move(worldProtect)),
                      std::move(localPockets), std::move(onProgress));
}

Routine EggTerrain::HealAt(Vector3 worldCentre, float worldRadius, float amount, bool settle,
                           Progress onProgress, std::vector<Vector4> worldProtect, float growthMetres,
                           std::vector<CarvePrimitive> localPockets) {
    // HealChunks takes a radius of 0 as no limit and would heal all modified chunks, so it has to
    // be stopped here.
    if (worldRadius <= 0) {
        if (onProgress) onProgress(1);
        co_return;
    }
    TerrainHeal heal{.amount = amount,
                     .centre = transform.ToLocalPoint(worldCentre),
                     .radius = ToLocalLength(worldRadius),
                     .growth = growthMetres > 0 ? ToLocalLength(growthMetres) : 0};
    co_await HealChunks(heal, settle, ToLocalSpheres(std::move(worldProtect)), std::move(localPockets),
                        std::move(onProgress));
}

// The field heals before the first wait. Only making the meshes takes several frames.
Routine EggTerrain::HealChunks(TerrainHeal heal, bool settle, std::vector<Vector4> protect,
                               std::vector<CarvePrimitive> pockets, Progress onProgress) {
    auto report = [&](float progress) {
        if (onProgress) onProgress(progress);
    };
    report(0);
    std::vector<int> batch;
    bool changes = heal.amount > 0 || heal.growth > 0;
    // With settle, a heal of nothing still goes on, because it can clear the modified mark of
    // chunks that are already closed.
    if (_initialized && !_healing && (changes || settle)) {
        for (int chunk : _surface->ModifiedChunks())
            if (heal.radius <= 0 || _surface->IsNear(chunk, heal.centre, heal.radius)) batch.push_back(chunk);
    }
    if (batch.empty()) {
        report(1);
        co_return;
    }
    // This lives in the coroutine's frame, so the flag stays set across the waits below and is
    // cleared when the routine ends.
    WhileTrue healing(_healing);

    if (changes) {
        heal.amount = Clamp01(heal.amount);
        // Each bit stands for one terrain type. Without types, all eight are allowed to heal.
        heal.healMask =
            _typeRegistry && _typeRegistry->TypeCount() > 0 ? uint8_t(_typeRegistry->HealMask()) : 255;
        heal.protect = protect;
        heal.pockets = pockets;
        heal.protectBand = _healProtectBand;
        heal.snapEpsilon = _healSnapEpsilon;
        heal.maxAirDensity = _healAirCap;
        heal.carveGradient = CarveGradient();
        Heal(_field, heal, batch);
        MarkDensityChanged();
    }

    std::vector<int> retired;
    for (int chunk : batch) {
        _surface->BuildLater(chunk);
        if (!settle || !_field.IsVirgin(chunk)) continue;
        // A chunk that equals the virgin field again no longer has to be saved, as snapshots list
        // the modified chunks only.
        _surface->SetModified(chunk, false);
        retired.push_back(chunk);
    }
    auto isComing = [&](int chunk) { // unless it has been dug again since
        return !_surface->Chunks()[size_t(chunk)]->modified && _surface->IsComing(chunk);
    };
    // If one of four retired chunks is still coming, the progress is 0.75. Without settle nothing
    // is retired, so there is no wait.
    while (auto left = std::count_if(retired.begin(), retired.end(), isComing)) {
        report(1 - float(left) / float(retired.size()));
        co_await NextFrame{};
    }
    if (settle && _debugTimings)
        LogInfo("[EggTerrain] Healed {} chunk(s) by {:.0f} %, {} fully closed", batch.size(),
                heal.amount * 100, retired.size());
    if (_depositManager) {
        if (heal.radius > 0)
            _depositManager->OnTerraformApplied(heal.centre, heal.radius, settle);
        else if (settle)
            _depositManager->CheckAllDeposits();
        else
            _depositManager->RecheckExposedAsync();
    }
    report(1);
}
