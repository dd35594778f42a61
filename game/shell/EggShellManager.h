// The egg's shell: pieces of a cell grid that hits split and loosen, that can be peeled off, and that grow back with
// scars. This is one peer's own shell; EggShellSync keeps all peers' shells equal.
//
//     EggShellManager.cpp            how it is made, its pieces, the frame's work
//     EggShellManager_Hits.cpp       splits and releases
//     EggShellManager_Peeling.cpp    what happens to loose pieces
//     EggShellManager_Pieces.cpp     the shell as pickups see it
//     EggShellManager_Log.cpp        what a save or a joiner needs, and back
//     EggShellManager_Healing.cpp    growing back, and scars
//     EggShellManager_Meshes.cpp     what players see and touch
//
// The shell follows from the log of what was done to it, so nothing here may depend on chance, time or the order of
// frames, except for meshes. These are made after the frame, a few at a time.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/math/Curve.h"
#include "engine/objects/Event.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Routine.h"
#include "game/pickups/IShellPieces.h"
#include "game/session/JoinSync.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellSaveData.h"
#include "game/shell/ShellBuckets.h"
#include "game/shell/ShellMesher.h"
#include "game/shell/ShellSeams.h"
#include "game/terrain/EggCover.h"

#include <climits>
#include <deque>
#include <functional>
#include <optional>

class EggEffectsManager;
class EggMeshGenerator;

class EggShellManager : public Component, public GeneratedPart, public IShellPieces, public EggCover {
    COMPONENT(EggShellManager, Component);

public:
    static constexpr uint32_t RenderingLayers = 2; // of everything that draws shell
    using Progress = std::function<void(float)>;   // from 0 to 1, which is always reported
    using Spheres = std::vector<Vector4>;          // centres and radii in the world

    bool IsInitialized() const override { return _initialized; }
    float GenerationProgress() const override { return _initialized ? 1 : 0; }
    bool IsReplaying() const { return _isReplaying; } // the log is being applied: a load, joiner or heal
    bool IsReplayComplete = false;                    // the shell is the session's, not a new one
    bool SuppressEffects = false;
    bool MeshesSettling() const;

    const ShellGrid& Grid() const { return _grid; }
    EggMeshGenerator* Egg() const { return _egg.Get(); }
    float PeelOutwardForce() const { return _peelOutwardForce; }

    // Hits. If the threshold reaches the chunk's area, the chunk comes loose; otherwise it splits.
    void NetworkRequestSplit(int chunkId, float threshold);
    void RequestSplit(EggShellChunk& chunk, float threshold);
    bool ServerAbsorbHit(int chunkId);
    bool IsUnbreakable(const EggShellChunk* chunk) const;
    bool IsChunkUnbreakable(int chunkId) const { return IsUnbreakable(ActiveChunk(chunkId)); }
    static Event<float>& ChunkReleased(); // its area; on each peer, not in replays

    // Chunks: active ones are part of the shell, peelable ones are loose in it.
    bool HasChunk(int chunkId) const { return ActiveChunk(chunkId); }
    bool HasPeelableChunk(int chunkId) const { return PeelableChunk(chunkId); }
    EggShellChunk* ActiveChunk(int chunkId) const;
    EggShellChunk* PeelableChunk(int chunkId) const;
    EggShellChunk* ActiveChunkAt(Vector3 place) const; // in the world; null where the shell is loose or open
    bool TryGetChunkWorldCenter(int chunkId, Vector3& centre);
    void CollectActiveChunkIds(std::vector<int>& ids, int minSplitDepth = 0) const;
    void CollectPeelableChunkIds(std::vector<int>& ids) const;
    // Of all cells or only the first ones. Divided cells count as open.
    void CollectOpeningDirections(std::vector<Vector3>& directions, int cells = INT_MAX) const;
    std::vector<Vector3> HoleDirections() const override;
    int OpeningsVersion() const override { return _openingsVersion; }
    float RemainingShellFraction() const;

