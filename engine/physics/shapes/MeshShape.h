// What physics makes of a mesh: a copy of its triangles with a search tree, or their convex hull. Of thousands of
// small meshes few are ever touched: these get tree and edges when somebody first asks.
//
// Cooking takes a while and may run on any thread. The result is shared by all who ask for the same mesh at
// the same version while someone holds it, so cooking ahead makes a later assignment cheap.
#pragma once

#include "engine/math/Shapes.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

class Mesh;
class btBvhTriangleMeshShape;
class btOptimizedBvh;
class btTriangleIndexVertexArray;

class MeshShape {
public:
    // None for a mesh without a usable triangle.
    static std::shared_ptr<const MeshShape> Cook(const std::shared_ptr<const Mesh>& mesh, bool convex);

    MeshShape(const Mesh& mesh, bool convex);
    ~MeshShape();

    bool convex;
    std::vector<Vector3> points;
    std::vector<int32_t> triangles; // three indices each
    std::vector<Vector2> uv;        // empty, or one a point
    Bounds bounds;

    // Bit k of a triangle: its edge from corner k to the next one sticks out, and things can hit it. The
    // others are seams of a flat or hollow surface, or its border, where it may go on in another mesh.
    unsigned SharpEdges(int triangle) const;

    // Calls visit(triangle's number) for all triangles whose boxes touch the box, or the segment.
    template <class Visit>
    void InBox(const Bounds& box, Visit&& visit) const;
    template <class Visit>
    void OnSegment(Vector3 from, Vector3 to, Visit&& visit) const;

    btBvhTriangleMeshShape* Tree() const; // none for hulls

private:
    class TriangleTree;
    const btOptimizedBvh* SearchTree() const;
    void TakeTriangles(const Mesh& mesh);
    void MakeHull();
    void FindSharpEdges() const;

    mutable std::once_flag _edgesFound;
    mutable std::vector<uint8_t> _sharpEdges;
    std::unique_ptr<btTriangleIndexVertexArray> _arrays;
    std::unique_ptr<TriangleTree> _tree;
};
