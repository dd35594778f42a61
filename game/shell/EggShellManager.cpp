/*
 * Makes the shell's first pieces, answers questions about them, and does the mesh work that a
 * frame has left over. Start spreads the grid's cells over evenly placed seeds, and CreateChunk
 * turns each group into an object. A new piece is entered in the cell map and the active chunks,
 * then Register marks it dirty; LateUpdate later smooths the seams and builds the meshes. Most
 * lookups by direction go through the cell map, so it has to be right before a chunk is
 * registered.
 */
#include "game/shell/EggShellManager.h"

#include "engine/math/Random.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/MeshRenderer.h"
#include "game/audio/HitSurfaceTag.h"
#include "game/shell/EggEffectsManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"

#include <algorithm>
#include <numeric>

COMPONENT_CLASS(EggShellManager) {
    FIELDS(curve);
    PRIVATE_FIELDS(egg, effects, shellMaterial, peelableMaterial, initialChunkCount, splitChildCount,
                   minCellsPerChild, maxSubdivisions, seedPerturbation, minScale, scaleRandomness,
                   subdivisionJitter, subdivisionNoiseFreq, surfaceWarp, surfaceWarpFreq, noiseOctaves,
                   boundarySmoothing, boundarySmoothIterations, scarDaysToNormal, unbreakableScar,
                   scarProudOffset, scarHitsToBreak, scarPeelResistance, peelOutwardForce,
                   deferReplayRebuilds, maxChunkRebuildsPerFrame, maxColliderBakesPerFrame, verifySmoothing,
                   debugChunkColors, logPerformance);
}

void EggShellManager::Start() {
    _grid.roughness = {_subdivisionJitter, _subdivisionNoiseFreq, _surfaceWarp, _surfaceWarpFreq,
                       std::max(_noiseOctaves, 1)};
    _seams.boundarySmoothing = _boundarySmoothing;
    _seams.boundarySmoothIterations = _boundarySmoothIterations;
    if (!_debugChunkColors)
        _buckets.EnableBucketRendering(*this, _egg->gameObject.Get<EggTerrain>(), _shellMaterial,
                                       RenderingLayers);
    CreateInitialChunks();
    SmoothSeams();
    // The budget is the whole set here, so that no first piece waits for a later frame.
    FlushDirtyChunks(int(_dirtyChunks.Size()));
    _buckets.RebuildDirtyBuckets(*this);
    _initialized = true;
}

void EggShellManager::CreateInitialChunks() {
    _grid.BuildGrid(_egg->Resolution());
    std::vector<int> cells(size_t(_grid.CellCount()));
    std::iota(cells.begin(), cells.end(), 0);
    _initialChunkArea = 0; // even if there was a shell before, the first chunks count as full-sized
    for (auto& part : _grid.AssignCellsToSeeds(ShellGrid::FibonacciSphere(_initialChunkCount), cells))
        if (!part.empty()) CreateChunk(std::move(part), 0);

    _initialShellArea = 0;
    for (auto& [id, chunk] : _activeChunks) _initialShellArea += chunk->ApproximateArea();
    // The mean is known only now, and from here on smaller pieces are measured against it. The max
    // avoids a division by zero when there are no chunks.
    _initialChunkArea = _initialShellArea / float(std::max<size_t>(_activeChunks.Size(), 1));
}

EggShellChunk& EggShellManager::CreateChunk(std::vector<int> cells, int splitDepth) {
    // Ids follow the order of creation and the log refers to them, so peers must create their
    // chunks in the same order.
    int id = _nextChunkId++;
    float area = Mesher().ComputeChunkArea(cells), scale = ScaleOf(id, area);
    GameObject& object = GameObject::Create(fmt::format("EggChunk_{}", id), &transform);
    object.transform.SetLocalPose({}, {});
    object.transform.SetLocalScale({scale, scale, scale});
    object.SetLayer(gameObject.Layer());
    object.Add<MeshCollider>();
    auto& chunk = object.Add<EggShellChunk>();
    if (_debugChunkColors) {
        static const std::shared_ptr<Material> plain = std::make_shared<Material>();
        Vector3 color = (Dice().OnSphere() + Vector3::One()) * 0.5f;
        chunk.ShowItself(plain).Overrides().Set("_BaseColor", Color(color.x, color.y, color.z));
    }
    // This has to come before Init, which moves the cells away.
    MapCells(cells, id);
    chunk.Init(this, id, std::move(cells), area, splitDepth);
    TagSurface(chunk);
    _activeChunks[id] = chunk;
    Register(chunk);
    return chunk;
}

// Small pieces sink in a little, so that the cracks between them show.
float EggShellManager::ScaleOf(int chunkId, float area) const {
    float small = SmallnessOf(area), scale = 1 + (_minScale - 1) * Clamp01(small);
    if (small <= 0 || _scaleRandomness <= 0) return scale;
    // The randomness is a hash of the id, not a dice roll, so that a piece gets the same scale on
    // each peer and in each replay.
    uint32_t mixed = (uint32_t(chunkId) * 73856093u ^ 0xD103F406u) * 0x9E3779B1u;
    // Two 16-bit halves give 0 to 65535, which becomes -1 to 1.
    float random = float((mixed & 0xFFFF) ^ mixed >> 16) / 32767.5f - 1;
    // The random part only shrinks. With smallness 0.5, _minScale 0.98 and _scaleRandomness 0.005,
    // scale is 0.99, and the factor lies between 0.9975 and 1.
    return scale * (1 + small * (_scaleRandomness * (-0.5f * (random + 1))));
}

