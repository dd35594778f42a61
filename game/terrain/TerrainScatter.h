// Small things that grow on the walls of what was dug in the egg. Their places depend only on the surface, so that all
// peers have the same ones, and digging elsewhere leaves them alone. They are purely visual.
//
// Belongs on the terrain's object.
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
    std::string label; // for warnings
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Mesh> fromAfar; // its replacement at a distance; if null, itself
    std::shared_ptr<Material> material;
    std::vector<std::shared_ptr<TerrainType>> onlyOn; // empty: on all types
    float perSquareMetre = 1.5f;
    float minScale = 0.6f, maxScale = 1.2f;
    float sink = 0.02f;                   // how deep in the surface
    float alignToNormal = 1;              // 0: upright
    float minDepth = 0.02f, maxDepth = 1; // depth in the flesh, 0 to 1
    bool shadows = false;
    RECORD(ScatterKind);
};

class TerrainScatter : public Component {
    COMPONENT(TerrainScatter, Component);

public:
    std::vector<ScatterKind> kinds;
    int seed = 1;
    int chunksPerFrame = 4, maxPerChunkPerKind = 2000;

    // In the terrain's space, for each kind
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
    OrderedMap<int, Poses> _scatter; // by chunk, in world space
    OrderedSet<int> _queue;          // chunks with a new surface
};