    // Peeling.
    bool AddPeelProgress(int chunkId, float amount); // true once it can be peeled
    void SetPeelProgress(int chunkId, float progress);
    struct Peeled {
        GameObject* object = nullptr; // null if there was no such chunk
        Vector3 outward;
    };
    Peeled PeelChunk(int chunkId);
    GameObject* TakePeelableChunk(int chunkId); // the same without an entry in the log
    void ParkPeel(int chunkId);                 // peels it, and keeps it for its pickup
    GameObject* TakeReplayedPeel(int chunkId);  // one that was parked, by ParkPeel or by the log
    void DestroyUnclaimedPeels(const OrderedSet<int>& keep = {});
    // For pickups.
    bool PiecesReady() const override;
    float ServerFractionOnEgg() const override;
    GameObject* TakePiece(int chunkId) override;
    GameObject* BuildPiece(int chunkId, const PickupGeometry& geometry) override;
    PickupGeometry GeometryOf(const GameObject& piece) const override;
    float AreaOf(const GameObject& piece) const override;
    void DestroyUnclaimedPieces() override;
    // A peeled chunk from its saved cells. The shell stays as it is.
    GameObject* BuildDetachedChunk(int chunkId, const std::vector<int>& keys, const std::vector<int>& paths,
                                   int splitDepth, float scar);

    // Scars, 0 to 1, by base cell.
    float ScarForCell(int cell) const { return _grid.ScarForCell(cell); }
    int ScarCellCount() const { return int(_grid.scars.size()); }
    void SoftenScars(); // one night's fading
    void GetScars(std::vector<int>& cells, std::vector<int>& levels) const;
    void ApplyScars(const std::vector<int>& cells, const std::vector<int>& levels);

    // The log. A replay needs the shell as it was first made, with its scars. Budgets are in milliseconds a frame.
    static constexpr int LoadingScreenReplayBudgetMs = 33;
    int OperationCount() const { return int(_operationLog.size()); }
    EggShellSaveData GetSaveData() const;
    std::function<EggShellSaveData()> CaptureSaveData() const; // the same, once, on any thread
    static std::vector<ShellOp> CompactOperations(const std::vector<ShellOp>& log);
    Routine ReplayOperationsAsync(std::vector<ShellOp> operations, int budgetMs, Progress onProgress = {});
    void ReplayOperations(std::vector<ShellOp> operations); // at once; meshes follow
    void ResetToInitialState();                             // except for the scars

    // Undoes everything deeper than `maxSplitDepth` splits, in the spheres or everywhere, and leaves scars. Protected
    // spheres stay open.
    Routine HealAsync(std::optional<Spheres> healSpheres, int maxSplitDepth, Spheres protect, int budgetMs,
                      Progress onProgress = {});

    const ShellBuckets& Buckets() const { return _buckets; } // empty while each chunk draws itself

protected:
    void Start() override;
    void LateUpdate() override;

private:
    // How it is made.
    void CreateInitialChunks();
    EggShellChunk& CreateChunk(std::vector<int> cells, int splitDepth);
    float ScaleOf(int chunkId, float area) const;
    void TagSurface(EggShellChunk& chunk) const;
    void MapCells(const std::vector<int>& cells, int chunkId);
    void Register(const EggShellChunk& chunk);
    ShellMesher Mesher() const { return {_grid, *_egg, _scarProudOffset, {}}; }
    float SmallnessOf(float area) const; // as it is drawn, from 0 to 1

    // Hits.
    void SplitChunk(EggShellChunk& chunk);
    void ReleaseChunk(EggShellChunk& chunk);
    void DetachChunk(EggShellChunk& chunk);
    void CascadeIsolatedChunks(std::span<const int> ids);
    bool ChunkHasShellNeighbors(const EggShellChunk& chunk) const;
    std::vector<int> GetShellNeighborChunkIds(int chunkId, std::span<const int> cells) const;
    std::vector<Vector3> PickSubSeeds(std::span<const int> cells, int count) const;
    void StitchNeighborBorders(std::span<const int> cells);
    void SubdivideNeighborBorder(EggShellChunk& chunk, std::span<const int> borderCells);
    void RebuildAdjacentChunkMeshes(std::span<const int> cells);
    void DeferNewChunkSeams(std::span<const int> cells);
    int HitsToBreak(const EggShellChunk& chunk) const;
    bool PlaysEffects() const { return _effects && !SuppressEffects; }
    std::vector<std::array<Vector3, 4>> GetChunkFaceQuads(std::span<const int> cells) const;

