/*
 * Runs four bodies through one small physics world: one loses its floor for a while, one never has
 * any, one is buried in diggable terrain and one floats beside it. The checks follow a single
 * timeline of 8 s, so the lengths of the runs depend on the component's default intervals and on
 * each other.
 */
#include "game/facility/RigidbodyFallProtection.h"

#include "engine/physics/Testing.h"
#include "game/facility/KillBox.h"
#include "game/terrain/IDiggableTerrain.h"

#include <doctest/doctest.h>

namespace {
// Does nothing when dug. It only makes the mesh count as diggable terrain, which FindTerrain looks
// for.
class Earth : public Component, public IDiggableTerrain {
    COMPONENT(Earth, Component);

public:
    float VoxelSize() const override { return 1; }
    TerrainType* TypeAt(Vector3) const override { return nullptr; }
    void RequestDig(Vector3, float, float, Vector3, Types) override {}
    void ServerExplode(Vector3, float, float, float, Types, uint64_t) override {}
};
COMPONENT_CLASS(Earth) {}

Rigidbody& AddBody(SmallWorld& world, Vector3 place) {
    Rigidbody& body = SmallWorld::Free(world.Box(place, {0.2f, 0.2f, 0.2f}));
    body.gameObject.Add<RigidbodyFallProtection>();
    return body;
}
}

TEST_CASE("lost things come back: from below the floor, and out of the ground") {
    SmallWorld world;
    GameObject& place = GameObject::Create("Place");
    place.transform.SetPosition({20, 0.2f, 0});
    world.Box({20, -0.5f, 0}, {4, 1, 4});
    GameObject& box = GameObject::Create("KillBox");
    box.SetActive(false);
    box.Add<KillBox>().itemRespawnPoint = place;
    box.SetActive(true);

    BoxCollider& floor = world.Box({0, -0.5f, 0}, {4, 1, 4});
    Rigidbody& onFloor = AddBody(world, {0, 0.1f, 0});
    Rigidbody& overNothing = AddBody(world, {-20, 0, 0});

    // A floor below both floating bodies, so that the ground check has no reason to move them.
    world.Box({0, -8, 33}, {12, 1, 12});
    MeshCollider& earth = world.MeshAt({0, 0, 30}, Cube());
    earth.transform.SetLocalScale({8, 8, 8});
    earth.gameObject.Add<Earth>();
    Rigidbody &buried = AddBody(world, {0, 0, 30}), &beside = AddBody(world, {0, 0, 36});
    buried.useGravity = beside.useGravity = false;

    // The body over nothing misses the ground at about 1, 2 and 3 s and is sent off at the third.
    // The buried one isn't examined before 3 s, and gets its strikes at about 4 and 5 s.
    world.Run(3.5);
    CHECK(Distance(overNothing.Position(), place.transform.Position()) < 0.5f);
    CHECK(Distance(buried.Position(), {0, 0, 30}) < 0.1f); // not before the world has settled
    floor.SetEnabled(false);
    world.Run(1.5);
    CHECK(onFloor.Position().y < -3);
    // The floor is back at 5 s, before the third miss at about 6 s returns the body onto it.
    floor.SetEnabled(true);
    world.Run(3);
    CHECK(Distance(onFloor.Position(), {0, 0.1f, 0}) < 0.2f);
    CHECK(Distance(buried.Position(), place.transform.Position()) < 3);
    CHECK(Distance(beside.Position(), {0, 0, 36}) < 0.1f);
}
