// What players see and touch of the egg's flesh: a mesh and a collider for each chunk of the field. They are rebuilt in
// the background after the field has changed. Untouched chunks are drawn as one.
#pragma once

#include "engine/base/OrderedSet.h"
#include "engine/jobs/Job.h"
#include "game/terrain/EggTerrainChunk.h"

#include <span>

class Transform;
struct TerrainField;

class TerrainSurface {
public:
    struct Look {
        std::vector<std::shared_ptr<Material>> materials; // by type; at least one
        TerrainStillness stillness;
        bool useFlatShading = false;
    };
    TerrainSurface(const TerrainField& field, Look look, Transform& parent);

    std::span<const std::unique_ptr<EggTerrainChunk>> Chunks() const { return _chunks; }
    std::vector<int> ModifiedChunks() const;
    bool IsNear(int chunk, Vector3 centre, float radius) const; // whether the sphere reaches into its box

    // Whether the chunk differs from the untouched egg
    void SetModified(int chunk, bool modified);

    // New meshes: at once, on all workers, or in one of the next frames
    void Build(std::span<const int> chunks);
    void BuildLater(int chunk) { _dirtyChunks.Add(chunk); }
    bool IsComing(int chunk) const;
    bool IsSettling() const { return !_dirtyChunks.Empty() || !_coming.empty(); }
    void Update(int mostRebuilds); // each frame; 0: no limit

    // Drops everything in progress. Call this before regenerating the field.
    void Cancel();

    ChunkSurface Make(int chunk, int onlyLayer = -1) const; // from the current field, for comparison
    void DrawChunksApart();                                 // from now on, so that each can be hidden
    void SetForceRenderingOff(bool off);

private:
    ChunkMesh MakeMesh(const std::vector<float>& density, int chunk) const;
    void SetMesh(EggTerrainChunk& chunk, ChunkMesh mesh);
    void TakeMeshes();
    void StartMeshes(int most);
    void RebuildBatch();

    const TerrainField& _field;
    const Look _look;
    std::vector<std::unique_ptr<EggTerrainChunk>> _chunks;

    Ref<MeshRenderer> _batchedRenderer;
    std::shared_ptr<Mesh> _batchedMesh;
    bool _batchStale = true;

    OrderedSet<int> _dirtyChunks; // waiting for a new mesh
    struct Coming {
        int chunk, generation;
        ChunkMesh mesh;
    };
    std::vector<Coming> _coming; // meshes in progress
    std::vector<float> _density; // a copy of the field's density that they are made from
    Job _job;                    // makes them
};
