/*
 * Joins meshes and derives what depends on their arrays. Append copies another mesh's vertices and
 * indices to the end, poses them, settles the parts and finishes with Changed, which raises the
 * version and measures the bounding box again. RecalculateNormals writes only the normals and
 * leaves calling Changed to its caller.
 */
#include "engine/geometry/Mesh.h"

void Mesh::Changed() {
    ++_version;
    // Starts at the first vertex, so that the box encloses nothing but vertices.
    _bounds = positions.empty() ? Bounds() : Bounds{positions[0], positions[0]};
    for (Vector3 p : positions) _bounds.Encapsulate(p);
}

void Mesh::RecalculateNormals() {
    // Each corner gets the sum of its triangles' normals, weighted by their areas.
    normals.assign(positions.size(), Vector3());
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        uint32_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        // The length of this product is twice the triangle's area, which gives the weighting
        // without further work.
        Vector3 normal = Cross(positions[b] - positions[a], positions[c] - positions[a]);
        normals[a] += normal, normals[b] += normal, normals[c] += normal;
    }
    for (Vector3& normal : normals) normal = normal.Normalized();
}

void Mesh::Append(const Mesh& other, const Matrix4& pose, bool keepSubMeshes) {
    uint32_t firstVertex = uint32_t(positions.size()), firstIndex = uint32_t(indices.size());
    // Keeps normals perpendicular to their surfaces under uneven scales, where the pose itself
    // would tilt them.
    Matrix4 normalPose = pose.Inverse().Transposed();

    for (Vector3 p : other.positions) positions.push_back(pose.Point(p));
    // A channel that only one of the two has is filled up with its neutral value.
    auto append = [&](auto& to, const auto& from, auto neutral, auto convert) {
        if (to.empty() && from.empty()) return;
        to.resize(firstVertex, neutral);
        for (const auto& value : from) to.push_back(convert(value));
        // Relies on the positions having been appended first: their count is the length that every
        // used channel must reach.
        to.resize(positions.size(), neutral);
    };
    auto same = [](const auto& value) { return value; };
    append(normals, other.normals, Vector3(),
           [&](Vector3 n) { return normalPose.Direction(n).Normalized(); });
    append(tangents, other.tangents, Vector4(1, 0, 0, 1),
           [&](Vector4 t) { return Vector4(pose.Direction(t.Xyz()).Normalized(), t.w); });
    for (int channel = 0; channel < 4; ++channel) append(uv[channel], other.uv[channel], Vector4(), same);
    append(colors, other.colors, Color(), same);
    append(boneWeights, other.boneWeights, BoneWeights(), same);

    for (uint32_t index : other.indices) indices.push_back(firstVertex + index);
    if (!keepSubMeshes) subMeshes.clear();
    // Indices without parts were one implied part, which must be written down before others follow
    // it.
    if (keepSubMeshes && subMeshes.empty() && firstIndex > 0) subMeshes.push_back({0, firstIndex});
    // A negative determinant means that the pose mirrors, which reverses the winding of triangles.
    bool isMirrored = Dot(Cross(pose.columns[0].Xyz(), pose.columns[1].Xyz()), pose.columns[2].Xyz()) < 0;
    std::vector<SubMesh> parts = other.subMeshes;
    if (parts.empty()) parts.push_back({0, uint32_t(other.indices.size())});
    for (SubMesh& part : parts) {
        part.firstIndex += firstIndex;
        if (keepSubMeshes) subMeshes.push_back(part);
        if (!isMirrored || part.topology != SubMesh::Triangles) continue;
        // Otherwise, triangles would show their backs.
        for (uint32_t i = part.firstIndex; i + 2 < part.firstIndex + part.indexCount; i += 3)
            std::swap(indices[i], indices[i + 1]);
    }
    Changed();
}
