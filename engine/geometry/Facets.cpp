#include "engine/geometry/Facets.h"

#include <algorithm>
#include <array>

namespace {

Vector3 NormalOf(std::span<const Vector3> polygon) {
    Vector3 sum;
    for (size_t i = 2; i < polygon.size(); ++i)
        sum += Cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
    return sum;
}

float Area(std::span<const Vector2> outline) { // positive if it runs counter-clockwise
    float twice = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        Vector2 a = outline[i], b = outline[(i + 1) % outline.size()];
        twice += a.x * b.y - b.x * a.y;
    }
    return twice / 2;
}

std::vector<Vector2> CounterClockwise(std::span<const Vector2> outline) {
    std::vector<Vector2> turned(outline.begin(), outline.end());
    if (Area(outline) < 0) std::reverse(turned.begin(), turned.end());
    return turned;
}

// Ear clipping of a counter-clockwise outline.
std::vector<std::array<int, 3>> Triangulate(std::span<const Vector2> outline) {
    auto turn = [&](int a, int b, int c) {
        Vector2 u = outline[b] - outline[a], v = outline[c] - outline[a];
        return u.x * v.y - u.y * v.x;
    };
    std::vector<int> left(outline.size());
    for (size_t i = 0; i < left.size(); ++i) left[i] = int(i);
    std::vector<std::array<int, 3>> triangles;
    while (left.size() > 2) {
        size_t ear = 0, count = left.size();
        for (size_t i = 0; i < count; ++i) {
            int a = left[(i + count - 1) % count], b = left[i], c = left[(i + 1) % count];
            bool free = turn(a, b, c) > 0;
            for (size_t j = 0; free && j < count; ++j) {
                int p = left[j];
                if (p != a && p != b && p != c)
                    free = turn(a, b, p) < 0 || turn(b, c, p) < 0 || turn(c, a, p) < 0;
            }
            if (free) {
                ear = i;
                break;
            }
        }
        triangles.push_back({left[(ear + count - 1) % count], left[ear], left[(ear + 1) % count]});
        left.erase(left.begin() + long(ear));
    }
    return triangles;
}

// Moves each side of a counter-clockwise outline inward.
std::vector<Vector2> Inset(std::span<const Vector2> outline, float by) {
    std::vector<Vector2> inner;
    for (size_t i = 0, count = outline.size(); i < count; ++i) {
        Vector2 before = (outline[i] - outline[(i + count - 1) % count]).Normalized();
        Vector2 after = (outline[(i + 1) % count] - outline[i]).Normalized();
        Vector2 a(-before.y, before.x), b(-after.y, after.x); // inward
        inner.push_back(outline[i] + (a + b) * (by / Max(1 + Dot(a, b), 0.2f)));
    }
    return inner;
}
}

void Facets::Add(std::span<const Vector3> polygon, std::span<const Vector2> uv) {
    Vector3 normal = NormalOf(polygon);
    if (normal.SqrLength() < 1e-16f) return; // collapsed into a line, as at the tip of a cone
    Vector3 size(Abs(normal.x), Abs(normal.y), Abs(normal.z));
    polygons.push_back({uint32_t(corners.size()), uint32_t(polygon.size())});
    for (size_t i = 0; i < polygon.size(); ++i) {
        Vector3 p = polygon[i];
        Vector2 flat = size.y >= size.x && size.y >= size.z ? Vector2(p.x, p.z)
                       : size.x > size.z                    ? Vector2(p.z, p.y)
                                                            : Vector2(p.x, p.y);
        corners.push_back({p, uv.empty() ? flat : uv[i]});
    }
}

