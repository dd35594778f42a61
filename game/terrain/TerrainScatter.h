// Small things that grow on the walls of what was dug in the egg. Where they stand follows from the surface
// alone: all peers have the same, and what a dig leaves as it was keeps them. They are only to be seen.
//
// Stands on the terrain's object.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/geometry/Mesh.h"
#include "engine/objects/Component.h"
#include "game/terrain/TerrainType.h"

#include <vector>

class Camera;
class EggTerrain;
class EggTerrainChunk;

struct ScatterKind {
    std::string label; // for complaints
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Mesh> fromAfar; // instead of it; none: itself
    std::shared_ptr<Material> material;
    std::vector<std::shared_ptr<TerrainType>> onlyOn; // empty: on all types
    float perSquareMetre = 1.5f;
    float minScale = 0.6f, maxScale = 1.2f;
    float sink = 0.02f;                   // how far into the surface
    float alignToNormal = 1;              // 0: upright
    float minDepth = 0.02f, maxDepth = 1; // in the flesh, 0 to 1
    bool shadows = false;
    RECORD(ScatterKind);
};

class TerrainScatter : public Component {
    COMPONENT(TerrainScatter, Component);

public:
    std::vector<ScatterKind> kinds;
    int seed = 1;
    int chunksPerFrame = 4, maxPerChunkPerKind = 2000;

    // In the terrain's space, for each kind.
    using Poses = std::vector<std::vector<Matrix4>>;
    Poses Scatter(const EggTerrainChunk& chunk) const;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void LateUpdate() override;

private:
    bool IsUsable(const ScatterKind& kind) const;
    bool GrowsOn(const ScatterKind& kind, int typeId) const;
    void ScatterTriangle(const ScatterKind& kind, uint32_t kindIndex, const Vector3 (&corners)[3],
                         Vector3 normal, std::vector<Matrix4>& poses) const;
    void Draw(const Camera* camera, bool seen) const;

    Ref<EggTerrain> _terrain;
    OrderedMap<int, Poses> _scatter; // by chunk, in the world
    OrderedSet<int> _queue;          // chunks with a new surface
};
