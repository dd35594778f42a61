// The way out of the dug egg, for loose pieces that fall into its pits: on the server, a coarse map of how many cells
// of air are between each place and the open. It is rebuilt in the background after the flesh or the holes in the shell
// have changed. Cells on the faces of the field's box are in the open.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Shapes.h"
#include "engine/objects/Object.h"
#include "game/terrain/TerrainShape.h"

#include <string>
#include <vector>

class EggTerrain;
struct TerrainField;

class EggDrainField {
public:
    static constexpr uint16_t Unreachable = 65535;

    bool enabled = true;
    float rebuildInterval = 4; // minimum seconds between maps
    float cellSize = 0.35f;    // about, in metres
    float minAirFraction = 0.35f;
    float releaseBeyondSurface = 0.25f; // this far outside the flesh, pieces are no longer guided

    void Bind(EggTerrain& terrain);
    void Reset();
    void Tick(bool worldBusy); // each frame

    // The direction in which the way to the open gets shorter, and how many cells long it is
    bool TryGetDrainDirection(Vector3 worldPos, Vector3& direction, int& cellsToExit) const;
    bool TryGetDrainDirection(Vector3 worldPos, Vector3& direction) const {
        int cells;
        return TryGetDrainDirection(worldPos, direction, cells);
    }

    // The egg's shape, regardless of digging
    bool IsInsideEgg(Vector3 worldPos, float extraMargin) const;
    bool IsInsideEggShape(Vector3 worldPos) const;
    bool TryGetFootprint(Vector3& worldCentre, float& radius) const;
    bool TryGetShapeBounds(Bounds& bounds) const;

    bool HasField() const { return !_map.distances.empty(); }
    bool Building() const { return _building; }
    int BuildsCompleted() const { return _buildsCompleted; }
    int BuiltAtVersion() const { return _builtAtVersion; }
    int ReachedCells() const { return _map.reached; }
    std::string Describe() const;
    std::string DescribeSample(Vector3 worldPos) const; // why it answers as it does

    struct Map {
        Vector3Int cells;
        Vector3Int stride;               // samples per cell
        Vector3 cellLocal;               // its size
        std::vector<uint16_t> distances; // to the open, x first, then y, then z
        int reached = 0;

        static Map Over(const TerrainField& field, float cellSize);
        bool Contains(Vector3Int cell) const;
        uint16_t& At(Vector3Int cell) { return distances[Index(cell)]; }
        uint16_t At(Vector3Int cell) const { return distances[Index(cell)]; }
        uint16_t BestNeighbourDistance(Vector3Int cell) const;
        // Just outside the flesh, where the shell is whole
        std::vector<bool> ShellCells(const TerrainShape& flesh, Vector3 corner,
                                     const std::vector<Vector3>& holes) const;
        void Fill(const std::vector<float>& density, Vector3Int samples, float iso, float minAirFraction,
                  const std::vector<bool>& isShell); // empty if there is none

    private:
        bool HasAir(Vector3Int cell, const std::vector<float>& density, Vector3Int samples, float iso,
                    float minAirFraction) const; // enough to fall through
        Vector3Int Last() const { return cells - Vector3Int{1, 1, 1}; }
        size_t Count() const { return size_t(cells.x) * size_t(cells.y) * size_t(cells.z); }
        size_t Index(Vector3Int c) const {
            return size_t(c.x) + size_t(cells.x) * (size_t(c.y) + size_t(cells.y) * size_t(c.z));
        }
    };

    RECORD(EggDrainField);

private:
    Vector3Int CellAt(Vector3 local) const;

    Ref<EggTerrain> _terrain;
    Map _map;
    int _generation = 0; // results begun before a reset are discarded
    bool _building = false;
    double _nextRebuild = 0;
    int _builtAtVersion = -1, _builtAtOpenings = -1, _buildsCompleted = 0;
};
