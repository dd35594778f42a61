/*
 * Turns a mesh into collision data: its usable triangles with a Bullet search tree, or the hull
 * around them. Cook first looks for a live shape of the same mesh version, and builds and stores
 * one if there is none. The constructor takes the triangles, then either replaces them by their
 * hull or lays the tree over them. Large meshes get their tree and sharp edges at once, others on
 * first use; once flags let several threads ask for these at the same time.
 */
#include "engine/physics/shapes/MeshShape.h"

#include "engine/geometry/Mesh.h"

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>
#include <LinearMath/btConvexHullComputer.h>

#include <mutex>
#include <tuple>
#include <unordered_map>

namespace {

// Holds only weak pointers, so the cache keeps neither meshes nor shapes alive. The shapes are
// indexed by the convex flag: 0 for triangles, 1 for the hull.
struct Cooked {
    std::weak_ptr<const Mesh> mesh; // detects a new mesh at an old address
    uint32_t version = 0;
    std::weak_ptr<const MeshShape> shapes[2];
};
std::mutex s_mutex;
std::unordered_map<const Mesh*, Cooked> s_cooked;
size_t s_cleanAt = 256;

// The caller must hold s_mutex for as long as it uses the reference, since a later call can erase
// the entry.
Cooked& Find(const std::shared_ptr<const Mesh>& mesh) {
    if (s_cooked.size() >= s_cleanAt) {
        std::erase_if(s_cooked, [](const auto& entry) { return entry.second.mesh.expired(); });
        // The limit grows with what survives, so that cleaning stays rare: 100 live entries put
        // the next one at 456.
        s_cleanAt = s_cooked.size() * 2 + 256;
    }
    Cooked& cooked = s_cooked[mesh.get()];
    // A new entry has an empty mesh pointer and so is filled here as well. A changed version drops
    // both shapes.
    if (cooked.mesh.lock() != mesh || cooked.version != mesh->Version()) cooked = {mesh, mesh->Version(), {}};
    return cooked;
}
}

std::shared_ptr<const MeshShape> MeshShape::Cook(const std::shared_ptr<const Mesh>& mesh, bool convex) {
    if (!mesh) return nullptr;
    {
        std::lock_guard lock(s_mutex);
        if (auto shape = Find(mesh).shapes[convex].lock()) return shape;
    }
    // Built without the lock, so that a long cook doesn't hold up other threads. Two threads that
    // both find nothing each build a shape, and the later one stays in the cache.
    auto shape = std::make_shared<const MeshShape>(*mesh, convex);
    if (shape->triangles.empty()) return nullptr;
    std::lock_guard lock(s_mutex);
    Find(mesh).shapes[convex] = shape;
    return shape;
}

// The last constructor argument, false, puts off building the tree. Bullet's own queries come in
// through processAllTriangles, which therefore has to build it first.
class MeshShape::TriangleTree final : public btBvhTriangleMeshShape {
public:
    explicit TriangleTree(btTriangleIndexVertexArray* arrays) : btBvhTriangleMeshShape(arrays, true, false) {}

    void Build() const {
        std::call_once(_built, [this] { const_cast<TriangleTree*>(this)->buildOptimizedBvh(); });
    }
    void processAllTriangles(btTriangleCallback* callback, const btVector3& low,
                             const btVector3& high) const override {
        Build();
        btBvhTriangleMeshShape::processAllTriangles(callback, low, high);
    }

private:
    mutable std::once_flag _built;
};

MeshShape::MeshShape(const Mesh& mesh, bool convex) : convex(convex) {
    TakeTriangles(mesh);
    if (convex && !triangles.empty()) MakeHull();
    if (triangles.empty()) return; // not even a needle's hull has any
    // Starts at a corner that is in use, since points that belong to no triangle must not stretch
    // the box.
    bounds = {points[size_t(triangles[0])], points[size_t(triangles[0])]};
    for (int32_t index : triangles) bounds.Encapsulate(points[size_t(index)]);
    if (convex) return;

    // Bullet keeps pointers into both vectors, so neither may change from here on.
    _arrays = std::make_unique<btTriangleIndexVertexArray>(int(triangles.size() / 3), triangles.data(),
                                                           int(3 * sizeof(int32_t)), int(points.size()),
                                                           &points[0].x, int(sizeof(Vector3)));
    // Has to come before the tree's constructor, which otherwise goes through all triangles to
    // find the box.
    _arrays->setPremadeAabb({bounds.min.x, bounds.min.y, bounds.min.z},
                            {bounds.max.x, bounds.max.y, bounds.max.z});
    _tree = std::make_unique<TriangleTree>(_arrays.get());
    constexpr size_t Small = 500; // triangles; these take no noticeable time in a frame
    if (triangles.size() / 3 <= Small) return;
    _tree->Build();
    // Called only for its side effect of finding the edges of all triangles.
    SharpEdges(0);
}

