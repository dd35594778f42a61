/*
 * Draws the egg's danger map as particles, one for each voxel that is dangerous enough. Update
 * waits for the AgitationManager, then listens to its DangerMapUpdated, and each update makes
 * Redraw rebuild the whole set from scratch.
 */
#include "game/events/heat/DangerHeatmap.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "game/agitation/AgitationManager.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(DangerHeatmap) {
    FIELDS(eggMesh, minDanger, maxParticles, alphaByDanger, maxAlpha, dangerColor, maxSize, minSizeFraction);
    type.Requires<ParticleSystem>();
}

void DangerHeatmap::Awake() {
    _spots = gameObject.Get<ParticleSystem>();
    // Redraw writes positions relative to this object and places the particles itself, so the
    // system must not emit its own.
    _spots->inWorld = false;
    _spots->rate = 0;
}

// The egg's heat map comes with the session, and is redrawn whenever it has changed.
void DangerHeatmap::Update() {
    // A set _egg means the listener is already in place, which keeps it from being added every
    // frame.
    if (_egg || !AgitationManager::Instance()) return;
    _egg = AgitationManager::Instance();
    if (!eggMesh) eggMesh = GameObject::Find<EggMeshGenerator>();
    _egg->DangerMapUpdated.Add(this, [this] { Redraw(); });
    Redraw();
}

void DangerHeatmap::Redraw() {
    constexpr float Lasting = 1e9f;
    _spots->particles.clear();
    if (!eggMesh) return;
    for (int lat = 0; lat < _egg->DangerMapLat(); ++lat)
        for (int lon = 0; lon < _egg->DangerMapLon(); ++lon) {
            // One surface point serves the whole column: a depth fraction of 0.5 puts the spot
            // halfway between the local origin and the surface.
            Vector3 surface = eggMesh->GetOuterPoint(_egg->DangerCellDirection(lat, lon));
            for (int depth = 0; depth < _egg->DangerMapDepth(); ++depth) {
                float danger = _egg->DangerVoxel01(lat, lon, depth);
                // Once the limit is reached, the remaining voxels are dropped in scan order, not
                // by how dangerous they are.
                if (danger < minDanger || int(_spots->particles.size()) >= maxParticles) continue;
                Color color = dangerColor.Evaluate(danger);
                color.a = Clamp01(alphaByDanger.Evaluate(danger) * maxAlpha);
                // With the default sizes, danger 0.5 gives 0.9 * 0.9 = 0.81.
                _spots->particles.push_back({.position = surface * _egg->DangerDepthFraction(depth),
                                             .color = color,
                                             .size = maxSize * Lerp(minSizeFraction, 1, danger),
                                             .lifetime = Lasting});
            }
        }
}
