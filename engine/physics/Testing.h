// A small world for the tests and benchmarks of this folder.
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/SphereCollider.h"

struct SmallWorld {
    Peer peer{{}};
    // Declared after the peer, so it is built from a finished peer and destroyed before it.
    Peer::Scope scope{peer};

    BoxCollider& Box(Vector3 center, Vector3 size, Quaternion rotation = {}) {
        GameObject& object = GameObject::Create("Box");
        object.transform.SetPose(center, rotation);
        auto& box = object.Add<BoxCollider>();
        box.SetBox({}, size);
        return box;
    }
    SphereCollider& Ball(Vector3 center, float radius) {
        GameObject& object = GameObject::Create("Ball");
        object.transform.SetPosition(center);
        auto& ball = object.Add<SphereCollider>();
        ball.SetSphere({}, radius);
        return ball;
    }
    // Unlike Box and Ball, this lets a frame pass before it returns. Whatever is in the world
    // already moves on by 0.02 s too, so create meshes before bodies whose start matters.
    MeshCollider& MeshAt(Vector3 position, std::shared_ptr<Mesh> mesh, bool convex = false) {
        GameObject& object = GameObject::Create("Mesh");
        object.transform.SetPosition(position);
        auto& collider = object.Add<MeshCollider>();
        // Set before the mesh, so that SetMesh already finds the right kind.
        collider.SetConvex(convex);
        collider.SetMesh(std::move(mesh));
        Run(0.02);
        return collider;
    }
    static Rigidbody& Free(Collider& collider) { return collider.gameObject.Add<Rigidbody>(); }

    void Run(double seconds) {
        // Adding 0.5 rounds to the nearest frame: 0.02 s gives int(1.5) = 1. Less than 0.01 s runs
        // none.
        for (int frames = int(seconds * 50 + 0.5); frames > 0; --frames) peer.Frame(0.02);
    }
};

// A 2 x 2 square around the origin that faces up, with texture coordinates from 0 to 1.
inline std::shared_ptr<Mesh> Square() {
    auto mesh = std::make_shared<Mesh>();
    mesh->positions = {{-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}};
    mesh->uv[0] = {{0, 0, 0, 0}, {0, 1, 0, 0}, {1, 1, 0, 0}, {1, 0, 0, 0}};
    // The triangles share the diagonal from 0 to 2. For both, the cross product of the edges from
    // corner 0 is (0, 4, 0), which is up.
    mesh->indices = {0, 1, 2, 0, 2, 3};
    mesh->Changed();
    return mesh;
}

// A floor of `size` x `size` squares of 0.25 m, starting at the origin, with heights from the function.
inline std::shared_ptr<Mesh> Ground(
    uint32_t size, float (*height)(float x, float z) = [](float, float) { return 0.0f; }) {
    auto mesh = std::make_shared<Mesh>();
    for (uint32_t z = 0; z <= size; ++z)
        for (uint32_t x = 0; x <= size; ++x)
            mesh->positions.emplace_back(float(x) * 0.25f, height(float(x) * 0.25f, float(z) * 0.25f),
                                         float(z) * 0.25f);
    for (uint32_t z = 0; z < size; ++z)
        for (uint32_t x = 0; x < size; ++x) {
            // Corners lie in rows of size + 1 along x, so b is a's neighbour in z. With size 2,
            // the square at x = 1, z = 1 has a = 4 and b = 7, and gets the triangles 4, 7, 8 and
            // 4, 8, 5.
            uint32_t a = z * (size + 1) + x, b = a + size + 1;
            for (uint32_t corner : {a, b, b + 1, a, b + 1, a + 1}) mesh->indices.push_back(corner);
        }
    mesh->Changed();
    return mesh;
}

// A 1 x 1 x 1 box around the origin that faces outward.
inline std::shared_ptr<Mesh> Cube() {
    auto mesh = std::make_shared<Mesh>();
    // Each bit of the index picks the side on one axis: corner 5 is (0.5, -0.5, 0.5).
    for (int i = 0; i < 8; ++i)
        mesh->positions.emplace_back(i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f);
    for (int axis = 0; axis < 3; ++axis)
        for (int side = 0; side < 2; ++side) {
            // Adding u or v to a corner's index steps along that axis. For axis 0 and side 1, u =
            // 2, v = 4 and at = 1, so the face is 1, 3, 7 and 1, 7, 5.
            uint32_t u = 1u << (axis + 1) % 3, v = 1u << (axis + 2) % 3, at = side ? 1u << axis : 0;
            // Turns the winding round, as the opposite face must look the other way.
            if (!side) std::swap(u, v);
            for (uint32_t corner : {at, at + u, at + u + v, at, at + u + v, at + v})
                mesh->indices.push_back(corner);
        }
    mesh->Changed();
    return mesh;
}