namespace Solids {

Facets Box(Vector3 size, float round, int steps) {
    Facets box;
    Vector3 half = size * 0.5f, middle(0, half.y, 0);
    round = Min(round, Min(half.x, Min(half.y, half.z)));
    // Each of the six sides is a grid whose lines are spread over half of the rounding, the flat part and the
    // other half. Straight cuts have no such halves: the sides are flat, and edges and corners join them.
    bool straight = steps <= 1;
    int perHalf = round <= 0 || straight ? 0 : steps / 2 + steps % 2;
    int lines = perHalf * 2 + 2;
    auto point = [&](int side, int i, int j) {
        int axis = side / 2, u = (axis + 1) % 3, v = (axis + 2) % 3;
        float sign = side % 2 ? 1.0f : -1.0f;
        auto slope = [&](int line) { // tangent of the angle from the side's own direction
            int step = line <= perHalf ? line - perHalf : line - perHalf - 1;
            return perHalf ? Tan(Pi / 4 * float(step) / float(perHalf)) : 0.0f;
        };
        Vector3 out;
        out[axis] = sign, out[u] = slope(i), out[v] = slope(j);
        Vector3 center = half - Vector3(round, round, round);
        center[axis] *= sign;
        center[u] *= i <= perHalf ? -1 : 1;
        center[v] *= j <= perHalf ? -1 : 1;
        return middle + center + out.Normalized() * round;
    };
    for (int side = 0; side < 6; ++side)
        for (int i = 0; i + 1 < lines; ++i)
            for (int j = 0; j + 1 < lines; ++j) {
                Vector3 quad[4] = {point(side, i, j), point(side, i + 1, j), point(side, i + 1, j + 1),
                                   point(side, i, j + 1)};
                if (side % 2 == 0) std::swap(quad[1], quad[3]);
                box.Add(quad);
            }
    if (round <= 0 || !straight) return box;

    // The cuts, turned outward: the solid is convex.
    auto outward = [&](std::span<Vector3> polygon) {
        if (Dot(NormalOf(polygon), polygon[0] - middle) < 0) std::reverse(polygon.begin(), polygon.end());
        box.Add(polygon);
    };
    auto corner = [&](int axis, Vector3 signs) { // the corner of the side that faces along `axis`
        Vector3 p = half - Vector3(round, round, round);
        p[axis] = half[axis];
        return middle + p * signs;
    };
    for (int along = 0; along < 3; ++along)
        for (int edge = 0; edge < 4; ++edge) {
            int a = (along + 1) % 3, b = (along + 2) % 3;
            Vector3 low, high;
            low[a] = high[a] = edge & 1 ? 1.0f : -1.0f;
            low[b] = high[b] = edge & 2 ? 1.0f : -1.0f;
            low[along] = -1, high[along] = 1;
            Vector3 quad[4] = {corner(a, low), corner(a, high), corner(b, high), corner(b, low)};
            outward(quad);
        }
    for (int i = 0; i < 8; ++i) {
        Vector3 signs(i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f);
        Vector3 triangle[3] = {corner(0, signs), corner(1, signs), corner(2, signs)};
        outward(triangle);
    }
    return box;
}

Facets Lathe(std::span<const Vector2> given, bool closed, int sides, float degrees) {
    Facets solid;
    // The outside is to the right of a rising open profile; a closed one runs counter-clockwise.
    std::vector<Vector2> profile(given.begin(), given.end());
    bool solidOfItself = closed || (given.front().x == 0 && given.back().x == 0);
    if (solidOfItself) profile = CounterClockwise(given);
    std::vector<Vector2> section = profile;
    if (closed) profile.push_back(profile.front());

    auto point = [&](Vector2 p, int side) {
        float angle = degrees * DegToRad * float(side) / float(sides);
        if (side == sides && degrees == 360) angle = 0;
        return Vector3(p.x * Sin(angle), p.y, p.x * Cos(angle));
    };
    float widest = 0, along = 0;
    for (Vector2 p : profile) widest = Max(widest, p.x);
    for (size_t i = 0; i + 1 < profile.size(); ++i) {
        Vector2 a = profile[i], b = profile[i + 1];
        float next = along + Distance(a, b);
        bool flat = a.y == b.y; // as seen from above, where the axis's own coordinates suit it better
        for (int side = 0; side < sides; ++side) {
            float left = widest * degrees * DegToRad * float(side) / float(sides);
            float right = widest * degrees * DegToRad * float(side + 1) / float(sides);
            Vector3 quad[4] = {point(a, side), point(a, side + 1), point(b, side + 1), point(b, side)};
            Vector2 uv[4] = {{left, along}, {right, along}, {right, next}, {left, next}};
            if (a.x == 0) { // a tip is a triangle
                quad[1] = quad[2], quad[2] = quad[3], uv[1] = uv[2], uv[2] = uv[3];
                solid.Add(std::span(quad, 3), flat ? std::span<Vector2>() : std::span(uv, 3));
            } else if (b.x == 0) {
                solid.Add(std::span(quad, 3), flat ? std::span<Vector2>() : std::span(uv, 3));
            } else {
                solid.Add(quad, flat ? std::span<Vector2>() : std::span(uv));
            }
        }
        along = next;
    }
    if (degrees == 360 || !solidOfItself) return solid;

    // The two cut faces, if it isn't a full turn.
    for (auto [a, b, c] : Triangulate(section)) {
        solid.Add({point(section[a], 0), point(section[b], 0), point(section[c], 0)});
        solid.Add({point(section[c], sides), point(section[b], sides), point(section[a], sides)});
    }
    return solid;
}

Facets Tube(std::span<const Vector3> path, std::span<const float> radii, bool closed, int sides) {
    Facets tube;
    size_t count = path.size();
    float toCorner = 1 / Cos(Pi / float(sides));
    auto radius = [&](size_t i) { return radii[std::min(i, radii.size() - 1)] * toCorner; };
    auto direction = [&](size_t i) { return (path[(i + 1) % count] - path[i % count]).Normalized(); };

    // Each joint's ring lies in the plane between its two neighbours, and continues the ring before it, so
    // that the tube doesn't twist.
    std::vector<std::vector<Vector3>> rings(count, std::vector<Vector3>(size_t(sides)));
    Vector3 first = direction(0);
    Vector3 across = Cross(Abs(first.y) > 0.9f ? Vector3::Forward() : Vector3::Up(), first).Normalized();
    Vector3 last = first;
    for (size_t i = 0; i < count; ++i) {
        bool start = i == 0 && !closed, end = i + 1 == count && !closed;
        Vector3 in = start ? direction(0) : direction(i + count - 1);
        Vector3 out = end ? in : direction(i);
        across =
            (across - (last + in) * (2 * Dot(across, in) / Max((last + in).SqrLength(), 1e-6f))).Normalized();
        last = in;
        Vector3 up = Cross(in, across), plane = (in + out).Normalized();
        for (int side = 0; side < sides; ++side) {
            float angle = 2 * Pi * (float(side) + 0.5f) / float(sides);
            Vector3 offset = (across * Cos(angle) + up * Sin(angle)) * radius(i);
            offset -=
                in * (Dot(offset, plane) / Max(Dot(in, plane), 0.3f)); // on to the plane, along the tube
            rings[i][size_t(side)] = path[i] + offset;
        }
    }

    float along = 0;
    for (size_t i = 0; i + (closed ? 0 : 1) < count; ++i) {
        size_t j = (i + 1) % count;
        float next = along + Distance(path[i], path[j]);
        for (int side = 0; side < sides; ++side) {
            size_t a = size_t(side), b = size_t(side + 1) % size_t(sides);
            float left = 2 * Pi * radius(0) * float(side) / float(sides);
            float right = 2 * Pi * radius(0) * float(side + 1) / float(sides);
            Vector3 quad[4] = {rings[i][a], rings[i][b], rings[j][b], rings[j][a]};
            Vector2 uv[4] = {{left, along}, {right, along}, {right, next}, {left, next}};
            tube.Add(quad, uv);
        }
        along = next;
    }
    if (closed) return tube;
    tube.Add(rings.back());
    std::reverse(rings[0].begin(), rings[0].end());
    tube.Add(rings[0]);
    return tube;
}

Facets Extrusion(std::span<const Vector2> given, float depth, float round) {
    Facets solid;
    std::vector<Vector2> outline = CounterClockwise(given);
    std::vector<Vector2> face = round > 0 ? Inset(outline, round) : outline;
    float back = depth / 2, side = back - round;
    auto at = [](Vector2 p, float z) { return Vector3(p.x, p.y, z); };

    for (auto [a, b, c] : Triangulate(outline)) {
        solid.Add({at(face[c], -back), at(face[b], -back), at(face[a], -back)});
        solid.Add({at(face[a], back), at(face[b], back), at(face[c], back)});
    }
    float along = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        size_t j = (i + 1) % outline.size();
        float next = along + Distance(outline[i], outline[j]);
        Vector3 quad[4] = {at(outline[i], -side), at(outline[j], -side), at(outline[j], side),
                           at(outline[i], side)};
        Vector2 uv[4] = {{along, 0}, {next, 0}, {next, side * 2}, {along, side * 2}};
        solid.Add(quad, uv);
        if (round > 0) {
            solid.Add({at(face[i], -back), at(face[j], -back), at(outline[j], -side), at(outline[i], -side)});
            solid.Add({at(outline[i], side), at(outline[j], side), at(face[j], back), at(face[i], back)});
        }
        along = next;
    }
    return solid;
}

