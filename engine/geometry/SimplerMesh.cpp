/*
 * Thins out a mesh's triangles with meshoptimizer. MakeSimpler lets Simplify append what remains
 * of each submesh to one common index list, which still uses the original's vertex numbers. Only
 * when enough has been saved does CopyVertices pack the used vertices and renumber the list.
 */
#include "engine/geometry/SimplerMesh.h"

#include "engine/geometry/Mesh.h"

#include <algorithm>
#include <meshoptimizer.h>

namespace {

// On a tie the first of the largest weights wins.
uint16_t HeaviestBone(const BoneWeights& of) {
    return of.bones[std::max_element(of.weights, of.weights + 4) - of.weights];
}

// Being alike means equal colours and equal heaviest bones, so comparing a triangle's first corner
// with the other two covers all three pairs.
bool AreAlike(const Mesh& mesh, uint32_t a, uint32_t b) {
    if (!mesh.colors.empty() && mesh.colors[a] != mesh.colors[b]) return false;
    return mesh.boneWeights.empty() || HeaviestBone(mesh.boneWeights[a]) == HeaviestBone(mesh.boneWeights[b]);
}

// Adds what is left of a part to `kept`.
void Simplify(const Mesh& mesh, const SubMesh& part, float error, std::vector<uint32_t>& kept) {
    std::vector<uint32_t> plain;
    for (uint32_t i = part.firstIndex; i < part.firstIndex + part.indexCount; i += 3) {
        const uint32_t* corners = &mesh.indices[i];
        // Where colours meet or limbs bend, all triangles stay.
        bool isPlain = AreAlike(mesh, corners[0], corners[1]) && AreAlike(mesh, corners[0], corners[2]);
        std::vector<uint32_t>& to = isPlain ? plain : kept;
        to.insert(to.end(), corners, corners + 3);
    }
    if (plain.empty()) return;
    constexpr float MeanToMost = 0.85f; // the library's error is the surface's mean distance
    constexpr size_t Fewest = 0;
    const float* places = &mesh.positions[0].x;
    size_t first = kept.size(), count = mesh.positions.size();
    // The library wants the error as a share of the mesh's extent: for 0.02 on a mesh 2 long, 0.85
    // * 0.02 / 2 = 0.0085.
    float share = MeanToMost * error / meshopt_simplifyScale(places, count, sizeof(Vector3));
    // The library needs room for every index it is given; the surplus is cut off afterwards.
    kept.resize(first + plain.size());
    // Locking the border also holds the edges where plain triangles meet those already kept, so no
    // gaps open between them.
    size_t left = meshopt_simplify(kept.data() + first, plain.data(), plain.size(), places, count,
                                   sizeof(Vector3), Fewest, share, meshopt_SimplifyLockBorder, nullptr);
    kept.resize(first + left);
}

// Only the vertices that the triangles still use.
void CopyVertices(const Mesh& from, const std::vector<uint32_t>& triangles, Mesh& to) {
    std::vector<uint32_t> numbers(from.positions.size()); // new ones
    size_t count =
        meshopt_optimizeVertexFetchRemap(numbers.data(), triangles.data(), triangles.size(), numbers.size());
    to.indices.resize(triangles.size());
    meshopt_remapIndexBuffer(to.indices.data(), triangles.data(), triangles.size(), numbers.data());
    auto copy = [&](const auto& all, auto& used) {
        // Attributes that the mesh lacks are empty and stay so.
        if (all.size() != numbers.size()) return;
        used.resize(count);
        meshopt_remapVertexBuffer(used.data(), all.data(), all.size(), sizeof(all[0]), numbers.data());
    };
    copy(from.positions, to.positions);
    copy(from.normals, to.normals);
    copy(from.tangents, to.tangents);
    copy(from.colors, to.colors);
    for (int i = 0; i < 4; ++i) copy(from.uv[i], to.uv[i]);
    copy(from.boneWeights, to.boneWeights);
}
}

std::shared_ptr<Mesh> MakeSimpler(const Mesh& mesh, float error) {
    auto simple = std::make_shared<Mesh>();
    simple->name = mesh.name;
    simple->subMeshes = mesh.subMeshes;
    std::vector<uint32_t> kept;
    for (SubMesh& part : simple->subMeshes) {
        if (part.topology != SubMesh::Triangles) return nullptr;
        size_t first = kept.size();
        Simplify(mesh, part, error, kept);
        // Earlier parts have shrunk, so the old ranges no longer fit.
        part.firstIndex = uint32_t(first);
        part.indexCount = uint32_t(kept.size() - first);
    }
    if (mesh.subMeshes.empty()) Simplify(mesh, {0, uint32_t(mesh.indices.size())}, error, kept);
    // At least a quarter must go: of 1200 indices, 900 left are too many. An empty mesh ends here
    // too.
    if (4 * kept.size() >= 3 * mesh.indices.size()) return nullptr;
    CopyVertices(mesh, kept, *simple);
    simple->Changed();
    return simple;
}
