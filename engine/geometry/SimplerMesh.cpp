#include "engine/geometry/SimplerMesh.h"

#include "engine/geometry/Mesh.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <tuple>

namespace {

// The squared distance of a place from several planes.
struct Distances {
    double xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0, x = 0, y = 0, z = 0, one = 0, weight = 0;

    void Add(Vector3 normal, Vector3 on, double w) {
        double a = normal.x, b = normal.y, c = normal.z, d = -Dot(normal, on);
        xx += w * a * a, xy += w * a * b, xz += w * a * c, yy += w * b * b, yz += w * b * c, zz += w * c * c;
        x += w * a * d, y += w * b * d, z += w * c * d, one += w * d * d, weight += w;
    }
    void Add(const Distances& o) {
        xx += o.xx, xy += o.xy, xz += o.xz, yy += o.yy, yz += o.yz, zz += o.zz;
        x += o.x, y += o.y, z += o.z, one += o.one, weight += o.weight;
    }
    double At(Vector3 p) const {
        double a = p.x, b = p.y, c = p.z;
        double sum = xx * a * a + yy * b * b + zz * c * c + 2 * (xy * a * b + xz * a * c + yz * b * c) +
                     2 * (x * a + y * b + z * c) + one;
        return weight > 0 ? std::max(sum, 0.0) / weight : 0;
    }
};

// Draws points to their neighbours, those first that change the surface least, until none may go any more.
class Simplifier {
public:
    Simplifier(const Mesh& mesh, float error) : _mesh(mesh), _error2(error * error) {
        FindPoints();
        size_t parts = std::max<size_t>(mesh.subMeshes.size(), 1);
        for (size_t part = 0; part < parts; ++part) {
            SubMesh range =
                mesh.subMeshes.empty() ? SubMesh{0, uint32_t(mesh.indices.size())} : mesh.subMeshes[part];
            for (uint32_t i = range.firstIndex; i + 2 < range.firstIndex + range.indexCount; i += 3)
                _triangles.push_back(
                    {{mesh.indices[i], mesh.indices[i + 1], mesh.indices[i + 2]}, uint32_t(part)});
        }
        _distances.resize(mesh.positions.size());
        for (const Triangle& triangle : _triangles) {
            auto [a, b, c] = triangle.corners;
            Vector3 across = Cross(At(b) - At(a), At(c) - At(a));
            float area = across.Length();
            if (area > 0)
                for (uint32_t corner : triangle.corners)
                    _distances[_point[corner]].Add(across / area, At(a), area);
        }
    }

    void Run() {
        while (Pass()) {
        }
    }

    std::shared_ptr<Mesh> Result() const {
        auto simple = std::make_shared<Mesh>();
        simple->name = _mesh.name;
        std::vector<uint32_t> places(_mesh.positions.size(), ~0u);
        auto copy = [&](const auto& from, auto& to, uint32_t vertex) {
            if (from.size() == _mesh.positions.size()) to.push_back(from[vertex]);
        };
        uint32_t part = 0;
        for (SubMesh range : _mesh.subMeshes) {
            range.firstIndex = 0, range.indexCount = 0;
            simple->subMeshes.push_back(range);
        }
        for (const Triangle& triangle : _triangles) {
            while (part < triangle.part)
                simple->subMeshes[++part].firstIndex = uint32_t(simple->indices.size());
            for (uint32_t corner : triangle.corners) {
                if (places[corner] == ~0u) {
                    places[corner] = uint32_t(simple->positions.size());
                    copy(_mesh.positions, simple->positions, corner);
                    copy(_mesh.normals, simple->normals, corner);
                    copy(_mesh.tangents, simple->tangents, corner);
                    copy(_mesh.colors, simple->colors, corner);
                    for (int i = 0; i < 4; ++i) copy(_mesh.uv[i], simple->uv[i], corner);
                    copy(_mesh.boneWeights, simple->boneWeights, corner);
                }
                simple->indices.push_back(places[corner]);
            }
            if (!simple->subMeshes.empty()) simple->subMeshes[part].indexCount += 3;
        }
        simple->Changed();
        return simple;
    }
    size_t TriangleCount() const { return _triangles.size(); }

private:
    struct Triangle {
        std::array<uint32_t, 3> corners;
        uint32_t part;
    };
    struct Step { // of a point to a neighbour
        double error;
        uint32_t from, to;
    };

