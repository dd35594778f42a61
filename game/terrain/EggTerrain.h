// The diggable flesh inside the egg: its field, its surface, and everything that changes them. This is one peer's own
// terrain; EggTerrainSync keeps those of all peers identical.
//
//     EggTerrain.cpp           setting up
//     EggTerrain_Edits.cpp     digging and carving
//     EggTerrain_Healing.cpp   growing back
//     EggTerrain_Snapshot.cpp  snapshots for saves and joiners, and restoring them
//     EggTerrain_Queries.cpp   what is where
//     EggTerrain_Checks.cpp    whether everything fits together
//
// Points are local unless they are called world. Changes take effect in the field at once; a few chunks per frame get
// their new mesh.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/session/JoinSync.h"
#include "game/terrain/CarvePrimitive.h"
#include "game/terrain/EggTerrainSaveData.h"
#include "game/terrain/TerrainField.h"
#include "game/terrain/TerrainShape.h"

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>

class EggMeshGenerator;
class EggTerrainChunk;
class Mesh;
class EggContents;
class TerrainSurface;
class TerrainTypeRegistry;
struct EggRecessQuery;
struct EggRecessSpot;
struct EggRecessStats;

class EggTerrain : public Component, public GeneratedPart {
    COMPONENT(EggTerrain, Component);

public:
    using Progress = std::function<void(float)>; // from 0 to 1, which is always reported

    bool IsInitialized() const override { return _initialized; }
    float GenerationProgress() const override { return _progress; }
    bool IsReplaying() const { return _isReplaying; } // a snapshot is being restored
    bool IsHealing() const { return _healing; }
    bool MeshesSettling() const;                           // some don't show the field yet
    int OperationCount() const { return _operationCount; } // edits since the last restore or reset
    int DensityVersion() const { return _densityVersion; } // counts all changes to the field

    const TerrainField& Field() const { return _field; }
    const TerrainShape& Shape() const { return _shape; }
    std::span<const std::unique_ptr<EggTerrainChunk>> Chunks() const;
    void DrawChunksApart(); // otherwise, chunks that nobody has dug are drawn as one
    TerrainTypeRegistry* TypeRegistry() const { return _typeRegistry.Get(); }
    EggMeshGenerator* EggMesh() const { return _eggMesh.Get(); }
    Vector3 BoundsSize() const { return _field.boundsSize; }
    Vector3Int TextureSize() const { return _field.textureSize; }
    float IsoLevel() const { return _isoLevel; }
    float OutlineRadius() const { return _eggMesh ? _shape.radius : 0; }
    float OutlineHalfHeight() const { return _eggMesh ? _shape.height : 0; }
    float VoxelEdgeWorld() const; // between two samples
    float VoxelVolume() const;    // the volume that one removed sample counts for

    // Edits. A positive weight removes flesh of the types in the mask, a negative one adds it. `onRemoved` is called in
    // a later frame, with the number of removed voxels and the most common type among them.
    using Removed = std::function<void(float voxels, int dominantType)>;
    void ApplyTerraform(Vector3 localPoint, float weight, float radius, uint8_t allowedTypeMask = 255,
                        Removed onRemoved = nullptr);
    void Terraform(Vector3 worldPoint, float weight, float radius, uint8_t allowedTypeMask = 255);
    void ApplyShapeCarve(const std::vector<CarvePrimitive>& shape, float weight,
                         uint8_t allowedTypeMask = 255, Removed onRemoved = nullptr);
    float CarveGradient() const; // how steep the density of a fresh cut is

    // As of the last answer: how much it removed of each type, and opened of each band, in voxels
    float LastRemovedVoxels() const { return _lastRemovedVoxels; }
    int LastRemovedDominantType() const { return _lastRemovedDominantType; }
    std::span<const float, 8> LastRemovedPerType() const { return _lastRemovedPerType; }
    std::span<const float, 8> LastOpenedPerBand() const { return _lastOpenedPerBand; }

    // World point and radius of each edit that isn't a replay
    static Event<Vector3, float>& Dug();

    // Healing. Only one heal runs at a time; starting another does nothing. A settling heal also releases the chunks
    // that are whole again. Protect spheres are centres and radii in world space.
    Routine HealAsync(float amount, bool settle, std::vector<Vector4> worldProtect, Progress onProgress = {},
                      std::vector<CarvePrimitive> localPockets = {});
    Routine HealAt(Vector3 worldCentre, float worldRadius, float amount, bool settle, Progress onProgress,
                   std::vector<Vector4> worldProtect, float growthMetres,
                   std::vector<CarvePrimitive> localPockets = {});
    struct HealSteps {
        std::vector<float> amounts; // each a share of what is still open at that step
        float seconds = 0;          // between steps
    };
    HealSteps BuildHealSteps(float total, float duration) const;

    // The differences from the untouched egg
    EggTerrainSaveData GetSaveData() const { return {SnapshotFormat, CaptureSnapshot()}; }
    EggTerrainSnapshot CaptureSnapshot() const;
    // The same, packed in the background: the snapshot is taken now, the answer comes later. It is null if packing
    // failed.
    void GetSaveDataAsync(std::function<void(EggTerrainSaveData*)> onComplete) const;
    // The same for callers with their own thread: the function can run on any.
    std::function<EggTerrainSaveData()> CaptureSaveData() const;
    // Afterwards, `restored` says whether it worked. A snapshot that doesn't fit changes nothing.
    Routine RestoreSnapshotAsync(EggTerrainSnapshot snapshot, Progress onProgress, bool* restored = nullptr);
    void ResetToInitialState();
    std::string BaselineHash() const; // of everything that determines the untouched field

