/*
 * Answers ray casts, sweeps, overlaps, nearest points and separations for a placed shape, either a
 * convex body or a mesh. With a mesh, the shape's convex member also holds the placement, which
 * ToWorld, ToLocal and Corners use to pass between mesh and world space. Solid shapes mostly go
 * straight to the queries between two convex bodies. For other meshes a box or segment is taken
 * into mesh space, the tree offers candidate triangles, and each is tested exactly in world space.
 * Casts read hit.distance as their limit on entry and replace it by the distance of the hit.
 */
#include "engine/physics/shapes/Shape.h"

#include "engine/physics/bullet/BulletShapes.h"
#include "engine/physics/shapes/MeshShape.h"

#include <BulletCollision/CollisionShapes/btOptimizedBvh.h>

#include <limits>

namespace {
// Passes Bullet's callback on to a visitor. The first number is the mesh part, which is ignored
// because MeshShape hands Bullet a single array.
template <class Visit>
struct TreeVisitor final : btNodeOverlapCallback {
    Visit& visit;
    explicit TreeVisitor(Visit& visit) : visit(visit) {}
    void processNode(int, int triangle) override { visit(triangle); }
};
}

// Gives candidates, not results: a hull has no tree and offers all its triangles whatever the box,
// so visitors must do their own test.
template <class Visit>
void MeshShape::InBox(const Bounds& box, Visit&& visit) const {
    if (!_tree) {
        for (int i = 0; i < int(triangles.size() / 3); ++i) visit(i);
        return;
    }
    // Bullet clamps a query box to the tree's bounds, so without this test a box far outside could
    // still report triangles at the border.
    if (!box.Intersects(bounds)) return;
    TreeVisitor<Visit> visitor(visit);
    SearchTree()->reportAabbOverlappingNodex(&visitor, ToBullet(box.min), ToBullet(box.max));
}

template <class Visit>
void MeshShape::OnSegment(Vector3 from, Vector3 to, Visit&& visit) const {
    if (!_tree) return InBox(bounds, visit);
    TreeVisitor<Visit> visitor(visit);
    SearchTree()->reportRayOverlappingNodex(&visitor, ToBullet(from), ToBullet(to));
}

Shape Shape::Of(const Convex& convex) {
    Shape shape;
    shape.convex = convex;
    shape.bounds = convex.GetBounds();
    return shape;
}

// The shape keeps bare pointers to the mesh and its points, so the mesh must outlive it.
Shape Shape::Of(const MeshShape& mesh, Vector3 position, Quaternion rotation, Vector3 scale) {
    Shape shape;
    shape.mesh = &mesh;
    shape.convex = Convex::Hull(position, rotation, scale, mesh.points.data(), int(mesh.points.size()));
    if (mesh.convex) {
        shape.bounds = shape.convex.GetBounds();
        return shape;
    }
    // The box around the mesh's own box, rotated.
    Vector3 center = shape.ToWorld(mesh.bounds.Center()), half = mesh.bounds.Extents(), size;
    // Adds up how far each rotated half side reaches along each world axis: half sides of 1 turned
    // by 45 degrees about y reach 0.71 + 0.71 = 1.41 along x.
    for (int axis = 0; axis < 3; ++axis)
        for (int side = 0; side < 3; ++side) size[axis] += Abs(shape.convex.axes[side][axis]) * half[side];
    shape.bounds = {center - size, center + size};
    return shape;
}

bool Shape::IsSolid() const { return !mesh || mesh->convex; }

Vector3 Shape::ToWorld(Vector3 local) const {
    return convex.origin + convex.axes[0] * local.x + convex.axes[1] * local.y + convex.axes[2] * local.z;
}

// Takes an offset from the shape's origin, not a position. The axes are perpendicular and as long
// as the scale, so dividing by the squared length undoes both: with an axis of length 2, an offset
// of 4 along it gives 8 / 4 = 2. The lower limit avoids dividing by zero when a scale is zero.
Vector3 Shape::ToLocal(Vector3 offset) const {
    auto along = [&](Vector3 axis) { return Dot(offset, axis) / Max(axis.SqrLength(), 1e-20f); };
    return {along(convex.axes[0]), along(convex.axes[1]), along(convex.axes[2])};
}

