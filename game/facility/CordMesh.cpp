#include "game/facility/CordMesh.h"

#include "engine/math/Quaternion.h"
#include "engine/render/MeshRenderer.h"

#include <algorithm>

namespace {
constexpr float Still = 2e-4f; // metres; smaller changes are invisible
}

CordMesh::CordMesh(MeshRenderer& renderer, int axis) : _mesh(std::make_shared<Mesh>(*renderer.mesh)) {
    _mesh->onGpu = nullptr;
    renderer.mesh = _mesh;
    int first = axis == 0 ? 1 : 0, second = axis == 2 ? 1 : 2;
    float start = _mesh->GetBounds().min[axis];
    float length = Max(_mesh->GetBounds().max[axis] - start, 1e-4f);
    for (size_t i = 0; i < _mesh->positions.size(); ++i) {
        Vector3 position = _mesh->positions[i], normal = _mesh->normals[i];
        _vertices.push_back({(position[axis] - start) / length,
                             {position[first], position[second]},
                             {normal[first], normal[second]},
                             normal[axis]});
    }
    _positions.resize(_vertices.size());
    _normals.resize(_vertices.size());
}

bool CordMesh::LayAlong(const std::vector<Vector3>& path, float minLength) {
    if (path.size() < 2 || LiesThere(path)) return true;
    FindFrames(path);
    float length = _frames.back().distance;
    if (length < 1e-4f) return true;
    Bend(Max(length, minLength));
    if (!Complaint().empty()) return false;
    _shownPath = path;
    _mesh->positions = _positions;
    _mesh->normals = _normals;
    _mesh->Changed();
    return true;
}

std::string CordMesh::Complaint() const {
    for (size_t i = 0; i < _positions.size(); ++i)
        if (Vector3 at = _positions[i]; !IsFinite(at))
            return fmt::format("cord vertex {} came out as ({}, {}, {})", i, at.x, at.y, at.z);
    return "";
}

bool CordMesh::LiesThere(const std::vector<Vector3>& path) const {
    return std::equal(path.begin(), path.end(), _shownPath.begin(), _shownPath.end(),
                      [](Vector3 a, Vector3 b) { return (a - b).SqrLength() < Still * Still; });
}

// Each frame is the previous one, rotated no more than the bend requires.
void CordMesh::FindFrames(const std::vector<Vector3>& path) {
    auto way = [&](size_t i) { return (path[i + 1] - path[i]).Normalized(); }; // from point i on
    size_t last = path.size() - 1;
    _frames.assign(path.size(), {});
    for (size_t i = 0; i <= last; ++i) {
        Frame& frame = _frames[i];
        frame.point = path[i];
        frame.tangent = i == 0 ? way(0) : i == last ? way(i - 1) : (way(i) + way(i - 1)).Normalized();
        if (i == 0) {
            Vector3 reference = Abs(frame.tangent.y) > 0.99f ? Vector3::Right() : Vector3::Up();
            frame.normal = Cross(frame.tangent, reference).Normalized();
            continue;
        }
        const Frame& before = _frames[i - 1];
        frame.distance = before.distance + Distance(before.point, frame.point);
        Vector3 axis = Cross(before.tangent, frame.tangent), normal = before.normal;
        if (axis.SqrLength() > 1e-5f)
            normal = Quaternion::AngleAxis(Angle(before.tangent, frame.tangent), axis.Normalized()) * normal;
        frame.normal = Cross(Cross(frame.tangent, normal), frame.tangent).Normalized();
    }
}

void CordMesh::Bend(float length) {
    Vector3 point, normal, tangent, binormal;
    for (size_t i = 0; i < _vertices.size(); ++i) {
        const Vertex& vertex = _vertices[i];
        if (i == 0 || vertex.share != _vertices[i - 1].share) { // the first one of a ring
            float distance = vertex.share * length;
            size_t segment = 0;
            while (segment + 2 < _frames.size() && distance > _frames[segment + 1].distance) ++segment;
            const Frame &from = _frames[segment], &to = _frames[segment + 1];
            float span = to.distance - from.distance;
            float share = span > 1e-4f ? (distance - from.distance) / span : 0;

            point = Lerp(from.point, to.point, share);
            normal = Slerp(from.normal, to.normal, share).Normalized();
            tangent = Slerp(from.tangent, to.tangent, share).Normalized();
            binormal = Cross(tangent, normal).Normalized();
        }
        _positions[i] = point + normal * vertex.across.x + binormal * vertex.across.y;
        _normals[i] =
            (normal * vertex.normalAcross.x + binormal * vertex.normalAcross.y + tangent * vertex.normalAlong)
                .Normalized();
    }
}