    // Queries. Answers come in a later frame, or at once with null if the terrain isn't ready.
    void RequestDensityReadback(std::function<void(std::vector<float>*, Vector3Int size)> onComplete) const;
    bool IsSolidAt(Vector3 worldPoint, std::span<const float> field, Vector3Int size) const;
    // How many solid samples of each type are in a cone
    void RequestTypeCounts(Vector3 worldCentre, Vector3 worldAxis, float worldRadius, float halfAngleDegrees,
                           std::function<void(std::vector<int>*)> onComplete) const;
    // The nearest way out through what has been dug, for a creature that hatches inside, ending a step beyond the
    // shell; empty if there is none
    void PlanEscapePath(Vector3 worldStart, float bodyRadius, float exitDistance,
                        std::function<void(std::vector<Vector3>)> onComplete) const;
    // The pockets that were dug into it; null if they can't be determined. There is no answer once the owner is gone.
    using Recesses = std::function<void(std::vector<EggRecessSpot>*, const EggRecessStats&)>;
    void FindRecesses(const Component& owner, const EggRecessQuery& query, Recesses onComplete) const;
    int GetTerrainTypeAt(Vector3 worldPoint) const; // even where there is air now
    int VisibleTypeAt(Vector3 worldPoint) const;    // what players see and touch there, otherwise the same
    float ComputeNormalizedDepth(Vector3 localPos) const { return _shape.Depth(localPos); }
    float ComputeNormalizedHeight(Vector3 localPos) const { return _shape.Height(localPos); }
    float DistanceOutsideEgg(Vector3 localPos) const { return _shape.DistanceOutside(localPos); }

    // For the developer console: compares the meshes with the field, the field's types with the rule they follow, and
    // the field with the untouched one.
    std::string AuditChunkMeshes(int& mismatches) const;
    std::string DebugCompareTypes(int stride) const;
    struct VirginDelta {
        int total = 0, differing = 0, onBoundary = 0; // samples, and those that chunks share
        float largest = 0;
        Vector3Int worst = {};
        float worstNow = 0, worstVirgin = 0;
    };
    VirginDelta VerifyVirginDelta() const;
    bool BuildLayerDebugMesh(int chunk, int layer, Mesh& into) const;
    void SetDebugTerrainHidden(bool hidden);

protected:
    void Start() override;
    void Update() override;
    void OnDestroy() override;

private:
    static constexpr int SnapshotFormat = 1;

    // Sets a flag for the duration of a scope, even if its routine is stopped
    struct WhileTrue {
        bool& flag;
        explicit WhileTrue(bool& flag) : flag(flag) { flag = true; }
        ~WhileTrue() { flag = false; }
    };

    Routine InitializeRoutine();
    void CreateSurface();
    void ComputeDensity();
    std::vector<Vector3> BuildSurfaceExit(std::vector<Vector3> path, float exitDistance) const;
    Routine BuildInGroups(std::vector<int> chunks, Progress onProgress);
    void MarkDensityChanged() { ++_densityVersion; }

    void Edit(Vector3 point, float weight, float radius, uint8_t mask, std::span<const CarvePrimitive> shape,
              Removed onRemoved);
    float ToLocalLength(float world) const;
    std::vector<Vector4> ToLocalSpheres(std::vector<Vector4> world) const;
    Routine HealChunks(struct TerrainHeal heal, bool settle, std::vector<Vector4> protect,
                       std::vector<CarvePrimitive> pockets, Progress onProgress);
    EggTerrainSnapshot StartSnapshot() const;
    using Deltas = std::vector<uint32_t>; // one value for each sample of each listed chunk
    using SmallDeltas =
        std::vector<uint16_t>; // the same in half the space: creating them blocks a frame
    SmallDeltas BakeDeltas(std::span<const int> chunks) const;
    static std::string PackDeltas(const SmallDeltas& deltas);
    std::optional<Deltas> ReadDeltas(const EggTerrainSnapshot& snapshot) const; // empty if it doesn't fit
    void ApplyDeltas(std::span<const int> chunks, const Deltas& deltas);

    // Set by content
    Ref<EggMeshGenerator> _eggMesh; // by default the one on the same object
    Vector3Int _numChunks{4, 6, 4};
    int _numPointsPerAxis = 10;
    float _isoLevel = 0;
    bool _useFlatShading = false;
    float _boundsPadding = 1;     // of the field's box around the egg
    float _surfacePadding = 0.3f; // how far the flesh is below the egg's surface
    float _terrainThickness = 2;
    float _sphereBlendStart = 0.3f, _sphereBlendEnd = 0.8f;
    std::shared_ptr<Material> _material; // for use without types
    Ref<TerrainTypeRegistry> _typeRegistry;
    int _motionBlendVoxels = 1;
    float _carveSharpness = 1, _digStrengthToRate = 1;
    float _healSnapEpsilon = 1e-4f, _healAirCap = 0.1f, _healProtectBand = 0.15f;
    float _healStepSeconds = 0.1f;
    int _healMaxSteps = 30;
    int _minSolidNeighbors = 3, _erodeIterations = 2, _erodePadding = 3;
    int _maxChunkRebuildsPerFrame = 3, _initialChunksPerFrame = 6;
    bool _debugTimings = true;

    TerrainShape _shape;
    TerrainField _field;
    std::unique_ptr<TerrainSurface> _surface; // null until the world's seed is known
    Ref<EggContents> _depositManager;

    bool _initialized = false, _isReplaying = false, _healing = false;
    float _progress = 0;
    int _operationCount = 0, _densityVersion = 0;
    float _lastRemovedVoxels = 0;
    int _lastRemovedDominantType = 0;
    std::array<float, 8> _lastRemovedPerType{}, _lastOpenedPerBand{};
};
