// Many copies of one mesh, each with its own pose and colour, for as long as their owner wants: particles.
// They cast no shadows.
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/render/Material.h"

#include <functional>

// One of many equal things, in the device's format.
struct InstancePose {
    Vector4 rows[3]; // of its matrix
    // Up to 0: its opacity, less 1. Above 0: where its bones' poses start, for a mesh that bends.
    float bones = 0;
    float red = 1, green = 1, blue = 1;
};

struct Swarm {
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Material> material;
    std::vector<InstancePose> poses;
    Bounds bounds; // around all of them
    int layer = 0;
    uint32_t renderingLayers = 1;

    std::function<void()> refresh; // brings all of this up to date, before pictures are drawn

    // It is in the current peer's pictures between these two calls.
    void Show();
    void Hide();
};
