// The cells that the egg's shell is cut from. Each face of a cube has a lattice of square cells; every point of the
// cube stands for a direction from the egg's centre, and EggMeshGenerator knows the surface there. Where a hit needs
// finer pieces, a cell gets four children. The grid only grows, until it is rebuilt.
//
// Everything follows from the order of the calls, without chance or time, so that all peers and every replay get the
// same cells with the same ids. Never change what is computed here: logs in saved worlds depend on it.
//
// A cell's id is its index in the list. Its corners are identified by vertex keys: EggMeshGenerator::VertexKey's for
// the lattice, then consecutive ones as cells are divided.
#pragma once

#include "engine/math/Vector.h"
#include "game/shell/LongKeyMap.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

struct GridCell {
    int vKey00 = 0, vKey10 = 0, vKey01 = 0, vKey11 = 0; // at (column, row)
    Vector3 sphereCentroid;                             // towards its middle

    std::array<int, 4> Corners() const { return {vKey00, vKey10, vKey01, vKey11}; }
    std::array<int, 4> Ring() const { return {vKey00, vKey01, vKey11, vKey10}; } // once round
};

class ShellGrid {
public:
    // How far new vertices stray from the middle of an edge or cell, and all vertices from the lattice.
    struct Roughness {
        float subdivisionJitter = 0.5f, subdivisionNoiseFreq = 3;
        float surfaceWarp = 0, surfaceWarpFreq = 8;
        int noiseOctaves = 2;
    } roughness;

    void BuildGrid(int resolution);

    int CellCount() const { return int(_cellList.size()); }
    int BaseCellCount() const { return _baseCellCount; }
    const GridCell& Cell(int cell) const { return _cellList.at(size_t(cell)); }
    bool HasChildren(int cell) const { return _links[size_t(cell)].firstChild >= 0; }
    int Child(int cell, int corner) const { return _links[size_t(cell)].firstChild + corner; }
    int BaseCellOf(int cell) const { return _links[size_t(cell)].base; }

    std::array<int, 4> EnsureSubdivided(int cell); // the children, one at each corner
    std::vector<int> SubdivideCells(std::span<const int> cells);

    // A cell's path: base cell and depth in `key`, then two bits in `path` for each child on the way down, the first
    // step lowest. Cells deeper than 16 have none.
    struct Path {
        int key = 0, path = 0;
    };
    std::optional<Path> TryEncodeCell(int cell) const;
    int MaterializeCell(Path path); // divides cells on the way; throws if no grid has such a path
    int FindCell(Path path) const;  // stops at the last cell that exists

    // Vertices.
    int VertexCount() const { return int(_vertexDirs.size()); }
    Vector3 RawDir(int vertex) const { return _vertexDirs[size_t(vertex)]; }
    Vector3 ResolveDir(int vertex) const; // as drawn
    Vector3 WarpDirection(Vector3 direction) const;
    int Midpoint(int a, int b) const { return _midpointCache.Find(PackEdgeKey(a, b)); } // -1: none
    // The vertices on a side, including those of finer neighbours; without b.
    void ExpandEdge(int a, int b, std::vector<int>& chain) const;
    void ExpandRing(int cell, std::vector<int>& ring) const;
    // The sides that only one of the cells has, which make the outline. They are in order, each in its cell's
    // direction.
    struct Side {
        int a, b;
    };
    std::vector<Side> ComputeChunkBoundaryEdges(std::span<const int> cells) const;

    // Seams are drawn straighter than the cells run. Empty, or a direction for each vertex; zero means its own.
    std::vector<Vector3> smoothedDirs;

    // Scars, 0 to 1, by base cell; vertices have the highest of the cells around them.
    std::vector<float> scars; // empty, or one for each base cell
    float ScarForCell(int cell) const { return scars.empty() ? 0 : scars[size_t(BaseCellOf(cell))]; }
    float VertexScar(int vertex) const { return _vertexScar[size_t(vertex)]; }
    void RebuildVertexScars();
    float ChunkScar01(std::span<const int> cells) const; // their mean

    // While a journal is open, the grid records what it adds, and removes it at the end.
    class Journal {
    public:
        explicit Journal(ShellGrid& grid);
        ~Journal();
        Journal(const Journal&) = delete;

    private:
        friend class ShellGrid;
        ShellGrid& _grid;
        int _cellCount, _vertexCount;
        std::vector<uint64_t> _midpoints;
        std::vector<int> _childrenAdded;
        std::vector<std::pair<int, float>> _scars; // a vertex and its former level
    };

    // Directions spread evenly over the sphere, from the top down.
    static std::vector<Vector3> FibonacciSphere(int count);
    // Assigns each cell to the nearest seed, or to the first of equally near ones.
    std::vector<std::vector<int>> AssignCellsToSeeds(std::span<const Vector3> seeds,
                                                     std::span<const int> cells) const;

    // Moves a direction sideways by up to `shift`. The offsets select places in the noise.
    Vector3 DisplaceDirection(Vector3 direction, float shift, float frequency, float offsetA,
                              float offsetB) const;
    static float LatticeHash(int x, int y, int z); // -1 to 1
    static float ValueNoise3D(Vector3 p);
    static float FBM(Vector3 p, float frequency, int octaves, float offset);

private:
    struct Links {
        int parent = -1, base = 0, firstChild = -1; // children are consecutive
    };
    int AddCell(int v00, int v10, int v01, int v11, Links links);
    int AddVertex(Vector3 direction);
    int GetOrCreateMidpoint(int a, int b);
    int CreateCenterVertex(const GridCell& cell);
    void RaiseVertexScar(int vertex, float level);

    int _resolution = 0, _baseCellCount = 0;
    std::vector<GridCell> _cellList;
    std::vector<Links> _links;        // of each cell
    std::vector<Vector3> _vertexDirs; // never changed once made
    std::vector<float> _vertexScar;
    LongKeyMap _midpointCache; // by PackEdgeKey
    Journal* _gridJournal = nullptr;
};
