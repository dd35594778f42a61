// The field by itself: what it is made of, its surface, and the effect of brushes and healing
#include "game/terrain/TerrainField.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/terrain/TerrainKernels.h"
#include "game/terrain/TerrainMesher.h"
#include "game/terrain/testing/ShippedEgg.h"

#include <doctest/doctest.h>
#include <map>
#include <numeric>
#include <set>

// How many separate pieces of flesh there are
static int CountLumps(const TerrainField& field) {
    std::vector<uint8_t> seen(field.SampleCount());
    int lumps = 0;
    for (size_t start = 0; start < field.SampleCount(); ++start) {
        // Only a solid sample that no earlier piece has reached starts a new piece.
        if (seen[start] || !field.IsSolid(start)) continue;
        ++lumps;
        seen[start] = true;
        for (std::vector<size_t> open{start}; !open.empty();) {
            Vector3Int v = field.VoxelOf(open.back()); // never on the box's faces, where there is air
            open.pop_back();
            for (Vector3Int step :
                 {Vector3Int{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}) {
                size_t i = field.Index(v + step);
                // Marked when it is added, not when it is taken out, so that no sample enters the
                // list twice.
                if (!seen[i] && field.IsSolid(i)) seen[i] = true, open.push_back(i);
            }
        }
    }
    return lumps;
}

TEST_CASE("an untouched egg: solid flesh of the right types around a hollow heart, air outside") {
    ShippedEgg egg;
    const TerrainField& field = egg.field;
    size_t perType[8] = {};
    for (size_t i = 0; i < field.SampleCount(); ++i) {
        Vector3Int v = field.VoxelOf(i);
        Vector3 p = field.VoxelToLocal(v);
        // The conversions must undo each other exactly for every sample, in both directions.
        REQUIRE(field.Index(v) == i);
        REQUIRE(field.LocalToVoxel(p) == v);
        float depth = egg.shape.Depth(p);
        // Code that steps to the neighbours of solid samples relies on this to stay within the
        // grid.
        if (field.IsOnFace(v)) REQUIRE(!field.IsSolid(i));
        perType[field.types[i]] += field.IsSolid(i);
        if (field.IsSolid(i)) REQUIRE((depth > 0 && depth < 1));
        // The field searches only the clusters listed for a chunk, while this call gets just the
        // point and the shape. Every seventh sample is compared.
        if (i % 7 == 0) // the slow way gives the same result
            REQUIRE(field.types[i] == egg.registry.CPUTerrainType(depth, egg.shape.Height(p), p, egg.shape));
    }
    for (int type = 0; type < egg.registry.TypeCount(); ++type) {
        CAPTURE(egg.registry.GetType(type)->name);
        CHECK(perType[type] > 30);
    }
    CHECK(!field.IsSolid(field.Index(field.LocalToVoxel({}))));
    // Far outside on x and y, the place is clamped to the faces. On z, 0 is the middle: 49 samples
    // give 0.5 * 48 = 24, the same as 49 / 2.
    CHECK(field.LocalToVoxel({99, -99, 0}) ==
          Vector3Int{field.textureSize.x - 1, 0, field.textureSize.z / 2});
}

TEST_CASE("players who cannot break the plating do not reach the heart") {
    ShippedEgg egg;
    TerrainField& field = egg.field;
    std::vector<uint8_t> changed(size_t(field.ChunkCount()));
    // A brush much larger than the egg removes all types but type 2 at one blow, the most that any
    // number of digs without it could achieve.
    ApplyBrush(field, {.radius = 20, .allowedTypeMask = uint8_t(~(1 << 2)), .carveGradient = field.slope},
               changed);
    Erode(field, {}, field.textureSize, 2, 20, changed); // crumbling mustn't open it either
    // Through open samples, from a corner of the box
    std::vector<uint8_t> reached(field.SampleCount());
    std::vector<size_t> open{0};
    while (!open.empty()) {
        Vector3Int v = field.VoxelOf(open.back());
        open.pop_back();
        for (Vector3Int step :
             {Vector3Int{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}) {
            Vector3Int next = v + step;
            // Unlike in CountLumps, the search runs through air and so reaches the faces, where a
            // step can leave the grid.
            if (next.x < 0 || next.y < 0 || next.z < 0 || next.x >= field.textureSize.x ||
                next.y >= field.textureSize.y || next.z >= field.textureSize.z)
                continue;
            size_t i = field.Index(next);
            if (reached[i] || field.IsSolid(i)) continue;
            reached[i] = true;
            open.push_back(i);
        }
    }
    // Shows that the search really got as far as the egg; otherwise the next check could pass
    // because it went nowhere.
    CHECK(reached[field.Index(field.LocalToVoxel({4, 0, 0}))]);
    CHECK(!reached[field.Index(field.LocalToVoxel({}))]);
}

TEST_CASE("the surface is closed, faces the air, and is where the flesh ends") {
    ShippedEgg egg;
    TerrainField& field = egg.field;
    std::vector<uint8_t> changed(size_t(field.ChunkCount()));
    // A fixed seed gives the same cuts in each run.
    Random random(5);
    for (int i = 0; i < 60; ++i)
        ApplyBrush(field,
                   {.point = random.OnSphere() * 4,
                    .radius = random.Float(0.3f, 1.2f),
                    .carveGradient = field.slope},
                   changed);

    // Every edge of a triangle also belongs to a neighbour, in reverse, even across chunks.
    auto key = [](Vector3 p) { return std::array{p.x, p.y, p.z}; };
    // Counts each directed edge, plus one for its triangle and minus one for the reverse. If the
    // neighbour runs along it the other way, both entries come to 0; a hole or a flipped triangle
    // leaves a remainder. The keys are exact positions, so two chunks must compute a shared vertex
    // to the same bit.
    std::map<std::pair<std::array<float, 3>, std::array<float, 3>>, int> edges;
    size_t triangles = 0, facesAir = 0;
    for (int chunk = 0; chunk < field.ChunkCount(); ++chunk) {
        ChunkSurface surface = MakeChunkSurface(field, field.density, chunk, {});
        for (auto& part : surface.triangles) {
            for (size_t i = 0; i < part.size(); i += 3) {
                Vector3 p[3], normal;
                for (size_t k = 0; k < 3; ++k)
                    p[k] = surface.positions[part[i + k]], normal += surface.normals[part[i + k]];
                ++triangles;
                Vector3 face = Cross(p[1] - p[0], p[2] - p[0]);
                // The order of the corners must agree with the vertex normals. Triangles without
                // area give 0 and pass.
                facesAir += Dot(face, normal) >= 0;
                for (size_t k = 0; k < 3; ++k) {
                    ++edges[{key(p[k]), key(p[(k + 1) % 3])}];
                    --edges[{key(p[(k + 1) % 3]), key(p[k])}];
                }
            }
        }
    }
    // Without triangles, the check of the edges would pass on an empty map.
    CHECK(triangles > 10000);
    // Leaves room for a few triangles at sharp rims, where blended normals can disagree with the
    // face.
    CHECK(double(facesAir) / double(triangles) > 0.99);
    CHECK(std::all_of(edges.begin(), edges.end(), [](auto& edge) { return edge.second == 0; }));

    // On an egg that nobody has dug, the surface is the egg's.
    egg.field.density = egg.field.virgin;
    for (int chunk = 0; chunk < field.ChunkCount(); ++chunk)
        for (Vector3 p : MakeChunkSurface(field, field.density, chunk, {}).positions)
            REQUIRE(Abs(egg.shape.SignedDistance(p)) < 0.06f);
}

TEST_CASE("a dig removes what it should, and healing brings all of it back") {
    ShippedEgg egg;
    TerrainField& field = egg.field;
    std::vector<uint8_t> changed(size_t(field.ChunkCount()));
    std::vector<int> all(size_t(field.ChunkCount()));
    std::iota(all.begin(), all.end(), 0);
    // Removals are counted in thousandths of a voxel, so this turns them into voxels.
    auto voxels = [](const TerrainRemoval& removed) {
        return float(std::accumulate(std::begin(removed.perType), std::end(removed.perType), 0)) / 1000;
    };
    Vector3 size = field.boundsSize;
    float voxel = size.x * size.y * size.z / float(field.SampleCount());

    TerrainBrush brush{.point = {3.6f, 0, 0}, .radius = 0.8f, .carveGradient = field.slope};
    brush.allowedTypeMask = 0;
    // An empty mask allows no type, so nothing may go.
    CHECK(voxels(ApplyBrush(field, brush, changed)) == 0);
    brush.allowedTypeMask = 255;
    float ball = 4.0f / 3 * Pi * 0.8f * 0.8f * 0.8f;
    // About 2.14 cubic metres. The tolerance is for the grid, which only approximates a ball.
    CHECK(voxels(ApplyBrush(field, brush, changed)) * voxel == doctest::Approx(ball).epsilon(0.15));
    // The same blow again finds each sample at its target already.
    CHECK(voxels(ApplyBrush(field, brush, changed)) == 0);
    CHECK(std::accumulate(changed.begin(), changed.end(), 0) >= 1);

    // Weak blows get there too.
    brush.point = {-3.6f, 0, 0}, brush.weight = 0.5f;
    float first = voxels(ApplyBrush(field, brush, changed)), sum = first;
    // Each blow covers half of the remaining way. After 13 of them 1/8192 is left, before
    // rounding, which is less than a step even from one limit to the other.
    for (int i = 0; i < 12; ++i) sum += voxels(ApplyBrush(field, brush, changed));
    CHECK(first < sum * 0.8f);
    CHECK(sum * voxel == doctest::Approx(ball).epsilon(0.15));

    // doctest runs the test case again from the top for each subcase, so each starts with the same
    // two fresh caves.
    SUBCASE("bit by bit, each sample as often as any other") {
        for (int i = 0; i < 60; ++i) Heal(field, {.amount = 0.3f, .carveGradient = field.slope}, all);
        // Exact equality holds because healing ends on the untouched value itself, not just near
        // it.
        CHECK(field.density == field.virgin);
    }
    SUBCASE("from the walls, however they were dug") {
        Random random(7);
        for (int i = 0; i < 600; ++i) // a third cave, with many small blows
            ApplyBrush(field,
                       {.point = Vector3{0, 0, 3.6f} + random.OnSphere() * random.Float(0, 0.5f),
                        .weight = 0.7f,
                        .radius = 0.3f,
                        .carveGradient = field.slope},
                       changed);
        for (Vector3 centre : {Vector3{3.6f, 0, 0}, {-3.6f, 0, 0}, {0, 0, 3.6f}}) {
            // The caves are at least 5 m apart, so a heal with a radius of 2 m reaches only its
            // own.
            TerrainHeal heal{.centre = centre, .radius = 2, .growth = 0.04f, .carveGradient = field.slope};
            // The open volume within 1 m of the cave's centre, counted in whole voxels.
            auto open = [&] {
                float sum = 0;
                for (size_t i = 0; i < field.SampleCount(); ++i)
                    sum += !field.IsSolid(i) && Distance(field.VoxelToLocal(field.VoxelOf(i)), centre) < 1;
                return sum * voxel;
            };
            // The radius of a ball with the open volume, less the 5 * 0.04 = 0.2 m by which the
            // walls should close in.
            float radius = Pow(open() * 3 / (4 * Pi), 1.0f / 3) - 0.2f;
            for (int i = 0; i < 5; ++i) Heal(field, heal, all);
            CHECK(open() == doctest::Approx(4.0f / 3 * Pi * radius * radius * radius).epsilon(0.1));
            heal.growth = 0.2f;
            // About 0.6 m of radius is left, so 8 heals of 0.2 m are more than enough to close it.
            for (int i = 0; i < 8; ++i) Heal(field, heal, all);
            CHECK(open() == 0);
        }
    }
    SUBCASE("and never in mid-air") {
        // A room of overlapping cuts, over nights of varying strength
        Random random(9);
        for (int i = 0; i < 40; ++i)
            ApplyBrush(field,
                       {.point = Vector3{3.2f, 0, 0} + random.OnSphere() * Vector3{0.8f, 1.5f, 1.5f},
                        .radius = random.Float(0.4f, 0.8f),
                        .carveGradient = field.slope},
                       changed);
        // Removes thin remains of the cuts first, so that the count starts from sturdier flesh.
        Erode(field, {}, field.textureSize, 3, 2, changed);
        int before = CountLumps(field);
        for (float amount : {0.2f, 0.35f, 0.1f, 0.05f, 0.02f, 0.2f, 0.3f}) {
            std::vector<float> old = field.density;
            Heal(field, {.amount = amount, .maxAirDensity = 0.1f, .carveGradient = field.slope}, all);
            // Flesh that appeared away from the walls would be a piece of its own and raise the
            // count. Pieces may grow together, so fewer are fine.
            CHECK(CountLumps(field) <= before);
            // Even the weakest heal must move something, in spite of the rounding to steps.
            CHECK(field.density != old);
        }
    }
    SUBCASE("but not over anyone standing there, nor into a pocket") {
        // The first cave holds a person and the second a pocket, so each kind of protection is
        // tested on its own.
        Vector4 person{3.6f, 0, 0, 0.5f};
        CarvePrimitive pocket = CarvePrimitive::Sphere({-3.6f, 0, 0}, 0.4f);
        Heal(field,
             {.protect = {&person, 1},
              .pockets = {&pocket, 1},
              .protectBand = 0.15f,
              .carveGradient = field.slope},
             all);
        for (size_t i = 0; i < field.SampleCount(); ++i) {
            Vector3 p = field.VoxelToLocal(field.VoxelOf(i));
            // The pocket is checked slightly inside its radius of 0.4, since densities right at
            // its edge are rounded.
            if (Distance(p, person.Xyz()) < 0.5f || Distance(p, pocket.center) < 0.39f)
                CHECK(!field.IsSolid(i));
        }
        CHECK(field.density != field.virgin);
        // With nothing left to protect, a single heal with the default amount closes both.
        Heal(field, {.carveGradient = field.slope}, all);
        CHECK(field.density == field.virgin);
    }
}
