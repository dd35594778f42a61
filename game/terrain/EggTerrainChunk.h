// The mesh and collider of one piece of the egg's flesh. It has a part for each type of flesh that shows.
#pragma once

#include "engine/objects/Event.h"
#include "engine/render/Material.h"
#include "game/terrain/TerrainMesher.h"

class GameObject;
class Mesh;
class MeshCollider;
class MeshRenderer;
class MeshShape;

// A chunk's mesh, ready to be drawn and touched. Any thread may make one.
struct ChunkMesh {
    std::shared_ptr<Mesh> mesh;
    std::vector<int> types;                  // of its parts; at least one
    std::shared_ptr<const MeshShape> cooked; // held until the collider has it

    static ChunkMesh Make(ChunkSurface surface, bool useFlatShading);
};

class EggTerrainChunk {
public:
    EggTerrainChunk(Vector3Int id, Vector3 centre, Vector3 size, GameObject& object);

    const Vector3Int id;
    const Vector3 centre, size; // its box in the terrain's space
    bool modified = false;      // differs from the untouched egg; such a chunk draws itself

    void SetMaterials(std::vector<std::shared_ptr<Material>> materials);
    void SetMesh(ChunkMesh mesh);
    const Mesh& GetMesh() const { return *_mesh.mesh; }
    int meshGeneration = 0; // counts the meshes that were begun: only the last one is used

    int SubmeshCount() const { return int(_mesh.types.size()); }
    int SubmeshType(int submesh) const { return _mesh.types[size_t(submesh)]; }
    bool HasVertices() const;
    size_t TriangleCount() const;

    bool RendererEnabled() const;
    bool RendererVisible() const;
    void SetRendererEnabled(bool enabled);
    void SetForceRenderingOff(bool off);
    void SetCastShadows(bool cast);

    // Cameras that leave this rendering layer out do not draw a chunk that is not seen.
    static constexpr uint32_t UnseenLayer = 1 << 4;
    void SetSeen(bool seen);
    bool IsSeen() const;

    // On the peer that it is raised on, for every chunk that got a new mesh.
    static Event<EggTerrainChunk&>& MeshBuilt();

private:
    void ApplySubmeshMaterials();

    Ref<MeshRenderer> _renderer;
    Ref<MeshCollider> _collider;
    std::vector<std::shared_ptr<Material>> _allMaterials; // by type
    ChunkMesh _mesh;
};
