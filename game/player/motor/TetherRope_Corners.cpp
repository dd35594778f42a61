// Where a cord bends around boxes, spheres, capsules and other shapes.
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/SphereCollider.h"
#include "game/player/motor/TetherRope.h"

namespace {

float Detour(Vector3 corner, Vector3 a, Vector3 b) { return Distance(a, corner) + Distance(corner, b); }

// The point of the segment from `start` to `end` that is closest to the line through `a` and `b`.
Vector3 ClosestToLine(Vector3 start, Vector3 end, Vector3 a, Vector3 b) {
    // Both lengths here are squared. The line through a and b counts as endless, while the result
    // is clamped to the segment.
    Vector3 way = end - start, line = b - a, between = start - a;
    float length = Dot(way, way), lineLength = Dot(line, line);
    // A segment without length has one point to offer, and the divisions below would fail on it.
    if (length < 1e-4f) return start;
    float along = Dot(way, between), share;
    if (lineLength < 1e-4f) {
        // Here a and b coincide, so this is the point closest to a.
        share = -along / length;
    } else {
        float common = Dot(way, line);
        float apart = length * lineLength - common * common;
        // For a segment from (0, 0, 0) to (0, 4, 0) and a line from (1, 1, -3) to (1, 1, 3), this
        // is 144 / 576 = 0.25, the point at height 1. Parallel lines have no single closest point
        // and take the middle.
        share = Abs(apart) > 1e-4f ? (common * Dot(line, between) - along * lineLength) / apart : 0.5f;
    }
    return start + way * Clamp01(share);
}
}

bool TetherRope::IsUsable(Vector3 corner, Vector3 a, Vector3 b) const {
    // One free side is enough, because UpdateWrapping searches the new segments again and can bend
    // the blocked one too.
    return !IsBlocked(a, corner) || !IsBlocked(b, corner);
}

TetherRope::Corner TetherRope::FindBestWrapCorner(Vector3 a, Vector3 b, const Collider& thing) const {
    // Both calls pass a and b in the same order, so a box, sphere or capsule yields the same
    // corner from either side. For other shapes the corner depends on which surface point the ray
    // hits. On a tie the first one wins.
    Corner there = FindWrapPointInDirection(a, b, a, b, thing);
    Corner back = FindWrapPointInDirection(b, a, a, b, thing);
    if (!there || !back) return there ? there : back;
    return Detour(*back, a, b) < Detour(*there, a, b) ? back : there;
}

TetherRope::Corner TetherRope::FindWrapPointInDirection(Vector3 from, Vector3 to, Vector3 a, Vector3 b,
                                                        const Collider& thing) const {
    RaycastHit hit;
    if (!Physics::Raycast(from, (to - from).Normalized(), hit, Distance(from, to), _layers,
                          Physics::Triggers::Ignore))
        return {};
    if (auto* box = dynamic_cast<const BoxCollider*>(&thing)) return FindBoxEdgeWrapPoint(a, b, *box);
    if (auto* sphere = dynamic_cast<const SphereCollider*>(&thing)) return FindSphereWrapPoint(a, b, *sphere);
    if (auto* capsule = dynamic_cast<const CapsuleCollider*>(&thing))
        return FindCapsuleWrapPoint(a, b, *capsule);
    // Other shapes have no edges or radius to work with, so the cord bends just off the point that
    // was hit.
    Vector3 corner = hit.point + hit.normal * wrapRadius;
    return IsUsable(corner, a, b) ? Corner(corner) : Corner();
}

