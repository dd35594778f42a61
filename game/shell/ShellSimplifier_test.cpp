/*
 * Splits some of a shell's pieces, simplifies the mesh of each active one, and compares the outer
 * surface before and after. Outline, area and orientation are checked per piece, but the saving
 * only over all of them.
 */
#include "game/shell/ShellSimplifier.h"

#include "engine/geometry/Mesh.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/testing/ShellHall.h"

#include <doctest/doctest.h>

#include <set>

namespace {

struct Surface { // the outer one
    // Directed edges without a counterpart. Triangles 0-1-2 and 0-2-3 cancel 2-0 against 0-2 and
    // leave the four outer edges. A hole would add edges of its own.
    std::set<std::pair<uint32_t, uint32_t>> outline;
    size_t triangles = 0;
    float area = 0, flattest = 1; // how well the worst triangle lies on the egg

    Surface(const Mesh& mesh, const std::vector<uint32_t>& indices) {
        for (size_t i = 0; i < indices.size(); i += 3) {
            const uint32_t* corners = &indices[i];
            if (mesh.colors[corners[0]].g > 0 || mesh.colors[corners[0]].b > 0) continue;
            Vector3 a = mesh.positions[corners[0]], b = mesh.positions[corners[1]],
                    c = mesh.positions[corners[2]];
            Vector3 across = Cross(b - a, c - a);
            ++triangles, area += across.Length() / 2;
            flattest = Min(flattest, Dot(across.Normalized(), mesh.normals[corners[0]]));
            for (int k = 0; k < 3; ++k) { // edges shared by two triangles are inside
                uint32_t from = corners[k], to = corners[(k + 1) % 3];
                if (!outline.erase({to, from})) outline.insert({from, to});
            }
        }
    }
};
}

TEST_CASE("a smooth shell is drawn with fewer triangles, without holes or folds") {
    ShellHall hall;
    hall.Settle();
    // The list is fetched anew for each request and needs at least 118 entries, as the last index
    // is 117.
    for (int i = 0; i < 40; ++i) hall.shell->NetworkRequestSplit(hall.ActiveIds()[size_t(i) * 3], 0);
    hall.Settle();
    size_t before = 0, after = 0;
    for (int id : hall.ActiveIds()) {
        const Mesh& mesh = *hall.shell->ActiveChunk(id)->GetMesh();
        std::vector<uint32_t> indices;
        ShellSimplifier::Simplify(mesh, indices);
        Surface whole(mesh, mesh.indices), simple(mesh, indices);
        before += whole.triangles, after += simple.triangles;
        REQUIRE(simple.outline == whole.outline);
        CHECK(simple.area == doctest::Approx(whole.area).epsilon(0.01));
        // A piece that was already steeper than 0.9 somewhere only mustn't get worse.
        CHECK(simple.flattest >= Min(whole.flattest, 0.9f));
    }
    CHECK(after < before * 9 / 10);
}