void Shape::Corners(int triangle, Vector3* corners) const {
    for (int k = 0; k < 3; ++k)
        corners[k] = ToWorld(mesh->points[size_t(mesh->triangles[size_t(triangle * 3 + k)])]);
    // A mirrored mesh keeps its outside.
    if (convex.IsMirrored()) std::swap(corners[1], corners[2]);
}

namespace {

Vector3 NormalOf(const Vector3* corners) {
    return Cross(corners[1] - corners[0], corners[2] - corners[0]).Normalized();
}

// The box in the mesh's space around a box in world space.
Bounds ToMeshSpace(const Shape& shape, const Bounds& world) {
    Vector3 center = shape.ToLocal(world.Center() - shape.convex.origin), half = world.Extents(), size;
    for (int axis = 0; axis < 3; ++axis) {
        // The mesh's units shrink as its scale grows: under a scale of 2, a half size of 3 becomes
        // 1.5. The result encloses the rotated box, so it can be larger than needed but misses
        // nothing.
        Vector3 along = shape.convex.axes[axis] / Max(shape.convex.axes[axis].SqrLength(), 1e-20f);
        size[axis] = Abs(along.x) * half.x + Abs(along.y) * half.y + Abs(along.z) * half.z;
    }
    return {center - size, center + size};
}

// Cuts the ray down to the part inside the box.
bool Clip(const Bounds& box, Vector3 origin, Vector3 direction, float& from, float& to) {
    for (int axis = 0; axis < 3; ++axis) {
        // A ray parallel to these two sides would divide by zero; it is either between them all
        // along or misses.
        if (direction[axis] == 0) {
            if (origin[axis] < box.min[axis] || origin[axis] > box.max[axis]) return false;
            continue;
        }
        float a = (box.min[axis] - origin[axis]) / direction[axis],
              b = (box.max[axis] - origin[axis]) / direction[axis];
        from = Max(from, Min(a, b));
        to = Min(to, Max(a, b));
    }
    return from <= to;
}

// Cuts the ray by the pair of faces on each axis. Starting with leave at hit.distance makes boxes
// beyond the limit miss, and hit stays unchanged on a miss.
bool CastRayAtBox(const Convex& box, Vector3 origin, Vector3 direction, SurfaceHit& hit) {
    float enter = -std::numeric_limits<float>::infinity(), leave = hit.distance;
    Vector3 offset = origin - box.origin, normal;
    for (Vector3 axis : box.axes) {
        float length = axis.Length();
        if (length == 0) return false;
        Vector3 unit = axis / length;
        float position = Dot(offset, unit), speed = Dot(direction, unit);
        if (Abs(speed) < 1e-9f) {
            if (Abs(position) > length) return false;
            continue;
        }
        // With a half axis of 1, a position of -3 and a speed of 1, the ray enters at 2 and leaves
        // at 4.
        float near = (-Sign(speed) * length - position) / speed,
              far = (Sign(speed) * length - position) / speed;
        // The ray is inside only once it has passed the near face on each axis, so the last entry
        // counts and gives the normal, which faces the ray.
        if (near > enter) enter = near, normal = unit * -Sign(speed);
        leave = Min(leave, far);
    }
    if (enter < 0 || enter > leave) return false; // starts inside, or misses
    hit.distance = enter;
    hit.normal = normal;
    return true;
}

bool CastRayAtTriangles(const Shape& shape, Vector3 origin, Vector3 direction, bool backFaces,
                        SurfaceHit& hit) {
    float from = 0, to = hit.distance;
    Bounds bounds = shape.bounds;
    // A flat mesh has a box without thickness; the margin keeps rounding from losing the ray
    // there.
    bounds.Expand(0.01f);
    if (!Clip(bounds, origin, direction, from, to)) return false;

    bool found = false;
    Vector3 offset = origin - shape.convex.origin;
    Vector3 start = shape.ToLocal(offset + direction * from), end = shape.ToLocal(offset + direction * to);
    shape.mesh->OnSegment(start, end, [&](int triangle) {
        Vector3 corners[3];
        shape.Corners(triangle, corners);
        Vector3 ab = corners[1] - corners[0], ac = corners[2] - corners[0];
        // Solves origin + direction * distance = corner 0 + ab * v + ac * w. The three unknowns
        // share the divisor facing, which is zero for a ray parallel to the triangle.
        Vector3 across = Cross(direction, ac);
        float facing = Dot(ab, across); // positive from the front
        if (facing == 0 || (facing < 0 && !backFaces)) return;
        Vector3 toOrigin = origin - corners[0];
        float v = Dot(toOrigin, across) / facing;
        Vector3 q = Cross(toOrigin, ab);
        float w = Dot(direction, q) / facing, distance = Dot(ac, q) / facing;
        constexpr float edge = -1e-6f; // so that no ray slips between neighbours
        // Triangles come in the tree's order, not by distance, so only a nearer hit may replace
        // the last one.
        if (v < edge || w < edge || v + w > 1 - edge || distance < 0 || distance >= hit.distance) return;

        found = true;
        hit.distance = distance;
        hit.triangle = triangle;
        // Points to the triangle's front even when the ray came from behind.
        hit.normal = Cross(ab, ac).Normalized();
        if (!shape.mesh->uv.empty()) {
            const int32_t* index = &shape.mesh->triangles[size_t(triangle) * 3];
            Vector2 a = shape.mesh->uv[size_t(index[0])], b = shape.mesh->uv[size_t(index[1])],
                    c = shape.mesh->uv[size_t(index[2])];
            Vector3 local = shape.mesh->points[size_t(index[1])];
            // Corners swaps the last two corners of a mirrored mesh, and v and w belong to the
            // swapped ones, so the uv must follow. The exact comparison works because both sides
            // come from the same calculation.
            if (shape.ToWorld(local) != corners[1]) std::swap(b, c); // mirrored
            hit.uv = a + (b - a) * v + (c - a) * w;
        }
    });
    return found;
}
}

