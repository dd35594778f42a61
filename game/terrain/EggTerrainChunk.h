// The mesh and collider of one piece of the egg's flesh, with a submesh for each visible type
#pragma once

#include "engine/objects/Event.h"
#include "engine/render/Material.h"
#include "game/terrain/TerrainMesher.h"

class GameObject;
class Mesh;
class MeshCollider;
class MeshRenderer;
class MeshShape;

// A chunk's mesh, ready to be drawn and touched. Can be made on any thread.
struct ChunkMesh {
    std::shared_ptr<Mesh> mesh;
    std::vector<int> types;                  // of its submeshes; at least one
    std::shared_ptr<const MeshShape> cooked; // kept until the collider has it

    static ChunkMesh Make(ChunkSurface surface, bool useFlatShading);
};

class EggTerrainChunk {
public:
    EggTerrainChunk(Vector3Int id, Vector3 centre, Vector3 size, GameObject& object);

    const Vector3Int id;
    const Vector3 centre, size; // its box in the terrain's space
    bool modified = false;      // it differs from the untouched egg; such a chunk is drawn by itself

    void SetMaterials(std::vector<std::shared_ptr<Material>> materials);
    void SetMesh(ChunkMesh mesh);
    const Mesh& GetMesh() const { return *_mesh.mesh; }
    int meshGeneration = 0; // counts the meshes that were begun: only the latest is used

    int SubmeshCount() const { return int(_mesh.types.size()); }
    int SubmeshType(int submesh) const { return _mesh.types[size_t(submesh)]; }
    bool HasVertices() const;
    size_t TriangleCount() const;

    bool RendererEnabled() const;
    bool RendererVisible() const;
    void SetRendererEnabled(bool enabled);
    void SetForceRenderingOff(bool off);
    void SetCastShadows(bool cast);

    // Cameras that exclude this rendering layer don't draw unseen chunks.
    static constexpr uint32_t UnseenLayer = 1 << 4;
    void SetSeen(bool seen);
    bool IsSeen() const;

    // Raised for every chunk that got a new mesh on this peer
    static Event<EggTerrainChunk&>& MeshBuilt();

private:
    void ApplySubmeshMaterials();

    Ref<MeshRenderer> _renderer;
    Ref<MeshCollider> _collider;
    std::vector<std::shared_ptr<Material>> _allMaterials; // by type
    ChunkMesh _mesh;
};