Facets Hull(std::span<const Vector3> points) {
    // Starts from a tetrahedron and adds one point at a time: the faces that see it are replaced by a cone
    // from their common edge to the point.
    Facets hull;
    auto farthest = [&](auto&& measure) {
        return int(std::max_element(points.begin(), points.end(),
                                    [&](Vector3 a, Vector3 b) { return measure(a) < measure(b); }) -
                   points.begin());
    };
    int a = farthest([](Vector3 p) { return -p.x; });
    int b = farthest([&](Vector3 p) { return (p - points[a]).SqrLength(); });
    Vector3 line = points[b] - points[a];
    int c = farthest([&](Vector3 p) { return Cross(line, p - points[a]).SqrLength(); });
    Vector3 plane = Cross(line, points[c] - points[a]);
    int d = farthest([&](Vector3 p) { return Abs(Dot(plane, p - points[a])); });
    float volume = Dot(plane, points[d] - points[a]);
    if (Abs(volume) < 1e-12f) return hull;
    if (volume > 0) std::swap(b, c);

    std::vector<std::array<int, 3>> faces{{a, b, c}, {a, d, b}, {b, d, c}, {c, d, a}};
    for (int i = 0; i < int(points.size()); ++i) {
        std::vector<std::array<int, 3>> kept;
        std::vector<std::pair<int, int>> edges; // of the faces that see the point
        for (auto face : faces) {
            Vector3 origin = points[face[0]];
            Vector3 normal = Cross(points[face[1]] - origin, points[face[2]] - origin).Normalized();
            if (Dot(normal, points[i] - origin) < 1e-5f) {
                kept.push_back(face);
                continue;
            }
            for (int k = 0; k < 3; ++k) {
                std::pair edge(face[k], face[(k + 1) % 3]);
                auto twin = std::find(edges.begin(), edges.end(), std::pair(edge.second, edge.first));
                if (twin == edges.end())
                    edges.push_back(edge);
                else
                    edges.erase(twin); // inside the hole
            }
        }
        for (auto [from, to] : edges) kept.push_back({from, to, i});
        faces = std::move(kept);
    }
    for (auto face : faces) hull.Add({points[face[0]], points[face[1]], points[face[2]]});
    return hull;
}

