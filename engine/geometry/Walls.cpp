/*
 * Builds the walls outside a room's plan as faces and as boxes for the solid parts, leaving the
 * openings free. The plan is first put in one direction, and each opening is handed to its nearest
 * side. Each side is then divided into columns and rows, cut at the openings' edges and the bands'
 * tops, so that a cell is either solid or open as a whole. Faces are gathered by colour band and
 * joined at the end; boxes go straight into the model.
 */
#include "engine/geometry/Walls.h"

#include "engine/geometry/Facets.h"

#include <algorithm>

Model BuildWalls(const Walls& walls, int material) {
    std::vector<Vector2> plan = walls.plan;
    // Twice the signed area, positive if the corners run anticlockwise with x to the right and z
    // up. A room listed as (0,0), (4,0), (4,3), (0,3) gives 24 and keeps its order.
    float area = 0;
    for (size_t i = 0; i < plan.size(); ++i) {
        Vector2 a = plan[i], b = plan[(i + 1) % plan.size()];
        area += a.x * b.y - b.x * a.y;
    }
    if (area < 0) std::reverse(plan.begin(), plan.end()); // now the room is to the left of each wall

    struct Side {
        Vector2 from, along; // its first corner and its direction
        float length;
        std::vector<Walls::Opening> openings; // `at.x` is their middle along the wall
    };
    std::vector<Side> sides;
    for (size_t i = 0; i < plan.size(); ++i) {
        Vector2 way = plan[(i + 1) % plan.size()] - plan[i];
        sides.push_back({plan[i], way.Normalized(), way.Length(), {}});
    }
    for (Walls::Opening opening : walls.openings) {
        auto distance = [&](const Side& side) {
            Vector2 p = opening.at - side.from;
            // Clamping measures to the wall itself, not to the endless line through it, so a
            // distant wall on the same line doesn't win.
            return Distance(p, side.along * Clamp(Dot(p, side.along), 0.0f, side.length));
        };
        Side& nearest = *std::min_element(sides.begin(), sides.end(), [&](const Side& a, const Side& b) {
            return distance(a) < distance(b);
        });
        // From here on x counts from the side's first corner. The loop works on a copy, so the
        // caller's openings stay as they were.
        opening.at = {Dot(opening.at - nearest.from, nearest.along), 0};
        nearest.openings.push_back(opening);
    }

    // All walls are cut at the same heights, so that there are no seams where they meet.
    std::vector<float> heights{0, walls.height};
    for (const Walls::Band& band : walls.bands) heights.push_back(band.top);
    for (const Walls::Opening& opening : walls.openings)
        heights.push_back(opening.sill), heights.push_back(opening.top);
    auto tidy = [](std::vector<float>& cuts, float end) {
        std::sort(cuts.begin(), cuts.end());
        cuts.erase(std::unique(cuts.begin(), cuts.end(), [](float a, float b) { return b - a < 1e-4f; }),
                   cuts.end());
        std::erase_if(cuts, [&](float cut) { return cut < 0 || cut > end + 1e-4f; });
    };
    tidy(heights, walls.height);

    std::vector<Facets> byBand(std::max<size_t>(walls.bands.size(), 1));
    // Takes the first band whose top isn't below the height, and the last one for anything higher,
    // so bands must be listed from the bottom up. Without bands the loop ends before it looks at
    // the empty list.
    auto bandAt = [&](float height) {
        size_t band = 0;
        while (band + 1 < byBand.size() && height > walls.bands[band].top) ++band;
        return band;
    };
    Model model;
    for (size_t i = 0; i < sides.size(); ++i) {
        const Side& side = sides[i];
        Vector2 outward(side.along.y, -side.along.x);
        // The outer faces of two walls meet in the corner's mitre.
        auto reach = [&](const Side& a, const Side& b) {
            // Sine over one plus cosine is the tangent of half the turn. A right angle gives 1 /
            // (1 + 0), so the outer face grows by one thickness. Where a corner juts into the room
            // the sine is negative and the face shrinks. The limit of 0.1 stops very sharp corners
            // from reaching far out.
            float sine = a.along.x * b.along.y - a.along.y * b.along.x, cosine = Dot(a.along, b.along);
            return walls.thickness * sine / Max(1 + cosine, 0.1f);
        };
        float before = reach(sides[(i + sides.size() - 1) % sides.size()], side);
        float after = reach(side, sides[(i + 1) % sides.size()]);
        auto point = [&](float along, float height, bool outside) {
            Vector2 p = side.from + side.along * along;
            if (outside) {
                p += outward * walls.thickness;
                // Only the ends of a side are mitred, and they are recognised by exact comparison.
                if (along == 0) p += side.along * -before;
                if (along == side.length) p += side.along * after;
            }
            return Vector3(p.x, height, p.y);
        };

        std::vector<float> cuts{0, side.length};
        for (const Walls::Opening& opening : side.openings)
            cuts.push_back(opening.at.x - opening.width / 2),
                cuts.push_back(opening.at.x + opening.width / 2);
        tidy(cuts, side.length);
        // tidy drops the end if an opening's edge lies just before it, but point needs the exact
        // length to find the corner.
        cuts.back() = side.length;

        auto open = [&](float along, float height) {
            return std::any_of(side.openings.begin(), side.openings.end(),
                               [&](const Walls::Opening& opening) {
                                   return Abs(along - opening.at.x) < opening.width / 2 &&
                                          height > opening.sill && height < opening.top;
                               });
        };
        for (size_t column = 0; column + 1 < cuts.size(); ++column) {
            float a = cuts[column], b = cuts[column + 1], middle = (a + b) / 2;
            float solidFrom = 0;
            auto close = [&](float top) { // a box for the solid part below an opening or the wall's top
                // A door whose sill is on the floor has nothing below it and gets no box there.
                if (top - solidFrom < 1e-3f) return;
                Vector2 center = side.from + side.along * middle + outward * (walls.thickness / 2);
                // The angle is negated because a positive turn about the up axis carries x towards
                // negative z.
                model.boxes.push_back(
                    {{center.x, (solidFrom + top) / 2, center.y},
                     {b - a, top - solidFrom, walls.thickness},
                     Quaternion::AngleAxis(-Atan2(side.along.y, side.along.x) * RadToDeg, Vector3::Up())});
            };
            for (size_t row = 0; row + 1 < heights.size(); ++row) {
                float low = heights[row], high = heights[row + 1], y = (low + high) / 2;
                Facets& facets = byBand[bandAt(y)];
                if (!open(middle, y)) {
                    facets.Add({point(a, low, false), point(b, low, false), point(b, high, false),
                                point(a, high, false)});
                    facets.Add({point(b, low, true), point(a, low, true), point(a, high, true),
                                point(b, high, true)});
                    continue;
                }
                // The opening's cheeks, where the wall continues beside it.
                close(low);
                // The next box starts above this row. A window from 1 to 2 in a wall 3 high gives
                // boxes from 0 to 1 and from 2 to 3. If the row above is open too, its low equals
                // solidFrom and no box comes between.
                solidFrom = high;
                // Looks just past the cut, so cells of the same opening, or of overlapping ones,
                // get no face between them.
                if (a > 0 && !open(a - 1e-3f, y))
                    facets.Add({point(a, low, false), point(a, low, true), point(a, high, true),
                                point(a, high, false)});
                if (b < side.length && !open(b + 1e-3f, y))
                    facets.Add({point(b, low, true), point(b, low, false), point(b, high, false),
                                point(b, high, true)});
                if (low > 0 && !open(middle, low - 1e-3f))
                    facets.Add({point(a, low, false), point(b, low, false), point(b, low, true),
                                point(a, low, true)});
                if (high < walls.height && !open(middle, high + 1e-3f))
                    facets.Add({point(a, high, true), point(b, high, true), point(b, high, false),
                                point(a, high, false)});
            }
            close(walls.height);
            byBand.back().Add({point(a, walls.height, false), point(b, walls.height, false),
                               point(b, walls.height, true), point(a, walls.height, true)});
        }
    }
    for (size_t band = 0; band < byBand.size(); ++band)
        model.Append(
            Model(byBand[band], 1, walls.bands.empty() ? Color() : walls.bands[band].color, material));
    return model;
}
