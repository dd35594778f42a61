/*
 * Turns a block of density samples into a mesh by marching cubes. For each cell, the signs of its
 * eight corners pick a case, the case gives triangles, and their corners become vertices where
 * density crosses zero. Triangles are gathered by earth type first and joined into one index list
 * at the end. The field is only read.
 */
#include "game/tunnel/TunnelMesher.h"

#include "engine/geometry/Mesh.h"
#include "game/terrain/MarchingCubes.h"
#include "game/tunnel/TunnelField.h"

#include <algorithm>

// Points toward the air. Only the direction matters.
static Vector3 Gradient(const TunnelField& field, Vector3Int v) {
    // At the grid's edge the sample itself stands in for the missing neighbour, which keeps the
    // index in range.
    auto along = [&](Vector3Int step, int at, int count) {
        return float(field.density[field.Index(at < count - 1 ? v + step : v)] -
                     field.density[field.Index(at > 0 ? v - step : v)]);
    };
    return {along({1, 0, 0}, v.x, field.points.x), along({0, 1, 0}, v.y, field.points.y),
            along({0, 0, 1}, v.z, field.points.z)};
}

std::shared_ptr<Mesh> MakeTunnelMesh(const TunnelField& field, Vector3Int first, Vector3Int last,
                                     size_t typeCount) {
    auto mesh = std::make_shared<Mesh>();
    Vector3Int cells = last - first;
    SharedVertices shared(std::max(cells.x, std::max(cells.y, cells.z)) + 1);
    auto vertexBetween = [&](Vector3Int a, Vector3Int b) {
        a = a + first, b = b + first;
        // One end is below zero and the other isn't, so the divisor can't be zero. Densities -30
        // and 90 give t = 30 / 120 = 0.25.
        float da = field.density[field.Index(a)], db = field.density[field.Index(b)], t = -da / (db - da);
        mesh->positions.push_back(LerpUnclamped(field.PointLocal(a), field.PointLocal(b), t));
        mesh->normals.push_back(LerpUnclamped(Gradient(field, a), Gradient(field, b), t).Normalized());
        return uint32_t(mesh->positions.size() - 1);
    };
    std::vector<std::vector<uint32_t>> triangles(typeCount);
    for (int z = 0; z < cells.z; ++z) {
        for (int y = 0; y < cells.y; ++y) {
            for (int x = 0; x < cells.x; ++x) {
                Vector3Int cell{x, y, z};
                int cubeCase = 0;
                for (size_t i = 0; i < 8; ++i)
                    cubeCase |=
                        int(field.density[field.Index(first + cell + MarchingTables::CornerOffsets[i])] < 0)
                        << i;
                ForEachTriangle(cell, cubeCase, [&](const SurfaceCorner* corners) {
                    // The type of the first corner's solid sample decides for the whole triangle.
                    // It must be below typeCount.
                    auto& part = triangles[field.typeOf[field.Index(first + corners[0].solid)]];
                    for (size_t k = 0; k < 3; ++k) part.push_back(shared.Get(corners[k], vertexBetween));
                });
            }
        }
    }
    for (auto& part : triangles) {
        // A type without triangles still gets its empty submesh, so that submesh numbers stay
        // equal to type numbers.
        mesh->subMeshes.push_back({uint32_t(mesh->indices.size()), uint32_t(part.size())});
        mesh->indices.insert(mesh->indices.end(), part.begin(), part.end());
    }
    mesh->Changed();
    return mesh;
}
