// The mesh and collider of one piece of the egg's flesh. It has a part for each type of flesh that shows.
#pragma once

#include "engine/objects/Event.h"
#include "engine/render/Material.h"
#include "game/terrain/TerrainMesher.h"

class GameObject;
class Mesh;
class MeshCollider;
class MeshRenderer;

class EggTerrainChunk {
public:
    EggTerrainChunk(Vector3Int id, Vector3 centre, Vector3 size, GameObject& object);

    const Vector3Int id;
    const Vector3 centre, size; // its box in the terrain's space
    const std::shared_ptr<Mesh> mesh;
    bool modified = false; // differs from the untouched egg; such a chunk draws itself

    void SetMaterials(std::vector<std::shared_ptr<Material>> materials);
    void CreateMesh(ChunkSurface surface, bool useFlatShading);

    int SubmeshCount() const { return int(_subToType.size()); }
    int SubmeshType(int submesh) const { return _subToType[size_t(submesh)]; }
    bool HasVertices() const;
    size_t TriangleCount() const;

    bool RendererEnabled() const;
    bool RendererVisible() const;
    void SetRendererEnabled(bool enabled);
    void SetForceRenderingOff(bool off);
    void SetCastShadows(bool cast);
    void SetLayer(int layer);

    // On the peer that it is raised on, for every chunk that got a new mesh.
    static Event<EggTerrainChunk&>& MeshBuilt();

private:
    void ApplySubmeshMaterials();

    Ref<MeshRenderer> _renderer;
    Ref<MeshCollider> _collider;
    std::vector<std::shared_ptr<Material>> _allMaterials; // by type
    std::vector<int> _subToType;
};
