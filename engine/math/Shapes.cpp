/*
 * Finds the point of a triangle nearest to p: on the face if p lies over it, else on the edges,
 * which also serve triangles without area.
 */
#include "engine/math/Shapes.h"

Vector3 Triangle::ClosestPoint(Vector3 p) const {
    Vector3 normal = Cross(b - a, c - a), best = a;
    float size = normal.SqrLength();
    // The height of p over the plane cancels out here, so p needn't be projected first.
    auto isWithin = [&](Vector3 from, Vector3 to) { return Dot(Cross(to - from, p - from), normal) >= 0; };
    if (size > 0 && isWithin(a, b) && isWithin(b, c) && isWithin(c, a))
        return p - normal * (Dot(p - a, normal) / size);
    for (auto [from, to] : {std::pair(a, b), {b, c}, {c, a}}) {
        Vector3 edge = to - from;
        float length = edge.SqrLength();
        Vector3 near = from + edge * (length > 0 ? Clamp01(Dot(p - from, edge) / length) : 0);
        if ((near - p).SqrLength() < (best - p).SqrLength()) best = near;
    }
    return best;
}
