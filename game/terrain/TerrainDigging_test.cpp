/*
 * Tests TerrainDigging against a fake terrain of two layers, so that each outcome depends only on
 * the depth sampled, the brush radius and the list of breakable types. The terrain component sits
 * on a parent object and the struck mesh collider on its child, so the code under test has to find
 * the one from the other. One hit at the origin, facing up, serves all the cases, and only the
 * layers and the tool change between them.
 */
#include "game/terrain/TerrainDigging.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "game/terrain/TerrainType.h"

#include <doctest/doctest.h>

namespace {

// Earth with one type above another, from a certain depth on
class Layers : public Component, public IDiggableTerrain {
    COMPONENT(Layers, Component);

public:
    std::shared_ptr<TerrainType> soft = std::make_shared<TerrainType>();
    std::shared_ptr<TerrainType> hard = std::make_shared<TerrainType>();
    float border = 0, voxel = 1;
    int digs = 0;

    float VoxelSize() const override { return voxel; }
    // Hard lies above soft: with a border of 0.55, a point at y = -0.5 is hard and one at -0.6 is
    // soft.
    TerrainType* TypeAt(Vector3 point) const override { return (point.y > -border ? hard : soft).get(); }
    void RequestDig(Vector3, float, float, Vector3, Types) override { ++digs; }
    void ServerExplode(Vector3, float, float, float, Types, uint64_t) override {}
};
COMPONENT_CLASS(Layers) {}
}

TEST_CASE("a tool digs what it can break, even a little behind the surface, or reports what it can't break") {
    using namespace TerrainDigging;
    Peer peer({});
    Peer::Scope scope(peer);
    GameObject& ground = GameObject::Create("Ground");
    auto& layers = ground.Add<Layers>();
    GameObject& chunk = GameObject::Create("Chunk", &ground.transform);
    RaycastHit hit{.collider = &chunk.Add<MeshCollider>(), .point = {}, .normal = {0, 1, 0}};

    std::vector<std::shared_ptr<TerrainType>> soft{layers.soft}, none;
    struct Case {
        float border; // the depth at which the soft type begins
        float radius;
        Types breakable;
        bool emptyMeansAll;
        Result result;
        TerrainType* refused;
    };
    for (const Case& c :
         {Case{0, 0.9f, soft, false, Result::Dug, nullptr},
          Case{0.55f, 0.9f, soft, false, Result::Dug, nullptr},               // samples 0.6 m deep
          Case{0.65f, 0.9f, soft, false, Result::Refused, layers.hard.get()}, // not deeper
          Case{0.65f, 3, soft, false, Result::Dug, nullptr}, Case{0, 0.9f, none, true, Result::Dug, nullptr},
          Case{0, 0.9f, none, false, Result::Refused, layers.soft.get()}}) {
        CAPTURE(c.border);
        layers.border = c.border;
        layers.digs = 0;
        // Starts out as a wrong value, so a dig that succeeds must reset it to null to pass.
        TerrainType* refused = layers.soft.get();
        CHECK(TryDig(hit, c.breakable, c.emptyMeansAll, 1, c.radius, refused) == c.result);
        CHECK(refused == c.refused);
        // The bool counts as 0 or 1, so a successful dig requests exactly one dig and a refused
        // one none.
        CHECK(layers.digs == (c.result == Result::Dug));
        CHECK(Check(hit, c.breakable, c.emptyMeansAll, c.radius) == c.result);
    }
    // The last case left the border at 0, so the soft type begins right at the surface.
    CHECK(StruckType(hit) == layers.soft.get());

    // The object with the layers itself is struck here, but through a box: only the kind of
    // collider differs from before.
    hit.collider = &ground.Add<BoxCollider>();
    CHECK(Check(hit, soft, false, 1) == Result::NotTerrain);
    // The right kind of collider, but no terrain on the object or above it.
    hit.collider = &GameObject::Create("Elsewhere").Add<MeshCollider>();
    CHECK(Check(hit, soft, false, 1) == Result::NotTerrain);
    CHECK(StruckType(hit) == nullptr);
}
