// Solids made of flat polygons, and the few ways to make them: turned on a lathe, drawn along a path, cut
// from an outline, wrapped round points. They stand on the origin, unless stated otherwise; outlines can run
// either way round.
#pragma once

#include "engine/math/Vector.h"

#include <cstdint>
#include <span>
#include <vector>

struct Facets {
    struct Corner {
        Vector3 position;
        Vector2 uv; // metres along the surface
    };
    struct Polygon { // convex; its corners run the same way round as a triangle's
        uint32_t first, count;
    };
    std::vector<Corner> corners;
    std::vector<Polygon> polygons;

    // Without texture coordinates, the polygon gets those of the axis it faces most.
    void Add(std::span<const Vector3> polygon, std::span<const Vector2> uv = {});
    void Add(std::initializer_list<Vector3> polygon) { Add(std::span(polygon.begin(), polygon.size())); }
};

namespace Solids {

// `round` is the radius of all edges; a quarter turn takes `steps` steps. With 1 the edges are cut straight
// but still shaded as round.
Facets Box(Vector3 size, float round, int steps);

// A profile (radius, height) turned round the y axis by `degrees`. A closed profile makes a ring.
Facets Lathe(std::span<const Vector2> profile, bool closed, int sides, float degrees = 360);

// A tube with a radius for each point of the path, or one for all, measured to the middle of its sides. If
// closed, the path's end meets its start.
Facets Tube(std::span<const Vector3> path, std::span<const float> radii, bool closed, int sides);

// An outline (x, y), centred in z. `round` cuts off its front and back edges.
Facets Extrusion(std::span<const Vector2> outline, float depth, float round);

// The smallest convex solid that contains all points.
Facets Hull(std::span<const Vector3> points);

// Rounds the inner corners of a path.
std::vector<Vector3> RoundedPath(std::span<const Vector3> path, bool closed, float radius, int steps);
}