// Defined here because the unique pointers need the complete types, which the header only
// declares.
MeshShape::~MeshShape() = default;

btBvhTriangleMeshShape* MeshShape::Tree() const { return _tree.get(); }

const btOptimizedBvh* MeshShape::SearchTree() const {
    _tree->Build();
    return _tree->getOptimizedBvh();
}

unsigned MeshShape::SharpEdges(int triangle) const {
    std::call_once(_edgesFound, [this] { FindSharpEdges(); });
    return _sharpEdges[size_t(triangle)];
}

// Leaves out lines, triangles without area, and those with invalid points.
void MeshShape::TakeTriangles(const Mesh& mesh) {
    // Unused points stay too, so that the mesh's indices and uv fit without renumbering.
    points = mesh.positions;
    for (Vector3& point : points)
        if (!IsFinite(point)) point = {};
    triangles.reserve(mesh.indices.size());
    if (mesh.uv[0].size() == points.size()) uv.reserve(points.size());
    if (mesh.uv[0].size() == points.size())
        for (Vector4 value : mesh.uv[0]) uv.emplace_back(value.x, value.y);

    std::vector<SubMesh> parts = mesh.subMeshes;
    if (parts.empty()) parts.push_back({0, uint32_t(mesh.indices.size())});
    for (const SubMesh& part : parts) {
        if (part.topology != SubMesh::Triangles) continue;
        // Adding as size_t avoids a 32-bit overflow, and the part is cut to the indices that
        // exist. Leftovers are dropped: 7 indices give two triangles.
        size_t end = std::min(size_t(part.firstIndex) + part.indexCount, mesh.indices.size());
        for (size_t i = part.firstIndex; i + 2 < end; i += 3) {
            const uint32_t* corner = &mesh.indices[i];
            if (std::max({corner[0], corner[1], corner[2]}) >= points.size()) continue;
            Vector3 a = points[corner[0]], b = points[corner[1]], c = points[corner[2]];
            if (Cross(b - a, c - a).SqrLength() < 1e-20f) continue;
            for (int k = 0; k < 3; ++k) triangles.push_back(int32_t(corner[k]));
        }
    }
}

