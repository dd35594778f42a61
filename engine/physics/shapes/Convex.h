// Convex bodies, and the one question that all queries and sweeps come down to: how far apart are two of
// them?
//
// A convex body is a core made round by a radius. The core is the hull of some points, or all sums of up to
// three half axes: no axes for a sphere, one for a capsule, three for a box.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"

struct Convex {
    Vector3 origin;
    Vector3 axes[3]; // half axes; or, with points, the axes of the space that they are in, with its scale
    int axisCount = 0;
    const Vector3* points = nullptr;
    int pointCount = 0;
    float radius = 0;

    static Convex Sphere(Vector3 center, float radius);
    static Convex Capsule(Vector3 center, Vector3 halfAxis, float radius);
    static Convex Box(Vector3 center, Quaternion rotation, Vector3 halfSize);
    static Convex Hull(Vector3 origin, Quaternion rotation, Vector3 scale, const Vector3* points, int count);
    static Convex Triangle(const Vector3* corners); // they must outlive it

    Vector3 Support(Vector3 direction) const; // the core's farthest point that way, from the origin
    Bounds GetBounds() const;
    bool IsRound() const { return radius > 0; }
    bool IsMirrored() const { return Dot(Cross(axes[0], axes[1]), axes[2]) < 0; }
};

struct Separation {
    float distance = 0;     // negative: how deep the bodies overlap
    Vector3 normal;         // from b towards a
    Vector3 pointA, pointB; // the nearest surface points, or the deepest
};
Separation Separate(const Convex& a, const Convex& b);

// Whether a and b touch, without asking how deep.
bool Overlap(const Convex& a, const Convex& b);

// How far `moving` gets along the unit direction before it touches `target`. One of them must be round, and
// they must not be touching at the start.
struct Touch {
    float distance = 0;
    Vector3 point, normal; // on the target, towards the moving body
};
bool Sweep(const Convex& moving, Vector3 direction, float maxDistance, const Convex& target, Touch& touch);
