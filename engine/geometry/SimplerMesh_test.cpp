/*
 * Simplifies two generated meshes, a ball with a colour seam and two holes, and an arm with two
 * bones, and examines every remaining triangle. Vertices are renumbered on the way, so the checks
 * go by places, colours and bones, never by old indices.
 */
#include "engine/geometry/SimplerMesh.h"

#include "engine/geometry/Mesh.h"

#include <doctest/doctest.h>

#include <map>
#include <tuple>

TEST_CASE("a simpler mesh keeps its shape, colours and borders") {
    // A ball, half of it red, with a hole around each pole.
    constexpr int Around = 48, Rows = 22;
    Mesh ball;
    for (int red = 0; red < 2; ++red)
        for (int row = 0; row <= Rows / 2; ++row)
            for (int i = 0; i < Around; ++i) {
                // The angle from the lower pole runs from 1/24 to 23/24 of a half turn, which
                // leaves the holes. Row 11 of the lower half and row 0 of the red one both give
                // 12/24, so the equator has vertices of both colours at the same places.
                float up = float(red * Rows / 2 + row + 1) / (Rows + 2) * Pi;
                float turn = float(i) / Around * 2 * Pi;
                ball.positions.push_back({Sin(up) * Cos(turn), -Cos(up), Sin(up) * Sin(turn)});
                ball.colors.push_back({float(red), 0, 0, 1});
                // A half's last row has no row above it to join.
                if (row == Rows / 2) continue;
                auto at = [&](int r, int k) {
                    return uint32_t((red * (Rows / 2 + 1) + r) * Around + k % Around);
                };
                for (uint32_t corner : {at(row, i), at(row + 1, i), at(row, i + 1), at(row, i + 1),
                                        at(row + 1, i), at(row + 1, i + 1)})
                    ball.indices.push_back(corner);
            }
    // On a ball of radius 1 round the origin, places and normals are the same.
    ball.normals = ball.positions;
    ball.Changed();

    constexpr float Error = 0.02f;
    std::shared_ptr<Mesh> simple = MakeSimpler(ball, Error);
    REQUIRE(simple);
    CHECK(simple->indices.size() < ball.indices.size() / 2);

    using Place = std::tuple<float, float, float>;
    auto openSides = [](const Mesh& mesh) {
        std::map<std::pair<Place, Place>, int> sides;
        auto place = [&](uint32_t corner) {
            Vector3 p = mesh.positions[corner];
            return Place(p.x, p.y, p.z);
        };
        for (size_t i = 0; i < mesh.indices.size(); i += 3)
            for (size_t k = 0; k < 3; ++k) {
                Place from = place(mesh.indices[i + k]), to = place(mesh.indices[i + (k + 1) % 3]);
                // A side cancels with one that runs the opposite way. What remains is the rims of
                // the holes, and also the equator if the two halves no longer fit together there.
                if (!sides.erase({to, from})) ++sides[{from, to}];
            }
        return sides;
    };
    CHECK(openSides(*simple) == openSides(ball));

    for (size_t i = 0; i < simple->indices.size(); i += 3) {
        const uint32_t* corners = &simple->indices[i];
        Vector3 a = simple->positions[corners[0]], b = simple->positions[corners[1]],
                c = simple->positions[corners[2]], middle = (a + b + c) / 3;
        // The middle of a flat triangle lies inside the ball even before simplifying, hence three
        // times the error.
        CHECK(middle.Length() > 1 - 3 * Error);
        CHECK(Dot(Cross(b - a, c - a), middle) > 0); // faces outwards
        for (int k = 0; k < 3; ++k) CHECK(simple->colors[corners[k]].r == (middle.y > 0 ? 1 : 0));
    }

    CHECK(!MakeSimpler(ball, 1e-5f)); // nothing to spare
}

TEST_CASE("a simpler arm still bends at its elbow") {
    constexpr int Around = 16, Rings = 41, Elbow = 20;
    Mesh arm;
    for (int ring = 0; ring < Rings; ++ring)
        for (int i = 0; i < Around; ++i) {
            float turn = float(i) / Around * 2 * Pi;
            arm.normals.push_back({Cos(turn), 0, Sin(turn)});
            arm.positions.push_back(arm.normals.back() + Vector3(0, float(ring), 0));
            // All weight is on one bone, 3 below the elbow and 7 from ring 20 on, so only the
            // triangles between rings 19 and 20 join different bones.
            arm.boneWeights.push_back({{uint16_t(ring < Elbow ? 3 : 7)}, {1}});
            if (ring == 0) continue;
            auto at = [&](int r, int k) { return uint32_t(r * Around + k % Around); };
            for (uint32_t corner : {at(ring - 1, i), at(ring, i), at(ring - 1, i + 1), at(ring - 1, i + 1),
                                    at(ring, i), at(ring, i + 1)})
                arm.indices.push_back(corner);
        }
    arm.Changed();
    std::shared_ptr<Mesh> simple = MakeSimpler(arm, 0.01f);
    REQUIRE(simple);
    CHECK(simple->indices.size() < arm.indices.size() / 4);
    int bending = 0;
    for (size_t i = 0; i < simple->indices.size(); i += 3) {
        // These starting values let the test below skip one-sided triangles: wholly above the
        // elbow, `least` stays 20; wholly below, `most` stays 19.
        float least = Elbow, most = Elbow - 1;
        for (size_t k = 0; k < 3; ++k) {
            uint32_t corner = simple->indices[i + k];
            float height = simple->positions[corner].y;
            CHECK(simple->boneWeights[corner].bones[0] == (height < Elbow ? 3 : 7));
            least = Min(least, height), most = Max(most, height);
        }
        if (least >= Elbow || most < Elbow) continue;
        ++bending;
        CHECK(most - least == 1);
    }
    // The band at the elbow has two triangles for each of its 16 sides, and all must have
    // survived.
    CHECK(bending == 2 * Around);
}