    Vector3 At(uint32_t vertex) const { return _mesh.positions[vertex]; }

    // Vertices at the same place are one point: at edges, several meet.
    void FindPoints() {
        std::vector<uint32_t> order(_mesh.positions.size());
        std::iota(order.begin(), order.end(), 0u);
        auto key = [&](uint32_t v) { return std::tuple(At(v).x, At(v).y, At(v).z); };
        std::sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) { return key(a) < key(b); });
        _point.resize(order.size());
        for (size_t i = 0; i < order.size(); ++i)
            _point[order[i]] = i > 0 && key(order[i]) == key(order[i - 1]) ? _point[order[i - 1]] : order[i];
    }

    void FindAround() {
        _first.assign(_point.size() + 1, 0);
        for (const Triangle& triangle : _triangles)
            for (uint32_t corner : triangle.corners) ++_first[_point[corner] + 1];
        std::partial_sum(_first.begin(), _first.end(), _first.begin());
        _around.resize(_triangles.size() * 3);
        std::vector<uint32_t> next(_first.begin(), _first.end() - 1);
        for (uint32_t i = 0; i < _triangles.size(); ++i)
            for (uint32_t corner : _triangles[i].corners) _around[next[_point[corner]]++] = i;
    }

    bool Pass() {
        FindAround();
        std::vector<Step> steps;
        for (uint32_t from = 0; from < _point.size(); ++from) {
            if (_first[from] == _first[from + 1]) continue;
            Step best{_error2, from, from};
            for (uint32_t i = _first[from]; i < _first[from + 1]; ++i)
                for (uint32_t corner : _triangles[_around[i]].corners) {
                    uint32_t to = _point[corner];
                    if (to == from || to == best.to) continue;
                    double error = _distances[from].At(At(to));
                    if (error < best.error && MayGo(from, to)) best.error = error, best.to = to;
                }
            if (best.to != from) steps.push_back(best);
        }
        std::sort(steps.begin(), steps.end(), [](const Step& a, const Step& b) {
            return std::tie(a.error, a.from) < std::tie(b.error, b.from);
        });
        // What lies around a point that went stays until the next pass.
        std::vector<bool> isDone(_point.size());
        size_t gone = 0;
        for (const Step& step : steps) {
            bool isFree = true;
            ForEachAround(step.from, [&](uint32_t corner) { isFree = isFree && !isDone[_point[corner]]; });
            if (!isFree || !MayGo(step.from, step.to)) continue;
            ForEachAround(step.from, [&](uint32_t corner) { isDone[_point[corner]] = true; });
            for (uint32_t i = _first[step.from]; i < _first[step.from + 1]; ++i)
                for (uint32_t& corner : _triangles[_around[i]].corners)
                    if (_point[corner] == step.from) corner = *Target(corner);
            _distances[step.to].Add(_distances[step.from]);
            ++gone;
        }
        std::erase_if(_triangles, [&](const Triangle& triangle) {
            auto [a, b, c] = triangle.corners;
            return _point[a] == _point[b] || _point[b] == _point[c] || _point[c] == _point[a];
        });
        return gone * 150 > _triangles.size(); // what is left to gain is worth another pass
    }

    template <class Use>
    void ForEachAround(uint32_t point, Use&& use) const {
        for (uint32_t i = _first[point]; i < _first[point + 1]; ++i)
            for (uint32_t corner : _triangles[_around[i]].corners) use(corner);
    }

    // Where a vertex goes: to that of the other point with which it shares a side.
    const uint32_t* Target(uint32_t vertex) const {
        for (auto& [from, to] : _targets)
            if (from == vertex) return &to;
        return nullptr;
    }

    // Also notes where its vertices would go.
    bool MayGo(uint32_t from, uint32_t to) {
        _targets.clear(), _ring.clear();
        int shared = 0;
        for (uint32_t i = _first[from]; i < _first[from + 1]; ++i) {
            const auto& corners = _triangles[_around[i]].corners;
            uint32_t own = 0, other = ~0u;
            for (uint32_t corner : corners) {
                if (_point[corner] == from)
                    own = corner;
                else if (_point[corner] == to)
                    other = corner;
                if (_point[corner] != from) _ring.push_back(_point[corner]);
            }
            if (other == ~0u) continue;
            ++shared;
            const uint32_t* known = Target(own);
            if (known && *known != other) return false;
            if (!known) {
                if (!IsAlike(own, other)) return false;
                _targets.emplace_back(own, other);
            }
        }
        if (shared != 2) return false;
        // Inside a surface each neighbour is met twice.
        std::sort(_ring.begin(), _ring.end());
        for (size_t i = 0; i < _ring.size(); i += 2)
            if (i + 1 >= _ring.size() || _ring[i] != _ring[i + 1] || (i > 0 && _ring[i] == _ring[i - 1]))
                return false;
        for (uint32_t i = _first[from]; i < _first[from + 1]; ++i) {
            std::array<Vector3, 3> before, after;
            bool vanishes = false;
            for (size_t k = 0; k < 3; ++k) {
                uint32_t corner = _triangles[_around[i]].corners[k];
                before[k] = after[k] = At(corner);
                vanishes |= _point[corner] == to;
                if (_point[corner] != from) continue;
                if (!Target(corner)) return false;
                after[k] = At(to);
            }
            if (vanishes) continue;
            Vector3 was = Cross(before[1] - before[0], before[2] - before[0]),
                    is = Cross(after[1] - after[0], after[2] - after[0]);
            if (Dot(was, is) < 0.5f * was.Length() * is.Length()) return false;
        }
        return true;
    }

    bool IsAlike(uint32_t a, uint32_t b) const {
        if (!_mesh.colors.empty()) {
            Color x = _mesh.colors[a], y = _mesh.colors[b];
            if (Abs(x.r - y.r) + Abs(x.g - y.g) + Abs(x.b - y.b) + Abs(x.a - y.a) > 0.04f) return false;
        }
        if (!_mesh.normals.empty() && Dot(_mesh.normals[a], _mesh.normals[b]) < 0.7f) return false;
        if (_mesh.boneWeights.empty()) return true;
        const BoneWeights &x = _mesh.boneWeights[a], &y = _mesh.boneWeights[b];
        float alike = 0;
        for (int i = 0; i < 4; ++i)
            for (int k = 0; k < 4; ++k)
                if (x.bones[i] == y.bones[k]) alike += Min(x.weights[i], y.weights[k]);
        return alike > 0.6f;
    }

    const Mesh& _mesh;
    double _error2;
    std::vector<Triangle> _triangles;
    std::vector<uint32_t> _point;      // of each vertex: the first one at its place
    std::vector<Distances> _distances; // of each point, from the surface around it
    std::vector<uint32_t> _first, _around;
    std::vector<std::pair<uint32_t, uint32_t>> _targets;
    std::vector<uint32_t> _ring;
};
}

std::shared_ptr<Mesh> MakeSimpler(const Mesh& mesh, float error) {
    for (const SubMesh& part : mesh.subMeshes)
        if (part.topology != SubMesh::Triangles) return nullptr;
    Simplifier simplifier(mesh, error);
    simplifier.Run();
    return simplifier.TriangleCount() * 4 < mesh.indices.size() ? simplifier.Result() : nullptr;
}
