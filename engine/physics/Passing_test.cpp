/*
 * Throws boxes at uneven ground and changes ground under a resting box, to check that bodies end
 * up on the right side of a mesh's surface.
 */
#include "engine/physics/Testing.h"

#include <doctest/doctest.h>

#include <random>

// Gentle waves inside a steep rim that keeps the boxes in: from 3.5 off the middle it rises by 4
// per unit, so by 6 at x = 10.
static float Hollow(float x, float z) {
    float wall = Max(Max(Abs(x - 5), Abs(z - 5)) - 3.5f, 0.0f);
    return 0.15f * std::sin(x * 4) * std::cos(z * 3) + wall * 4;
}

TEST_CASE("nothing passes through uneven ground, however thin and fast it is") {
    SmallWorld world;
    world.MeshAt({}, Ground(40, Hollow));
    // A fixed seed, so that each run throws the same boxes.
    std::mt19937 random(7);
    auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    const Vector3 sizes[] = {{0.05f, 0.05f, 0.05f}, {0.12f, 0.06f, 0.12f}, {0.3f, 0.1f, 0.3f},
                             {0.4f, 0.4f, 0.4f},    {0.05f, 0.05f, 0.8f},  {0.5f, 0.03f, 0.4f}};
    int passed = 0, inside = 0;
    for (int round = 0; round < 8; ++round) {
        std::vector<Rigidbody*> bodies;
        for (int i = 0; i < 60; ++i) {
            Quaternion turn = Quaternion(between(-1, 1), between(-1, 1), between(-1, 1), 1).Normalized();
            Vector3 place{2.5f + float(i % 8) * 0.7f, 1.5f, 2.5f + float(i / 8) * 0.7f};
            Rigidbody& body = SmallWorld::Free(world.Box(place, sizes[i % 6], turn));
            body.SetVelocity({between(-5, 5), between(-19, 0), between(-5, 5)});
            bodies.push_back(&body);
        }
        world.Run(3);
        for (Rigidbody* body : bodies) {
            Vector3 at = body->CenterOfMass();
            bool over = Min(at.x, at.z) > 0 && Max(at.x, at.z) < 10;
            inside += over;
            // The waves go down to -0.15, so below -0.3 a box has passed wherever it is; over the
            // ground it may sink in by 0.1.
            passed += at.y < -0.3f || (over && at.y < Hollow(at.x, at.z) - 0.1f);
            DestroyNow(body->gameObject);
        }
    }
    CHECK(passed == 0);
    // Of 480 boxes, nearly all have to be over the ground still, or finding none below it would
    // prove little.
    CHECK(inside > 450);
}

TEST_CASE("growing ground lifts things lying on it, and holds those it swallows until they are dug free") {
    SmallWorld world;
    auto ground = [](float height) {
        auto mesh = Cube();
        // Puts the top face at `height`.
        for (Vector3& position : mesh->positions) position = position * Vector3(10, height * 2, 10);
        mesh->Changed();
        return mesh;
    };
    MeshCollider& flesh = world.MeshAt({}, ground(1));
    Rigidbody& body = SmallWorld::Free(world.Box({0, 1.1f, 0}, {0.12f, 0.06f, 0.12f}));
    struct {
        // A resting box is centred 0.03 above the ground. At 4 the ground swallows it, so it stays
        // at 1.33; at 1.2 it is free again and drops to 1.23.
        float height, expected;
    } steps[] = {{1, 1.03f}, {1.3f, 1.33f}, {4, 1.33f}, {1.2f, 1.23f}, {0.5f, 0.53f}};
    for (auto [height, expected] : steps) {
        CAPTURE(height);
        flesh.SetMesh(ground(height));
        world.Run(3);
        CHECK(Abs(body.Position().y - expected) < 0.04f);
    }
}
