// The seams between pieces of shell, drawn straighter than the cells run: each vertex on them moves part of the way to
// the middle of its neighbours on the seams, several times. All pieces at a seam use the result.
//
// It also knows which pieces ever had a corner at each vertex. That never shrinks, because it decides what is cut off
// from the rest of the shell, and so the logs of saved worlds depend on it.
#pragma once

#include "game/shell/ShellGrid.h"

#include <string>

class ShellSeams {
public:
    explicit ShellSeams(ShellGrid& grid) : _grid(grid) {}

    float boundarySmoothing = 0.5f; // 0: off
    int boundarySmoothIterations = 3;

    void Clear();

    // For a new chunk, or one whose cells have changed. With `later`, the next smoothing starts over.
    void RegisterChunkVertices(int chunk, std::span<const int> cells, bool later);
    const std::vector<int>& ChunksAt(int vertex) const;
    bool IsSharedVertex(int vertex) const { return ChunksAt(vertex).size() > 1; }
    const std::vector<ShellGrid::Side>& BoundaryOf(int chunk) const;
    const std::vector<int>& ChunksAlong(int vertex) const; // whose outlines run or ran through it

    // Returns the vertices that moved. If little has changed since the last time, only that is recomputed.
    const std::vector<int>& RecomputeGlobalSmoothing();
    std::string VerifyIncrementalSmoothing() const; // against a complete recomputation

private:
    using Graph = std::vector<std::vector<int>>; // neighbours on the seams, by vertex
    Graph BuildGraph() const;
    std::vector<Vector3> RecomputeGlobalSmoothingFull(const Graph& graph) const;
    void SmoothIncrementally();
    std::vector<int> UpdateBoundaryAdjacency(std::span<const int> vertices);
    Vector3 SmoothStep(size_t count, Vector3 current, Vector3 sum) const;
    void Store(int vertex, Vector3 direction);

    ShellGrid& _grid;
    std::vector<std::vector<int>> _vertexToChunks;                 // in the order they came
    std::vector<std::vector<ShellGrid::Side>> _chunkBoundaryCache; // by chunk, even those that are gone
    std::vector<std::vector<int>> _boundaryEdgeOwners;             // chunks with a seam at the vertex
    Graph _cachedBoundaryAdj;
    size_t _graphSize = 0;
    bool _boundaryAdjDirty = true;
    std::vector<int> _smoothPendingVerts, _changedVKeysCache;
};