    // Peeling.
    float PeelResistanceOf(const EggShellChunk& chunk) const;
    GameObject& TakeOff(EggShellChunk& chunk);
    void ReplayPeel(int chunkId);
    using Segments = std::vector<std::pair<Vector3, Vector3>>;
    Segments GetSeamSegments(std::span<const ShellGrid::Side> sides) const;

    // The log.
    void AppendOp(const EggShellChunk& chunk, ShellOp op); // `op` only needs to say what was done
    void ReplayOperation(const ShellOp& op);
    Routine SettleAfterReplay(int budgetMs);
    void EndReplay();

    // Healing.
    EggShellChunk* TryResolveOp(const ShellOp& op, const std::optional<ShellGrid::Path>& anchor) const;
    void SealScars(const std::optional<Spheres>& healSpheres, const Spheres& protect);
    float CellOpenness(int cell) const;
    bool CellInSpheres(int cell, const Spheres& spheres) const;
    int CellsInSpheres(std::span<const int> cells, const Spheres& spheres) const;
    void ReopenProtectedSpheres(const Spheres& protect);
    void RemoveChunkForReopen(int chunkId);

    // Meshes.
    bool DeferringRebuilds() const { return _isReplaying && _deferReplayRebuilds; }
    void SmoothSeams();
    void FlushDirtyChunks(int budget);
    void FlushPendingRelease();
    void BakeDeferredColliders();
    void BuildMeshes(const std::vector<EggShellChunk*>& chunks);
    void EnsureMesh(EggShellChunk& chunk);
    void ShowSeamEffects();

    // Set by the scene.
    Ref<EggMeshGenerator> _egg;
    Ref<EggEffectsManager> _effects;
    std::shared_ptr<Material> _shellMaterial, _peelableMaterial;
    int _initialChunkCount = 30, _splitChildCount = 5;
    int _minCellsPerChild = 16, _maxSubdivisions = 6; // a split refines cells until there are enough
    float _seedPerturbation = 0.4f;
    Curve curve; // turns the share by which a chunk is smaller than the first ones into SmallnessOf
    float _minScale = 0.98f, _scaleRandomness = 0.005f;
    float _subdivisionJitter = 0.5f, _subdivisionNoiseFreq = 3, _surfaceWarp = 0, _surfaceWarpFreq = 8;
    int _noiseOctaves = 2;
    float _boundarySmoothing = 0.5f;
    int _boundarySmoothIterations = 3;
    float _scarDaysToNormal = 7, _unbreakableScar = 0.8f, _scarProudOffset = 0.06f;
    float _scarHitsToBreak = 3, _scarPeelResistance = 3; // for a full scar
    float _peelOutwardForce = 2;
    bool _deferReplayRebuilds = true;
    int _maxChunkRebuildsPerFrame = 4, _maxColliderBakesPerFrame = 0; // 0: all at once
    bool _verifySmoothing = false, _debugChunkColors = false, _logPerformance = false;

    ShellGrid _grid;
    ShellSeams _seams{_grid};
    OrderedMap<int, Ref<EggShellChunk>> _activeChunks, _peelableChunks, _replayedPeels;
    std::vector<int> _cellToChunkId; // by cell; -1 where the shell is open, or the cell divided
    int _nextChunkId = 0, _openingsVersion = 0;
    float _initialShellArea = 0, _initialChunkArea = 0; // the total, and the mean
    std::vector<ShellOp> _operationLog;
    bool _initialized = false, _isReplaying = false;

    // Work for the end of the frame.
    OrderedSet<int> _dirtyChunks;
    std::vector<Ref<EggShellChunk>> _pendingRelease; // loose, but not peelable yet
    std::deque<std::pair<int, std::shared_ptr<Mesh>>> _deferredColliderBakes;
    std::vector<ShellGrid::Side> _pendingSeamEdges;
    bool _smoothDirty = false;

    ShellBuckets _buckets; // what is drawn
};
