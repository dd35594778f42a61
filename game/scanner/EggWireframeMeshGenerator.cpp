/*
 * Samples the egg's outer surface once, at the start, on a grid of latitudes and longitudes, and
 * hands the points as a mesh of lines to the MeshRenderer on the same object.
 */
#include "game/scanner/EggWireframeMeshGenerator.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>

COMPONENT_CLASS(EggWireframeMeshGenerator) {
    FIELDS(rings, segments);
    type.Requires<MeshRenderer>();
}

void EggWireframeMeshGenerator::Start() {
    const auto* egg = GameObject::Find<EggMeshGenerator>(true);
    if (!egg) return LogWarning("[EggWireframeMeshGenerator] No EggMeshGenerator found.");
    // The lower limit comes before the conversion, as a negative number would become a huge
    // unsigned one.
    uint32_t rows = uint32_t(std::max(rings, 3)), columns = uint32_t(std::max(segments, 3));
    auto net = std::make_shared<Mesh>();
    for (uint32_t row = 0; row <= rows; ++row) {
        float up = float(row) / float(rows) * Pi - Pi / 2;
        for (uint32_t column = 0; column < columns; ++column) {
            float round = float(column) / float(columns) * 2 * Pi;
            Vector3 direction{Cos(up) * Cos(round), Sin(up), Cos(up) * Sin(round)};
            net->positions.push_back(egg->GetOuterPoint(direction));
            net->normals.push_back(egg->GetSurfaceNormal(direction));
            // The remainder closes each ring: with 18 columns, column 17 is joined to column 0.
            uint32_t here = row * columns + column, beside = row * columns + (column + 1) % columns;
            // In the first and last row all points lie at a pole, so a ring there would have no
            // length. 10 rows thus draw 9 rings.
            if (row > 0 && row < rows) net->indices.insert(net->indices.end(), {here, beside});
            if (row > 0) net->indices.insert(net->indices.end(), {here - columns, here});
        }
    }
    net->subMeshes = {{.indexCount = uint32_t(net->indices.size()), .topology = SubMesh::Lines}};
    net->Changed();
    gameObject.Get<MeshRenderer>()->mesh = net;
}