TetherRope::Corner TetherRope::FindBoxEdgeWrapPoint(Vector3 a, Vector3 b, const BoxCollider& box) const {
    // The bits of the number choose the signs: 4 for x, 2 for y and 1 for z. Number 5 is the
    // corner at +x, -y, +z.
    auto cornerOf = [&](int number) {
        Vector3 half = box.Size() * 0.5f;
        return box.transform.ToWorldPoint(box.Center() + Vector3(number & 4 ? half.x : -half.x,
                                                                 number & 2 ? half.y : -half.y,
                                                                 number & 1 ? half.z : -half.z));
    };
    Vector3 center = box.transform.ToWorldPoint(box.Center());
    Corner best;
    for (int direction : {1, 2, 4}) // along z, y and x, four edges each
        for (int number = 0; number < 8; ++number) {
            // Starting from the corners without this bit visits an edge once: for direction 4
            // these are 0-4, 1-5, 2-6 and 3-7.
            if (number & direction) continue;
            Vector3 edge = ClosestToLine(cornerOf(number), cornerOf(number | direction), a, b);
            Vector3 corner = edge + (edge - center).Normalized() * wrapRadius;
            // Comparing lengths first saves the line casts for edges that could not win.
            if ((!best || Detour(corner, a, b) < Detour(*best, a, b)) && IsUsable(corner, a, b))
                best = corner;
        }
    return best;
}

TetherRope::Corner TetherRope::FindSphereWrapPoint(Vector3 a, Vector3 b, const SphereCollider& sphere) const {
    Vector3 center = sphere.transform.ToWorldPoint(sphere.Center()), scale = sphere.transform.WorldScale();
    float radius = sphere.Radius() * Max(scale.x, Max(scale.y, scale.z)) + wrapRadius;
    // Around the axis of the plane through both ends and the centre; if they are in line, any axis will do.
    Vector3 out = a - center;
    Vector3 axis = Cross(out, b - center).Normalized();
    // The cross product vanishes when a, b and the centre are in line. Up fails in turn if a is
    // straight above or below the centre, and then Right serves.
    if (axis.SqrLength() < 0.001f) axis = Cross(out, Vector3::Up()).Normalized();
    if (axis.SqrLength() < 0.001f) axis = Cross(out, Vector3::Right()).Normalized();
    return PickTangent(center, out, axis, radius, a, b);
}

TetherRope::Corner TetherRope::FindCapsuleWrapPoint(Vector3 a, Vector3 b,
                                                    const CapsuleCollider& capsule) const {
    Vector3 center = capsule.transform.ToWorldPoint(capsule.Center());
    Vector3 scale = capsule.transform.WorldScale(), local;
    local[capsule.Axis()] = 1;
    Vector3 axis = capsule.transform.ToWorldDirection(local);
    // The height includes both round caps: height 4 and radius 0.6 leave 1.4 on either side at
    // scale 1. A capsule too short for a straight part shrinks to a point here and is handled like
    // a sphere.
    float half = Max(scale[capsule.Axis()] * (capsule.Height() / 2 - capsule.Radius()), 0);
    scale[capsule.Axis()] = 1;
    float radius = capsule.Radius() * Max(scale.x, Max(scale.y, scale.z)) + wrapRadius;
    Vector3 core = ClosestToLine(center - axis * half, center + axis * half, a, b);
    // Dropping the part along the axis reduces the capsule to a circle around the nearest core
    // point.
    return PickTangent(core, ProjectOnPlane(a - core, axis), axis, radius, a, b);
}

// Of the two points where a line from `a` touches the round shape, returns the one with the shorter way.
TetherRope::Corner TetherRope::PickTangent(Vector3 center, Vector3 out, Vector3 axis, float radius, Vector3 a,
                                           Vector3 b) const {
    float distance = out.Length();
    // From within the radius no tangent exists, and Acos would get a value above 1.
    if (distance <= radius) return {};
    // The touching point, the centre and a form a right angle, so the cosine is radius / distance:
    // 0.7 / 1.4 gives 60 degrees to either side of out.
    float angle = Acos(radius / distance) * RadToDeg;
    Corner best;
    for (float turn : {angle, -angle}) {
        Vector3 corner = center + Quaternion::AngleAxis(turn, axis) * out * (radius / distance);
        if (IsUsable(corner, a, b) && (!best || Detour(corner, a, b) < Detour(*best, a, b))) best = corner;
    }
    return best;
}