std::vector<Vector3> RoundedPath(std::span<const Vector3> path, bool closed, float radius, int steps) {
    std::vector<Vector3> round;
    size_t count = path.size();
    for (size_t i = 0; i < count; ++i) {
        Vector3 corner = path[i];
        if (!closed && (i == 0 || i + 1 == count)) {
            round.push_back(corner);
            continue;
        }
        Vector3 toLast = path[(i + count - 1) % count] - corner, toNext = path[(i + 1) % count] - corner;
        float half = Angle(toLast, toNext) / 2 * DegToRad;
        // The circle touches both sides at the same distance from the corner, at most halfway along them.
        float reach = Min(radius / Max(Tan(half), 1e-3f), Min(toLast.Length(), toNext.Length()) * 0.49f);
        if (half > 0.49f * Pi) {
            round.push_back(corner);
            continue;
        }
        Vector3 middle = (toLast.Normalized() + toNext.Normalized()).Normalized();
        Vector3 center = corner + middle * (reach / Cos(half));
        Vector3 from = corner + toLast.Normalized() * reach - center,
                to = corner + toNext.Normalized() * reach - center;
        for (int step = 0; step <= steps; ++step)
            round.push_back(center + Slerp(from, to, float(step) / float(steps)));
    }
    return round;
}
}
