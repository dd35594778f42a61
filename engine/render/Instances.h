// Many copies of a mesh for a single frame, without objects of their own.
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/render/Material.h"

class Camera;

struct Instances {
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Material> material;
    std::vector<Matrix4> poses;
    Bounds bounds; // around all of them
    uint32_t part = 0;
    MaterialValues values;          // they win over the material's
    const Camera* camera = nullptr; // null: all
    int layer = 0;
    bool castShadows = true;
};

// They are in all pictures drawn from now until the end of the frame.
void DrawInstances(Instances instances);
