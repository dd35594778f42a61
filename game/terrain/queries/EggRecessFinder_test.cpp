/*
 * Digs different kinds of holes into an artificial block of flesh and checks which of them the
 * finder reports. Block keeps two fields of samples, the untouched one and the one that gets dug,
 * and hands both to the finder with its query. The test digs once, then searches the same block
 * under different queries.
 */
#include "game/terrain/queries/EggRecessFinder.h"

#include "game/terrain/testing/ShippedEgg.h"

#include <doctest/doctest.h>

namespace {
// A block of flesh, 12 m wide, with air around it, in steps of a quarter metre
struct Block {
    static constexpr int Count = 61;
    std::vector<float> virgin = std::vector<float>(Count * Count * Count), density;
    EggRecessQuery query;
    EggRecessStats stats;

    Block() {
        // Samples outside keep their 0, which counts as air: the finder gets an iso level of 0 and
        // takes what lies below it as flesh.
        Change(
            virgin, [](Vector3 at) { return Max(Abs(at.x), Max(Abs(at.y), Abs(at.z))) < 6; }, -1);
        density = virgin;
    }
    template <class Where>
    static void Change(std::vector<float>& field, Where where, float to) {
        for (int i = 0; i < Count * Count * Count; ++i) {
            // x runs fastest, then y, then z: i = 61 is the sample (0, 1, 0). Sample 30 of an axis
            // lies at 30 * 0.25 - 7.5 = 0, the middle.
            Vector3 at(float(i % Count), float(i / Count % Count), float(i / Count / Count));
            if (where(at * 0.25f - Vector3::One() * 7.5f)) field[size_t(i)] = to;
        }
    }
    void Dig(Vector3 centre, float radius) {
        Change(
            density, [&](Vector3 at) { return Distance(at, centre) < radius; }, 1);
    }
    std::vector<EggRecessSpot> Find() {
        return EggRecessFinder(density, virgin, {Count, Count, Count}, Vector3::One() * 15, 0, query)
            .Find(stats);
    }
};
}

TEST_CASE("pockets are what was dug, open, and deep enough") {
    Block block;
    CHECK(block.Find().empty());
    CHECK(block.stats.dugAir == 0);

    // Holes in two sides; a crater that is too flat; a chamber without a way in; and a natural cave
    block.Dig({5, 0, 0}, 1.6f);
    block.Dig({0, 5, 2}, 1.3f);
    // It reaches up to y = -5.5, so it takes off just the outermost layer of samples, at -5.75.
    block.Dig({0, -10.5f, 0}, 5);
    block.Dig({0, 0, 0}, 1.5f);
    // Cut out of both fields, so that its air doesn't count as dug.
    for (auto* field : {&block.density, &block.virgin})
        Block::Change(
            *field,
            [](Vector3 at) {
                return Distance(at, {0, 0, -5}) < 1.5f;
            },
            1);
    block.query.minSeparation = 3;
    std::vector<EggRecessSpot> spots = block.Find();
    CAPTURE(block.stats.ToString());
    REQUIRE(spots.size() == 2);
    for (const EggRecessSpot& spot : spots) {
        Vector3 place = Vector3(float(spot.voxel.x), float(spot.voxel.y), float(spot.voxel.z)) * 0.25f -
                        Vector3::One() * 7.5f;
        bool isFirst = place.x > 2;
        CHECK(Distance(place, isFirst ? Vector3(5, 0, 0) : Vector3(0, 5, 2)) < 1.7f);
        CHECK(Dot(spot.outward, isFirst ? Vector3(1, 0, 0) : Vector3(0, 1, 0)) > 0.7f);
        CHECK(spot.fitRadius >= 0.4f);
        CHECK(spot.fitRadius < (isFirst ? 1.6f : 1.3f));
    }
    block.query.requireOpenAir = false;
    CHECK(block.Find().size() == 3); // now including the chamber
    block.query.requireOpenAir = true;
    // The two holes are about 7.3 apart, so just one of them can stay.
    block.query.minSeparation = 20;
    CHECK(block.Find().size() == 1);
}
