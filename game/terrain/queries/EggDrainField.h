// The way out of the dug egg, for loose pieces that fall into its pits: on the server, a coarse map of how
// many cells of air lie between each place and the open. It is made anew in the background when the flesh or the
// holes in the shell have changed. Open is what reaches the faces of the field's box.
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
    float rebuildInterval = 4; // seconds at least between two maps
    float cellSize = 0.35f;    // about, in metres
    float minAirFraction = 0.35f;
    float releaseBeyondSurface = 0.25f; // from here on outside the flesh, nothing is led any more

    void Bind(EggTerrain& terrain);
    void Reset();
    void Tick(bool worldBusy); // each frame

    // The direction from here in which the way to the open gets shorter, and how many cells it is.
    bool TryGetDrainDirection(Vector3 worldPos, Vector3& direction, int& cellsToExit) const;
    bool TryGetDrainDirection(Vector3 worldPos, Vector3& direction) const {
        int cells;
        return TryGetDrainDirection(worldPos, direction, cells);
    }

    // The egg's shape, whatever was dug out of it.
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
        Vector3Int stride;               // samples that a cell spans
        Vector3 cellLocal;               // its size
        std::vector<uint16_t> distances; // to the open, x first, then y, then z
        int reached = 0;

        static Map Over(const TerrainField& field, float cellSize);
        bool Contains(Vector3Int cell) const;
        uint16_t& At(Vector3Int cell) { return distances[Index(cell)]; }
        uint16_t At(Vector3Int cell) const { return distances[Index(cell)]; }
        uint16_t BestNeighbourDistance(Vector3Int cell) const;
        // Just outside the flesh, where the shell is whole.
        std::vector<bool> ShellCells(const TerrainShape& flesh, Vector3 corner,
                                     const std::vector<Vector3>& holes) const;
        void Fill(const std::vector<float>& density, Vector3Int samples, float iso, float minAirFraction,
                  const std::vector<bool>& isShell); // empty: there is none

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
    int _generation = 0; // what was begun before a reset is not used
    bool _building = false;
    double _nextRebuild = 0;
    int _builtAtVersion = -1, _builtAtOpenings = -1, _buildsCompleted = 0;
};
