// Solids made of flat polygons, and the few ways to make them: turned, drawn along a path, cut from an
// outline, wrapped round points. They stand on the origin, unless said otherwise; outlines may go round
// either way.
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
    struct Polygon { // convex; faces along the turn of its corners, as a triangle does
        uint32_t first, count;
    };
    std::vector<Corner> corners;
    std::vector<Polygon> polygons;

    // Without texture coordinates, the polygon gets those of the axis that it faces most.
    void Add(std::span<const Vector3> polygon, std::span<const Vector2> uv = {});
    void Add(std::initializer_list<Vector3> polygon) { Add(std::span(polygon.begin(), polygon.size())); }
};

namespace Solids {

// `round` is the radius of all edges; `steps` of them make a quarter turn. With 1 the edges are cut straight
// and yet shade as round.
Facets Box(Vector3 size, float round, int steps);

// A profile (radius, height) turned round the y axis by `degrees`. A closed profile makes a ring.
Facets Lathe(std::span<const Vector2> profile, bool closed, int sides, float degrees = 360);

// A tube with one radius for each point of the path, or one for all, measured to the middle of its sides.
// Closed: the path's end meets its start.
Facets Tube(std::span<const Vector3> path, std::span<const float> radii, bool closed, int sides);

// An outline (x, y), centred in z. `round` cuts the edges of its front and back.
Facets Extrusion(std::span<const Vector2> outline, float depth, float round);

// The smallest convex solid that holds all points.
Facets Hull(std::span<const Vector3> points);

// Rounds the inner corners of a path.
std::vector<Vector3> RoundedPath(std::span<const Vector3> path, bool closed, float radius, int steps);
}
