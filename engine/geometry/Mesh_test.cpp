/*
 * Checks that Append keeps triangles, normals, bounds and parts right when the pose mirrors, by
 * joining a roof with its mirror image.
 */
#include "engine/geometry/Mesh.h"

#include <doctest/doctest.h>

TEST_CASE("merged meshes still face the same way, in one part or in their own") {
    Mesh roof; // faces up
    roof.positions = {{0, 0, 0}, {0, 0, 1}, {1, 0, 0}};
    roof.normals.assign(3, {0, 1, 0});
    roof.indices = {0, 1, 2};
    roof.subMeshes = {{0, 3, SubMesh::Triangles, "Metal"}};
    roof.Changed();

    // Turns the roof's x from 0..1 into 4..3, hence the greatest x of 4 below.
    Matrix4 mirror = Matrix4::Pose({4, 2, 0}, Quaternion(), {-1, 1, 1});
    for (bool keepsParts : {true, false}) {
        Mesh house;
        house.Append(roof, Matrix4(), true);
        house.Append(roof, mirror, keepsParts);
        REQUIRE(house.indices.size() == 6);
        for (size_t i = 0; i < 6; i += 3) {
            Vector3 a = house.positions[house.indices[i]], b = house.positions[house.indices[i + 1]],
                    c = house.positions[house.indices[i + 2]];
            CHECK(Cross(b - a, c - a).y > 0);
        }
        // Vertex 5 is the last of the mirrored copy; a mirror along x must leave its upward normal
        // alone.
        CHECK(house.normals[5] == Vector3(0, 1, 0));
        CHECK(house.GetBounds().max == Vector3(4, 2, 1));
        CHECK(house.subMeshes.size() == (keepsParts ? 2 : 0));
    }
}
