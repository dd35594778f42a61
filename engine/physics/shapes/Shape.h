// A collider's shape at its place in the world, and the queries on it. Meshes are one-sided: nothing hits a
// triangle from behind.
#pragma once

#include "engine/physics/shapes/Convex.h"

#include <functional>

class MeshShape;

struct Shape {
    Convex convex;                   // for a mesh, only the pose and scale of its space
    const MeshShape* mesh = nullptr; // also for a hull, since rays need its faces
    Bounds bounds;

    static Shape Of(const Convex& convex);
    static Shape Of(const MeshShape& mesh, Vector3 position, Quaternion rotation, Vector3 scale);

    bool IsSolid() const;
    Vector3 ToWorld(Vector3 local) const;
    Vector3 ToLocal(Vector3 offset) const;              // of an offset from the origin
    void Corners(int triangle, Vector3* corners) const; // in world space, as seen from the front
};

struct SurfaceHit {
    float distance = 0;
    Vector3 point, normal;
    Vector2 uv;
    int triangle = -1;
};

// The first hit within hit.distance, which the caller sets. A solid that contains the ray's start, or a shape
// that the moving body touches at its start, isn't hit.
bool CastRay(const Shape& shape, Vector3 origin, Vector3 direction, bool backFaces, SurfaceHit& hit);
bool CastConvex(const Shape& shape, const Convex& moving, Vector3 direction, SurfaceHit& hit);

// The corners of a mesh's triangles near a box in world space. std::ref avoids copying the visitor.
void ForEachTriangle(const Shape& mesh, const Bounds& box, const std::function<void(const Vector3*)>& visit);

bool Touches(const Shape& shape, const Convex& body);
Vector3 ClosestPoint(const Shape& shape, Vector3 point); // for a point inside a solid, the point itself

// How deep the body is in the shape, and the way out. For a mesh, that is out to the front.
Separation Separate(const Convex& body, const Shape& shape);
