/*
 * Draws a scan's cone as a line mesh of two rings joined by spokes. Awake builds the indices once,
 * and Show refills the positions in the order they expect: the whole surface ring, then the inner
 * one. Both must therefore use the same number of segments.
 */
#include "game/scanner/ScanReticle.h"

#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/scanner/ScanCone.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>

COMPONENT_CLASS(ScanReticle) {
    FIELDS(segments, coneSpokes);
    type.Requires<MeshRenderer>();
}

void ScanReticle::Awake() {
    uint32_t count = uint32_t(std::max(segments, 8)), spokes = uint32_t(Clamp(coneSpokes, 1, int(count)));
    _mesh = std::make_shared<Mesh>();
    auto& lines = _mesh->indices;
    for (uint32_t i = 0; i < count; ++i) {
        uint32_t next = (i + 1) % count;
        lines.insert(lines.end(), {i, next, count + i, count + next});
    }
    for (uint32_t k = 0; k < spokes; ++k) {
        // Whole-number division spreads the spokes evenly: 8 spokes on 28 segments stand at 0, 3,
        // 7, 10, 14, 17, 21 and 24.
        uint32_t i = k * count / spokes;
        lines.insert(lines.end(), {i, count + i});
    }
    _mesh->subMeshes = {{.indexCount = uint32_t(lines.size()), .topology = SubMesh::Lines}};
    gameObject.Get<MeshRenderer>()->mesh = _mesh;
}

void ScanReticle::Show(Vector3 direction, float radiusDegrees, float depthShare, Color color) {
    if (!_egg) _egg = GameObject::Find<EggMeshGenerator>(true);
    if (!_egg) return;
    std::vector<Vector3> rim = ScanRim(*_egg, direction, radiusDegrees, std::max(segments, 8));
    _mesh->positions = rim;
    // Shrinks the rim towards the egg's middle, so a share of 0.3 puts the inner ring at 0.7 of
    // the way out.
    for (Vector3 point : rim) _mesh->positions.push_back(point * Clamp01(1 - depthShare));
    _mesh->Changed();
    gameObject.Get<MeshRenderer>()->Overrides().Set("_BaseColor", color);
}