float EggShellManager::SmallnessOf(float area) const {
    // A piece with a quarter of the mean area is looked up at 0.75; one above the mean counts as
    // 0, as do all while the mean is unknown.
    return curve.Evaluate(_initialChunkArea > 0 ? 1 - Clamp01(area / _initialChunkArea) : 0);
}

void EggShellManager::TagSurface(EggShellChunk& chunk) const {
    auto* tag = chunk.gameObject.Get<HitSurfaceTag>();
    if (!tag) tag = &chunk.gameObject.Add<HitSurfaceTag>();
    tag->regardlessOfOutcome = IsUnbreakable(&chunk);
    tag->surface = tag->regardlessOfOutcome ? SurfaceType::ShellSealed : SurfaceType::Shell;
}

void EggShellManager::MapCells(const std::vector<int>& cells, int chunkId) {
    // Splits can add cells to the grid. Only the new entries are filled with -1; the older ones
    // keep their chunks.
    _cellToChunkId.resize(size_t(_grid.CellCount()), -1);
    for (int cell : cells) _cellToChunkId[size_t(cell)] = chunkId;
    ++_openingsVersion;
}

// Call it once the chunk has its cells.
void EggShellManager::Register(const EggShellChunk& chunk) {
    _seams.RegisterChunkVertices(chunk.ChunkId(), chunk.CellIds(), _isReplaying);
    _dirtyChunks.Add(chunk.ChunkId());
    _smoothDirty = true;
}

EggShellChunk* EggShellManager::ActiveChunk(int chunkId) const {
    auto* chunk = _activeChunks.Find(chunkId);
    return chunk ? chunk->Get() : nullptr;
}
EggShellChunk* EggShellManager::PeelableChunk(int chunkId) const {
    auto* chunk = _peelableChunks.Find(chunkId);
    return chunk ? chunk->Get() : nullptr;
}

EggShellChunk* EggShellManager::ActiveChunkAt(Vector3 place) const {
    Vector3 direction = transform.ToLocalPoint(place).Normalized();
    int nearest = -1;
    float most = -1;
    for (int cell = 0; cell < _grid.CellCount(); ++cell) {
        // A divided cell is represented by its children, and its own entry in the map would not
        // lead to a chunk.
        if (_grid.HasChildren(cell)) continue;
        float near = Dot(_grid.Cell(cell).sphereCentroid, direction);
        // Between unit directions, the larger dot product means the smaller angle.
        if (near > most) most = near, nearest = cell;
    }
    // An open cell maps to -1, an id that no chunk has, so ActiveChunk returns null.
    return nearest < 0 ? nullptr : ActiveChunk(_cellToChunkId[size_t(nearest)]);
}

bool EggShellManager::TryGetChunkWorldCenter(int chunkId, Vector3& centre) {
    EggShellChunk* chunk = ActiveChunk(chunkId);
    centre = {};
    if (!chunk) return false;
    // Meshes are made at the end of the frame. Without one, WorldCenter would return the object's
    // position, and attached pieces all have theirs at the shell's origin.
    EnsureMesh(*chunk);
    centre = chunk->WorldCenter();
    return true;
}

void EggShellManager::CollectActiveChunkIds(std::vector<int>& ids, int minSplitDepth) const {
    ids.clear();
    for (auto& [id, chunk] : _activeChunks)
        if (chunk->SplitDepth() >= minSplitDepth) ids.push_back(id);
}

void EggShellManager::CollectPeelableChunkIds(std::vector<int>& ids) const {
    ids.clear();
    for (auto& [id, chunk] : _peelableChunks) ids.push_back(id);
}

void EggShellManager::CollectOpeningDirections(std::vector<Vector3>& directions, int cells) const {
    directions.clear();
    for (int cell = 0; cell < std::min(cells, _grid.CellCount()); ++cell)
        if (_cellToChunkId[size_t(cell)] < 0) directions.push_back(_grid.Cell(cell).sphereCentroid);
}

std::vector<Vector3> EggShellManager::HoleDirections() const {
    std::vector<Vector3> holes;
    for (int cell = 0; cell < _grid.CellCount(); ++cell)
        if (_cellToChunkId[size_t(cell)] < 0 && !_grid.HasChildren(cell))
            holes.push_back(_grid.Cell(cell).sphereCentroid);
    return holes;
}

float EggShellManager::RemainingShellFraction() const {
    if (_initialShellArea <= 0) return 1;
    float area = 0;
    // Loose pieces still count until they are taken off: 120 active and 30 loose out of 200 make
    // 0.75.
    for (auto* chunks : {&_activeChunks, &_peelableChunks})
        for (auto& [id, chunk] : *chunks)
            if (chunk) area += chunk->ApproximateArea();
    return area / _initialShellArea;
}

// After all updates, so that whatever happened in the frame shows at its end.
void EggShellManager::LateUpdate() {
    // During a deferred replay the dirty marks just pile up, so a piece that a later operation
    // splits again costs no mesh in between.
    bool deferring = DeferringRebuilds();
    if (!deferring) {
        // Smoothing goes first, since it moves the borders that the meshes are built from.
        if (_smoothDirty) SmoothSeams();
        if (!_dirtyChunks.Empty()) FlushDirtyChunks(_maxChunkRebuildsPerFrame);
    }
    if (!_pendingRelease.empty()) FlushPendingRelease();
    BakeDeferredColliders();
    if (!_isReplaying) _buckets.RebuildDirtyBuckets(*this); // once all pieces are there
    ShowSeamEffects();
}