void MeshShape::FindSharpEdges() const {
    // Corners at the same place count as the same, whatever their numbers.
    thread_local std::vector<int32_t> order, same;
    order.resize(points.size()), same.resize(points.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = int32_t(i);
    // Compares exactly, without a tolerance: points that differ in the last bit count as different
    // places.
    auto less = [&](int32_t a, int32_t b) {
        Vector3 p = points[size_t(a)], q = points[size_t(b)];
        return p.x != q.x ? p.x < q.x : p.y != q.y ? p.y < q.y : p.z < q.z;
    };
    std::sort(order.begin(), order.end(), less);
    for (size_t i = 0; i < order.size(); ++i) {
        bool repeats = i > 0 && !less(order[i - 1], order[i]);
        same[size_t(order[i])] = repeats ? same[size_t(order[i - 1])] : order[i];
    }

    // An edge's two triangles are then next to each other.
    struct Edge {
        int32_t low, high, triangle, side;
        bool operator<(const Edge& other) const {
            return std::tie(low, high, triangle) < std::tie(other.low, other.high, other.triangle);
        }
    };
    thread_local std::vector<Edge> edges;
    edges.clear();
    for (int32_t i = 0; i < int32_t(triangles.size()); ++i) {
        // Side i % 3 runs from its corner to the next one, wrapping within the triangle: index 5
        // pairs with index 3.
        int32_t first = i - i % 3, a = same[size_t(triangles[size_t(i)])],
                b = same[size_t(triangles[size_t(first + (i + 1) % 3)])];
        edges.push_back({std::min(a, b), std::max(a, b), first / 3, i % 3});
    }
    std::sort(edges.begin(), edges.end());

    _sharpEdges.assign(triangles.size() / 3, 0);
    // Counts from the edge's start: 0 and 1 are its ends in this triangle's own order, 2 is the
    // corner opposite.
    auto corner = [&](const Edge& edge, int k) {
        return points[size_t(triangles[size_t(edge.triangle * 3 + (edge.side + k) % 3)])];
    };
    auto normal = [&](const Edge& edge) {
        return Cross(corner(edge, 1) - corner(edge, 0), corner(edge, 2) - corner(edge, 0)).Normalized();
    };
    // An edge with one triangle finds no equal neighbour and keeps its bit clear.
    for (size_t i = 0; i + 1 < edges.size(); ++i) {
        const Edge &one = edges[i], &other = edges[i + 1];
        if (one.low != other.low || one.high != other.high) continue;
        Vector3 face = normal(one);
        // Sharp needs both a bend of more than about 8 degrees and the other triangle's far corner
        // behind this face. In a hollow bend that corner lies in front.
        bool sharp = Dot(face, normal(other)) < 0.99f && Dot(face, corner(other, 2) - corner(one, 0)) < 0;
        if (!sharp) continue;
        _sharpEdges[size_t(one.triangle)] |= uint8_t(1 << one.side);
        _sharpEdges[size_t(other.triangle)] |= uint8_t(1 << other.side);
    }
}

// Needs at least one triangle, since the hull computer is given the address of the first point.
void MeshShape::MakeHull() {
    auto compute = [](btConvexHullComputer& hull, const std::vector<Vector3>& from) {
        hull.compute(&from[0].x, int(sizeof(Vector3)), int(from.size()), 0, 0);
    };
    std::vector<Vector3> used;
    for (int32_t index : triangles) used.push_back(points[size_t(index)]);
    btConvexHullComputer hull;
    compute(hull, used);

    // Of a hull with many points, only the outermost ones along evenly spread directions are kept, since
    // every test of a hull looks at all its points.
    constexpr int most = 64;
    if (hull.vertices.size() > most) {
        std::vector<Vector3> chosen;
        for (int i = 0; i < most; ++i) {
            // A spiral from top to bottom: y falls in equal steps from 0.984 to -0.984 while the
            // angle turns by about 137.5 degrees each time. Several directions can pick the same
            // vertex, so fewer than 64 may remain.
            float y = 1 - (float(i) + 0.5f) * 2 / most, around = float(i) * 2.3999632f,
                  flat = Sqrt(1 - y * y);
            btVector3 direction(Cos(around) * flat, y, Sin(around) * flat);
            btScalar height;
            const btVector3& point =
                hull.vertices[int(direction.maxDot(&hull.vertices[0], hull.vertices.size(), height))];
            chosen.emplace_back(point.x(), point.y(), point.z());
        }
        compute(hull, chosen);
    }

    uv.clear();
    points.clear();
    triangles.clear();
    for (int i = 0; i < hull.vertices.size(); ++i)
        points.emplace_back(hull.vertices[i].x(), hull.vertices[i].y(), hull.vertices[i].z());
    for (int i = 0; i < hull.faces.size(); ++i) {
        const btConvexHullComputer::Edge* first = &hull.edges[hull.faces[i]];
        int start = first->getSourceVertex();
        // Cuts each face into a fan around its first vertex: a face 5, 6, 7, 8 becomes 5, 6, 7 and
        // 5, 7, 8. The edge back to the start ends the loop.
        for (auto* edge = first->getNextEdgeOfFace(); edge->getTargetVertex() != start;
             edge = edge->getNextEdgeOfFace())
            triangles.insert(triangles.end(), {start, edge->getSourceVertex(), edge->getTargetVertex()});
    }
    // All faces point outward.
    Vector3 middle;
    for (Vector3 point : points) middle += point / float(points.size());
    for (size_t i = 0; i < triangles.size(); i += 3) {
        Vector3 a = points[size_t(triangles[i])], b = points[size_t(triangles[i + 1])],
                c = points[size_t(triangles[i + 2])];
        // The average of the points lies inside the hull, so a normal that points towards it
        // belongs to a triangle wound the wrong way round.
        if (Dot(Cross(b - a, c - a), a - middle) < 0) std::swap(triangles[i + 1], triangles[i + 2]);
    }
}
