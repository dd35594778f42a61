/*
 * Thins out the outer surface of a piece by merging corners into their neighbours, then derives
 * the inner surface from the result and copies the walls unchanged. Only indices are produced, and
 * the vertices stay as they are. This relies on the mesh's layout: an inner point directly follows
 * its outer point, and walls come last. The triangles and the lists of triangles around each
 * corner describe the same surface, so each merge has to update both.
 */
#include "game/shell/ShellSimplifier.h"

#include "engine/geometry/Mesh.h"

#include <algorithm>
#include <array>

namespace {

constexpr float LongestSide = 0.7f; // of a new triangle; the egg's surface rises 1 cm above it
constexpr float Slimmest = 0.15f;   // height of a new triangle to its longest side
// As a share of the steepness before, in either direction: 2 may become anything from 1.6 to 2.4.
// Where it was 0, it has to stay 0.
constexpr float MostSteeper = 0.2f;

class OuterSurface {
public:
    explicit OuterSurface(const Mesh& piece) : _piece(piece), _around(piece.positions.size()) {
        for (size_t i = 0; i < piece.indices.size(); i += 3) {
            Corners corners{piece.indices[i], piece.indices[i + 1], piece.indices[i + 2]};
            // One corner is enough to tell, because outer surface, inner surface and walls share
            // no vertices.
            Color color = piece.colors[corners[0]];
            if (color.g > 0) break; // walls
            if (color.b > 0) continue;
            for (uint32_t corner : corners) _around[corner].push_back(uint32_t(_triangles.size()));
            _triangles.push_back(corners);
        }
    }

    // Each corner gets one try, in the order of indices. Triangles it has gained from earlier
    // merges count as its own by then.
    void Simplify() {
        for (uint32_t corner = 0; corner < _around.size(); ++corner)
            if (!_around[corner].empty() && IsSmoothAround(corner)) TryRemove(corner);
    }

    template <class Use>
    void ForEachTriangle(Use&& use) const {
        // A removed triangle has three equal corners, while a remaining one has three different
        // ones, even if corner 0 is among them.
        for (const Corners& corners : _triangles)
            if (corners[0] != corners[1]) use(corners[0], corners[1], corners[2]);
    }

private:
    using Corners = std::array<uint32_t, 3>;

    // False at the outline, and where scars or a skin's picture change.
    bool IsSmoothAround(uint32_t corner) const {
        constexpr float MostOfPicture = 0.04f; // it has a seam, and is narrow at the poles
        if (IsAtOutline(corner)) return false;
        for (uint32_t triangle : _around[corner])
            for (uint32_t other : _triangles[triangle]) {
                bool isSmooth = Abs(_piece.uv[0][other].x - _piece.uv[0][corner].x) < MostOfPicture;
                if (!isSmooth || _piece.colors[other].a != _piece.colors[corner].a) return false;
            }
        return true;
    }

    bool IsAtOutline(uint32_t corner) const { return _piece.uv[0][corner].z > 0; }

    // How steeply the outline's mark falls within a triangle, which determines how wide chipped rims are.
    float Steepness(const Corners& corners) const {
        // The length of the mark's gradient. With sides of 1 at a right angle, and a mark of 1 at
        // their common corner and 0 at the others, it is about 1.41. The triangle must have some
        // area.
        auto [a, b, c] = corners;
        auto mark = [&](uint32_t corner) { return _piece.uv[0][corner].z; };
        Vector3 ab = _piece.positions[b] - _piece.positions[a],
                ac = _piece.positions[c] - _piece.positions[a];
        return (ab * (mark(c) - mark(a)) - ac * (mark(b) - mark(a))).Length() / Cross(ab, ac).Length();
    }

    // Merges the corner into one of its neighbours: the one that leaves the best triangles.
    void TryRemove(uint32_t corner) {
        // Starting at the limit means that a merge has to beat it, or the corner stays.
        float best = Slimmest;
        uint32_t target = corner;
        for (uint32_t triangle : _around[corner])
            for (uint32_t other : _triangles[triangle]) {
                if (other == corner || other == target || IsAtOutline(other)) continue;
                float worst = WorstShape(corner, other, best);
                if (worst > best) best = worst, target = other;
            }
        if (target == corner) return;
        // Triangles with both corners would collapse, so they are removed, and the rest pass to
        // the target. The corner's own list is being read here, so it is cleared only afterwards.
        for (uint32_t triangle : _around[corner]) {
            Corners& corners = _triangles[triangle];
            if (std::ranges::find(corners, target) != corners.end()) {
                for (uint32_t other : corners)
                    if (other != corner) std::erase(_around[other], triangle);
                corners = {};
            } else {
                std::ranges::replace(corners, corner, target);
                _around[target].push_back(triangle);
            }
        }
        _around[corner].clear();
    }

    // Returns 0 as soon as the merge is forbidden or can't beat `enough`. Triangles that contain
    // the target are skipped, since the merge removes them.
    float WorstShape(uint32_t corner, uint32_t target, float enough) const {
        float worst = 1;
        for (uint32_t triangle : _around[corner]) {
            Corners corners = _triangles[triangle];
            if (std::ranges::find(corners, target) != corners.end()) continue;
            float steepness = Steepness(corners);
            std::ranges::replace(corners, corner, target);
            Vector3 a = _piece.positions[corners[0]], b = _piece.positions[corners[1]],
                    c = _piece.positions[corners[2]];
            // The cross product's length is the longest side times the height on it, so dividing
            // by that side's square gives their ratio: 0.5 for a right triangle with two equal
            // sides.
            float longest = Max((b - a).SqrLength(), Max((c - b).SqrLength(), (a - c).SqrLength()));
            if (longest > LongestSide * LongestSide) return 0;
            // Below 0 if it has turned over.
            worst = Min(worst, Dot(Cross(b - a, c - a), _piece.normals[corner]) / longest);
            if (worst <= enough || Abs(Steepness(corners) - steepness) > MostSteeper * steepness) return 0;
        }
        return worst;
    }

    const Mesh& _piece;
    std::vector<Corners> _triangles;            // {} for removed ones
    std::vector<std::vector<uint32_t>> _around; // each corner's triangles
};
}

// The indices must not be the piece's own list, because that is still read after they are cleared.
void ShellSimplifier::Simplify(const Mesh& piece, std::vector<uint32_t>& indices) {
    OuterSurface surface(piece);
    surface.Simplify();
    indices.clear();
    surface.ForEachTriangle([&](uint32_t a, uint32_t b, uint32_t c) {
        // Adding 1 gives the inner points, and swapping the last two makes the triangle face the
        // other way.
        indices.insert(indices.end(), {a, b, c, a + 1, c + 1, b + 1}); // and the inner skin below it
    });
    size_t walls = piece.indices.size();
    while (walls > 0 && piece.colors[piece.indices[walls - 1]].g > 0) walls -= 3;
    indices.insert(indices.end(), piece.indices.begin() + ptrdiff_t(walls), piece.indices.end());
}
