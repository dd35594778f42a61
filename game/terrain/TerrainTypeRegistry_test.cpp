/*
 * Checks which type a depth and height give, what the registry logs about odd lists, and how tools
 * report layers. Each case makes its own peer and a registry on an "Egg" object. The veins are so
 * thick, or the lists so plain, that the expected numbers follow from the settings instead of from
 * noise values.
 */
#include "game/terrain/TerrainTypeRegistry.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/terrain/DugLayers.h"
#include "game/terrain/TerrainLayerSet.h"
#include "game/tools/TerrainTypeInfo.h"

#include <doctest/doctest.h>

namespace {
std::shared_ptr<TerrainType> Band(float depth, bool isSealed = false) {
    auto type = std::make_shared<TerrainType>();
    type->name = "band";
    type->depthThreshold = depth;
    type->sealedFromVeins = isSealed;
    return type;
}
// A minimum depth of 0 replaces the default of 0.15, so that depth doesn't rule the vein out near
// the surface.
std::shared_ptr<TerrainType> Vein(VeinShape shape, float thickness) {
    auto type = std::make_shared<TerrainType>();
    type->name = "vein";
    type->isVein = true;
    type->veinShape = shape;
    type->veinThickness = thickness;
    type->veinMinDepth = 0;
    return type;
}
}

TEST_CASE("bands by depth, veins through them but not through sealed ones, the first vein first") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto& registry = GameObject::Create("Egg").Add<TerrainTypeRegistry>();
    TerrainShape shape;
    Vector3 p{1, 2, 3};
    auto typeAt = [&](float depth, float height = 0.5f) {
        return registry.CPUTerrainType(depth, height, p, shape);
    };
    // The list is still empty here, so there is no type to return.
    CHECK(typeAt(0.5f) == -1);

    registry.types = {Band(0), Band(0.4f, true), Band(0.6f), Vein(VeinShape::Sheets, 2),
                      Vein(VeinShape::Tubes, 2)};
    CHECK(registry.BandCount() == 3);
    CHECK(registry.BoundaryCount() == 2);
    CHECK(registry.VeinCount() == 2);
    CHECK(registry.SealedBandMask() == 2);
    CHECK(registry.CPUBandType(0.39f, p) == 0);
    CHECK(registry.CPUBandType(0.4f, p) == 1); // on the border, it is the deeper one
    CHECK(registry.CPUBandType(1, p) == 2);

    CHECK(typeAt(0.1f) == 3); // a vein this thick is everywhere
    // Band 1 is sealed, so the veins aren't even tried.
    CHECK(typeAt(0.5f) == 1);
    // From here on, a depth of 0.7 is too deep for the first vein, and the second needs a height
    // of 0.7, which the default of 0.5 misses.
    registry.types[3]->veinMaxDepth = 0.5f;
    registry.types[4]->veinMinHeight = 0.7f;
    CHECK(typeAt(0.7f) == 2);
    CHECK(typeAt(0.7f, 0.8f) == 4);
    registry.types[4]->paintAs = registry.types[0];
    CHECK(typeAt(0.7f, 0.8f) == 0);

    CHECK(registry.IsDepthSafeFromBoundaries(0.5f, 0.05f));
    // 0.44 is 0.04 from the boundary at 0.4, less than the margin.
    CHECK(!registry.IsDepthSafeFromBoundaries(0.44f, 0.05f));
    // Bands 0 and 1 are both in this mask, so the boundary at 0.4 doesn't matter and the one at
    // 0.6 is far enough. The next mask splits them.
    CHECK(registry.IsDepthSafeForMask(0.44f, 0.05f, 0b011));
    CHECK(!registry.IsDepthSafeForMask(0.44f, 0.05f, 0b001));
}

TEST_CASE("lists that make no sense cause warnings, and the rest of them still counts") {
    Peer peer({});
    Peer::Scope scope(peer);
    std::string log;
    LogListener listener([&](LogLevel, std::string_view line) { log += line; });
    auto wake = [&](std::vector<std::shared_ptr<TerrainType>> types) -> TerrainTypeRegistry& {
        GameObject& object = GameObject::Create("Egg");
        // Inactive while the list is filled in, so that Awake sees the finished list. The log is
        // cleared just before waking.
        object.SetActive(false);
        auto& registry = object.Add<TerrainTypeRegistry>();
        registry.types = std::move(types);
        log.clear();
        object.SetActive(true);
        return registry;
    };
    // The vein at the front counts as the one band.
    CHECK(wake({Vein(VeinShape::Blobs, 1), Band(0)}).BandCount() == 1);
    CHECK(log.find("is a vein at index 0") != log.npos);
    CHECK(log.find("(index 1) comes after a vein") != log.npos);
    CHECK(wake(std::vector(10, Band(0))).TypeCount() == 8);
    CHECK(log.find("10 types, max 8") != log.npos);

    auto cramped = Vein(VeinShape::Clusters, 0);
    cramped->clusterSpacing = 1;
    wake({Band(0), cramped});
    // The reach is 0.7 + 0.75 + 0.26, about 1.71. Comparing the whole log also shows that nothing
    // else was reported.
    CHECK(log == "[TerrainType] 'vein': cluster spacing 1 m < group reach 1.71 m, raised");
    CHECK(cramped->clusterSpacing == 1.8f);
}

TEST_CASE("a tool reports what it breaks, and how deep it gets without a gap") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto& registry = GameObject::Create("Egg").Add<TerrainTypeRegistry>();
    registry.types = {Band(0), Band(0.2f), Band(0.4f), Band(0.6f)};
    // Starts one below Dirt, so that type 1 gives Dirt.
    for (size_t i = 0; i < 4; ++i)
        registry.types[i]->resourceType = ResourceType(int(ResourceType::Dirt) - 1 + int(i));
    auto& types = registry.types;

    std::vector<ItemAttribute> rows;
    // Type 2 is missing, so the depth without a gap ends at type 1, although type 3 is in the
    // list.
    TerrainTypeInfo::AddDeepestLayerRow(rows, std::vector{types[0], types[1], types[3]});
    TerrainTypeInfo::AddDeepestLayerRow(rows, {});
    REQUIRE(rows.size() == 1);
    CHECK(rows[0].labelKey == "Attr_Reaches");
    CHECK(rows[0].valueText == "Resource_Dirt");
    TerrainTypeInfo::AddLayerListRow(rows, {});
    CHECK(rows.size() == 1);

    CHECK(DugLayers::IdOf(types[2].get()) == 2);
    CHECK(DugLayers::Resolve(2) == types[2].get());
    CHECK(DugLayers::IdOf(nullptr) == -1);
    CHECK(TerrainLayerSet::Everything().Contains(nullptr));
    CHECK(!TerrainLayerSet::Of({types[0]}).Contains(types[1].get()));
}
