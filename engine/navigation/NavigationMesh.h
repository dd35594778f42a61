// Where agents can walk: a mesh over the ground, made from the triangles of a scene. It never changes once it
// is built, so peers share it.
#pragma once

#include "engine/data/Type.h"

#include <cstdint>
#include <memory>
#include <vector>

// An upright box, turned about the vertical, whose ground is separate from what is around it.
struct NavigationVolume {
    Vector3 corners[4]; // of its bottom, in order
    float height = 0;
    uint32_t area = 0;                        // 0 to 15
    static constexpr uint32_t NoGround = ~0u; // or this: nobody walks there

    bool Contains(Vector3 point) const;
};

struct NavigationGeometry {
    std::vector<Vector3> vertices;
    std::vector<uint32_t> triangles; // three each, front side up
    std::vector<NavigationVolume> volumes;
};

struct NavigationSettings {
    float agentRadius = 0.3f, agentHeight = 1.2f, stepHeight = 0.35f, maxSlope = 45;
    float cellSize = 0.1f, cellHeight = 0.05f; // of the grid that the mesh is found with
    float reach = 100; // from the middle of the world: things farther away take no ground, time or memory
    RECORD(NavigationSettings);
};

class NavigationMesh {
public:
    static constexpr uint32_t AllAreas = 0xFFFF; // masks have a bit for each area

    // Null if there is nothing to walk on. A second call with the same triangles returns the same mesh.
    static std::shared_ptr<const NavigationMesh> Build(const NavigationGeometry& geometry,
                                                       const NavigationSettings& settings);
    ~NavigationMesh();

    struct Data;
    const std::unique_ptr<Data> data;

private:
    explicit NavigationMesh(std::unique_ptr<Data> data);
};
