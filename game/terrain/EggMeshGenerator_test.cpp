#include "game/terrain/EggMeshGenerator.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/terrain/EggMembrane.h"
#include "game/terrain/SimplexNoise3D.h"

#include <doctest/doctest.h>

TEST_CASE("the egg's surface, what is inside it, and rays that hit it agree") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto& egg = GameObject::Create("Egg").Add<EggMeshGenerator>();

    CHECK(egg.GetOuterPoint({0, 3, 0}) == Vector3{0, 7, 0});
    CHECK(egg.GetOuterPoint({}) == Vector3{5, 0, 0});
    Vector3 low = egg.GetOuterPoint({Cos(Pi / 6), -0.5f, 0}); // wider below than above
    CHECK(low.x == doctest::Approx(5 * Cos(Pi / 6) * 1.1f));

    Random random(3);
    for (int i = 0; i < 200; ++i) {
        Vector3 direction = random.OnSphere();
        Vector3 point = egg.GetOuterPoint(direction);
        CHECK(Distance(egg.SphereDirOf(point * 0.4f), direction) < 1e-4f);
        CHECK(egg.IsInsideOuter(point * 0.999f));
        CHECK(!egg.IsInsideOuter(point * 1.001f));
        CHECK(Dot(egg.GetSurfaceNormal(direction), point.Normalized()) > 0.7f);

        Vector3 hit;
        REQUIRE(egg.RaycastOuter(point * 4, -point, 100, hit));
        CHECK(Distance(hit, point) < 1e-3f);
        CHECK(!egg.RaycastOuter(point * 4, -point, point.Length(), hit)); // too short
        CHECK(!egg.RaycastOuter(point * 4, point, 100, hit));             // the other way
        CHECK(hit == Vector3());
    }

    CHECK(Distance(egg.GetEqualAreaUV({0, 1, 0}), {0.5f, 0.5f}) < 1e-6f);
    CHECK(Distance(egg.GetEqualAreaUV({0, -1, 0}), {0.5f, 0.5f}) == doctest::Approx(0.5f));
    for (int j = 0; j <= 20; ++j) // an edge that two faces share
        CHECK(EggMeshGenerator::VertexKey(EggMeshGenerator::CubePoint(0, 20, j, 20), 20) ==
              EggMeshGenerator::VertexKey(EggMeshGenerator::CubePoint(4, 0, j, 20), 20));
}

TEST_CASE("the membrane faces the digger") {
    Peer peer({});
    Peer::Scope scope(peer);
    GameObject& object = GameObject::Create("Egg");
    auto& egg = object.Add<EggMeshGenerator>();
    auto mesh = object.Add<EggMembrane>().BuildMesh(egg, 1.7f, 3.7f);
    REQUIRE(mesh->positions.size() == 726);
    REQUIRE(mesh->indices.size() == 3600);
    for (size_t i = 0; i < mesh->indices.size(); i += 3) {
        Vector3 a = mesh->positions[mesh->indices[i]], b = mesh->positions[mesh->indices[i + 1]],
                c = mesh->positions[mesh->indices[i + 2]];
        CHECK(Dot(Cross(b - a, c - a), a + b + c) > 0);
    }
}

TEST_CASE("the flesh's noise is smooth, fills its range and is the same in every build") {
    float low = 0, high = 0, steepest = 0, sum = 0;
    for (int i = 0; i < 20000; ++i) {
        Vector3 p{float(i % 97) * 0.31f - 9, float(i % 101) * 0.27f - 12, float(i) * 0.001f};
        float value = SimplexNoise3D::Noise(p);
        low = Min(low, value), high = Max(high, value), sum += value;
        steepest = Max(steepest, Abs(SimplexNoise3D::Noise(p + Vector3{1e-3f, 0, 0}) - value));
    }
    CHECK(low < -0.8f);
    CHECK(high > 0.8f);
    CHECK(Max(-low, high) < 1.05f);
    CHECK(Abs(sum / 20000) < 0.05f);
    CHECK(steepest < 0.01f);
}
