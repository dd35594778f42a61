// Boxes, rays, planes and rectangles as plain values.
#pragma once

#include "engine/math/Vector.h"

#include <utility>

// An axis-aligned box. A default one is the single point at the origin, so points added to it by
// Encapsulate give a box that includes the origin too; start from the first point instead.
struct Bounds {
    Vector3 min, max;

    static Bounds Around(Vector3 center, Vector3 size) {
        return {center - size * 0.5f, center + size * 0.5f};
    }
    Vector3 Center() const { return (min + max) * 0.5f; }
    Vector3 Size() const { return max - min; }
    Vector3 Extents() const { return (max - min) * 0.5f; }
    bool Contains(Vector3 p) const {
        return p.x >= min.x && p.x <= max.x && p.y >= min.y && p.y <= max.y && p.z >= min.z && p.z <= max.z;
    }
    // Boxes that only touch count as intersecting, as points on the surface count as contained.
    bool Intersects(const Bounds& b) const {
        return min.x <= b.max.x && max.x >= b.min.x && min.y <= b.max.y && max.y >= b.min.y &&
               min.z <= b.max.z && max.z >= b.min.z;
    }
    Vector3 ClosestPoint(Vector3 p) const { return Max(min, Min(max, p)); }
    void Encapsulate(Vector3 p) { min = Min(min, p), max = Max(max, p); }
    void Encapsulate(const Bounds& b) { min = Min(min, b.min), max = Max(max, b.max); }
    // A negative margin shrinks the box, and more than half its size puts min above max.
    void Expand(float margin) { min -= {margin, margin, margin}, max += {margin, margin, margin}; }
    bool operator==(const Bounds&) const = default;
};

struct Ray {
    Vector3 origin, direction;
    // The distance is in lengths of `direction`, so it is a true distance only if that is a unit
    // vector.
    Vector3 At(float distance) const { return origin + direction * distance; }
};

struct Triangle {
    Vector3 a, b, c;
    Vector3 ClosestPoint(Vector3 p) const;
};

// Points p with Dot(normal, p) + distance == 0; above the plane, that sum is positive.
struct Plane {
    Vector3 normal;
    float distance = 0;
    // The normal is kept as given. Height is a true distance only for a unit normal; one of length
    // 2 doubles it.
    static Plane Through(Vector3 point, Vector3 normal) { return {normal, -Dot(normal, point)}; }
    float Height(Vector3 p) const { return Dot(normal, p) + distance; }
};

struct Rect {
    float x = 0, y = 0, width = 0, height = 0;
    // The far edges are left out, so rectangles side by side don't share points: with x = 0 and
    // width = 10, 0 is inside and 10 isn't.
    bool Contains(Vector2 p) const { return p.x >= x && p.x < x + width && p.y >= y && p.y < y + height; }
    Vector2 Center() const { return {x + width * 0.5f, y + height * 0.5f}; }
    Vector2 Size() const { return {width, height}; }
    bool operator==(const Rect&) const = default;
};
