// A mesh prepared for physics: a copy of its triangles with a search tree, or their convex hull. Few of
// thousands of small meshes are ever touched, so those get their tree and edges on first use.
//
// Cooking takes a while and can run on any thread. As long as someone holds the result, everyone who asks for
// the same version of the mesh shares it, so cooking ahead makes a later assignment cheap.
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
    // Null for a mesh without a usable triangle.
    static std::shared_ptr<const MeshShape> Cook(const std::shared_ptr<const Mesh>& mesh, bool convex);

    MeshShape(const Mesh& mesh, bool convex);
    ~MeshShape();

    bool convex;
    std::vector<Vector3> points;
    std::vector<int32_t> triangles; // three indices each
    std::vector<Vector2> uv;        // empty, or one per point
    Bounds bounds;

    // Bit k of a triangle: its edge from corner k to the next one sticks out, and things can hit it. The
    // others are seams in a flat or hollow surface, or its border, where another mesh can continue it.
    unsigned SharpEdges(int triangle) const;

    // Calls visit(number) for each triangle whose box touches the box, or the segment.
    template <class Visit>
    void InBox(const Bounds& box, Visit&& visit) const;
    template <class Visit>
    void OnSegment(Vector3 from, Vector3 to, Visit&& visit) const;

    btBvhTriangleMeshShape* Tree() const; // null for hulls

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
