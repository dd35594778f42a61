// A collider's shape where it stands in the world, and what can be asked of it. Meshes are one-sided: what
// comes from behind a triangle does not hit it.
#pragma once

#include "engine/physics/shapes/Convex.h"

#include <functional>

class MeshShape;

struct Shape {
    Convex convex;                   // for a mesh, only the pose and scale of its space
    const MeshShape* mesh = nullptr; // also of a hull, whose faces rays need
    Bounds bounds;

    static Shape Of(const Convex& convex);
    static Shape Of(const MeshShape& mesh, Vector3 position, Quaternion rotation, Vector3 scale);

    bool IsSolid() const;
    Vector3 ToWorld(Vector3 local) const;
    Vector3 ToLocal(Vector3 offset) const;              // of an offset from the origin
    void Corners(int triangle, Vector3* corners) const; // in the world, seen from the front
};

struct SurfaceHit {
    float distance = 0;
    Vector3 point, normal;
    Vector2 uv;
    int triangle = -1;
};

// The first hit within hit.distance, which the caller sets. A solid that holds the ray's start, or a shape
// that the moving body touches at its start, is not hit.
bool CastRay(const Shape& shape, Vector3 origin, Vector3 direction, bool backFaces, SurfaceHit& hit);
bool CastConvex(const Shape& shape, const Convex& moving, Vector3 direction, SurfaceHit& hit);

// The corners of a mesh's triangles near a box in the world. std::ref spares the visitor's copy.
void ForEachTriangle(const Shape& mesh, const Bounds& box, const std::function<void(const Vector3*)>& visit);

bool Touches(const Shape& shape, const Convex& body);
Vector3 ClosestPoint(const Shape& shape, Vector3 point); // a point inside a solid is its own

// How deep the body is in the shape, and the way out of it. Of a mesh, the way is to the front.
Separation Separate(const Convex& body, const Shape& shape);