bool CastRay(const Shape& shape, Vector3 origin, Vector3 direction, bool backFaces, SurfaceHit& hit) {
    bool found;
    if (shape.mesh) {
        // A ray that starts inside a hull meets only back faces, so leaving them out lets it pass,
        // as with a box.
        found = CastRayAtTriangles(shape, origin, direction, backFaces && !shape.mesh->convex, hit);
    } else if (shape.convex.IsRound()) {
        Touch touch;
        // A sphere without radius stands for the ray's moving point; Sweep accepts it because the
        // shape itself is round.
        found = Sweep(Convex::Sphere(origin, 0), direction, hit.distance, shape.convex, touch);
        if (found) hit.distance = touch.distance, hit.normal = touch.normal;
    } else {
        // Only the origin and axes are read from here on, so a convex without a radius has to be a
        // box.
        found = CastRayAtBox(shape.convex, origin, direction, hit);
    }
    if (found) hit.point = origin + direction * hit.distance;
    return found;
}

bool CastConvex(const Shape& shape, const Convex& moving, Vector3 direction, SurfaceHit& hit) {
    Touch touch;
    auto take = [&](int triangle) {
        hit.distance = touch.distance;
        hit.point = touch.point;
        hit.normal = touch.normal;
        hit.triangle = triangle;
    };
    if (shape.IsSolid()) {
        // Overlap has to come first, since Sweep must not start from a touch. A body that already
        // touches gets no hit.
        if (Overlap(moving, shape.convex) || !Sweep(moving, direction, hit.distance, shape.convex, touch))
            return false;
        take(-1);
        return true;
    }

    Bounds path = moving.GetBounds(), end = path;
    Vector3 start = path.Center(), reach = path.Extents() + Vector3::One() * 0.01f;
    end.min += direction * hit.distance, end.max += direction * hit.distance;
    path.Encapsulate(end);
    // Only the part of the path near the mesh is searched, so a long cast doesn't gather triangles
    // for nothing.
    path.min = Max(path.min, shape.bounds.min), path.max = Min(path.max, shape.bounds.max);
    if (!path.Intersects(shape.bounds)) return false;
    bool found = false, touched = false;
    shape.mesh->InBox(ToMeshSpace(shape, path), [&](int triangle) {
        // The tree's search can't be stopped from here, so the remaining visits just return.
        if (touched) return;
        Vector3 corners[3];
        shape.Corners(triangle, corners);
        // Most triangles in the box around a slanting path are beside the path.
        Bounds around{Min(corners[0], Min(corners[1], corners[2])) - reach,
                      Max(corners[0], Max(corners[1], corners[2])) + reach};
        // Moving the body's box past the triangle's is the same as moving its center past a box
        // grown by reach. The limit is the nearest hit so far, so triangles behind it drop out
        // too.
        float from = 0, to = hit.distance;
        if (!Clip(around, start, direction, from, to)) return;
        Convex target = Convex::Triangle(corners);
        // One triangle that touches at the start makes the whole cast fail, from whichever side.
        // Otherwise only triangles whose front faces the movement can be hit.
        if (Overlap(moving, target))
            touched = true;
        else if (Dot(NormalOf(corners), direction) < 0 &&
                 Sweep(moving, direction, hit.distance, target, touch)) {
            take(triangle);
            found = true;
        }
    });
    return found && !touched;
}

// Needs a shape with a mesh. The corners live only during the call to visit, and some triangles
// may lie outside the box.
void ForEachTriangle(const Shape& mesh, const Bounds& box, const std::function<void(const Vector3*)>& visit) {
    mesh.mesh->InBox(ToMeshSpace(mesh, box), [&](int triangle) {
        Vector3 corners[3];
        mesh.Corners(triangle, corners);
        visit(corners);
    });
}

bool Touches(const Shape& shape, const Convex& body) {
    if (shape.IsSolid()) return Overlap(body, shape.convex);
    bool touches = false;
    shape.mesh->InBox(ToMeshSpace(shape, body.GetBounds()), [&](int triangle) {
        if (touches) return;
        Vector3 corners[3];
        shape.Corners(triangle, corners);
        touches = Overlap(body, Convex::Triangle(corners));
    });
    return touches;
}

// A point inside a solid shape is its own closest point. Other meshes have no inside, so there the
// answer is on a triangle.
Vector3 ClosestPoint(const Shape& shape, Vector3 point) {
    Convex probe = Convex::Sphere(point, 0);
    if (shape.IsSolid()) {
        Separation way = Separate(probe, shape.convex);
        return way.distance <= 0 ? point : way.pointB;
    }
    Separation nearest;
    nearest.distance = std::numeric_limits<float>::max();
    nearest.pointB = point;
    // Search in growing boxes around the point, so that few triangles are measured.
    Vector3 size = shape.bounds.Size();
    // No point of the mesh can be farther away than this: the way to its box, plus the box's
    // diagonal.
    float farthest = Distance(point, shape.bounds.ClosestPoint(point)) + size.Length();
    // A result within reach is final, because any nearer triangle would have touched the searched
    // box as well. From inside a box with a diagonal of 32, reach goes 1, 2, 4 and so on, up to 64
    // at most.
    for (float reach = Distance(point, shape.bounds.ClosestPoint(point)) + size.Length() / 32;
         nearest.distance > reach; reach *= 2) {
        nearest.distance = std::numeric_limits<float>::max();
        shape.mesh->InBox(ToMeshSpace(shape, Bounds::Around(point, Vector3::One() * (2 * reach))),
                          [&](int triangle) {
                              Vector3 corners[3];
                              shape.Corners(triangle, corners);
                              Separation way = Separate(probe, Convex::Triangle(corners));
                              if (way.distance < nearest.distance) nearest = way;
                          });
        if (reach > farthest) break;
    }
    return nearest.pointB;
}

// For a mesh, the answer is that of the single deepest or nearest candidate. If no triangle is
// near the body's box, the distance stays at the largest float and the normal means nothing.
Separation Separate(const Convex& body, const Shape& shape) {
    if (shape.IsSolid()) return Separate(body, shape.convex);
    Separation deepest;
    deepest.distance = std::numeric_limits<float>::max();
    shape.mesh->InBox(ToMeshSpace(shape, body.GetBounds()), [&](int triangle) {
        Vector3 corners[3];
        shape.Corners(triangle, corners);
        Separation way = Separate(body, Convex::Triangle(corners));
        Vector3 front = NormalOf(corners);
        if (way.distance < 0 && Dot(way.normal, front) <= 0.01f) {
            // The body's core has gone through the triangle: out to the front.
            way.normal = front;
            // The support point against the front, less the radius, is the body's lowest point
            // over the triangle's plane. A sphere of radius 0.5 with its center 0.2 behind gives
            // -0.2 - 0.5 = -0.7, so it has to move 0.7 to the front.
            way.distance = Dot(body.origin + body.Support(-front) - corners[0], front) - body.radius;
            way.pointA = body.origin + body.Support(-front) - front * body.radius;
            way.pointB = way.pointA - front * way.distance;
        }
        if (way.distance < deepest.distance) deepest = way;
    });
    return deepest;
}
