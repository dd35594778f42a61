/*
 * Works out which way loose pieces should drift to get out of the egg. The density field is
 * divided into coarse cells, and a flood fill from the faces of the volume gives each cell it
 * reaches its number of steps to open air. Tick starts that build in the background when the
 * density or the shell's openings have changed, and the finished map replaces the old one as a
 * whole. Queries then look for neighbours with smaller distances and head for them. Bind has to
 * come first, since without a terrain there is nothing to build or ask.
 */
#include "game/terrain/queries/EggDrainField.h"

#include "engine/base/Log.h"
#include "engine/jobs/Job.h"
#include "engine/math/ForEachCell.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/terrain/EggCover.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"

#include <algorithm>
#include <limits>

DESCRIBE_RECORD(EggDrainField, enabled, rebuildInterval, cellSize, minAirFraction, releaseBeyondSurface)

static constexpr Vector3Int One{1, 1, 1};

void EggDrainField::Bind(EggTerrain& terrain) {
    _terrain = terrain;
    Reset();
}

// A new generation makes the result of a build still under way be dropped. The next Tick may start
// another at once, without waiting for the interval.
void EggDrainField::Reset() {
    ++_generation;
    _map = {};
    _building = false;
    _nextRebuild = 0;
    _builtAtVersion = _builtAtOpenings = -1;
    _buildsCompleted = 0;
}

void EggDrainField::Tick(bool worldBusy) {
    if (!enabled || !_terrain || worldBusy || _building || Time::Now() < _nextRebuild) return;
    // Set before the versions are compared, so that the search for the shell also happens once per
    // interval at most when nothing has changed.
    _nextRebuild = Time::Now() + rebuildInterval;
    const EggCover* shell = GameObject::Find<EggCover>();
    int version = _terrain->DensityVersion(), openingsVersion = shell ? shell->OpeningsVersion() : -1;
    if (version == _builtAtVersion && openingsVersion == _builtAtOpenings) return;
    std::vector<Vector3> holes = shell ? shell->HoleDirections() : std::vector<Vector3>();
    // From here on these are points on the egg, no longer directions.
    for (Vector3& hole : holes) hole = _terrain->EggMesh()->GetInnerPoint(hole);

    const TerrainField& field = _terrain->Field();
    _building = true;
    // The job gets copies of the density and settings, so the terrain can change while it runs.
    // The versions were read beforehand, so such a change makes a later Tick build again.
    RunInBackground(
        *_terrain,
        [map = Map::Over(field, cellSize), density = field.density, samples = field.textureSize,
         iso = field.isoLevel, air = minAirFraction, flesh = _terrain->Shape(),
         corner = field.boundsSize * -0.5f, hasShell = shell != nullptr, holes = std::move(holes)]() mutable {
            map.Fill(density, samples, iso, air,
                     hasShell ? map.ShellCells(flesh, corner, holes) : std::vector<bool>());
            return std::move(map);
        },
        [this, generation = _generation, version, openingsVersion](Map* map) {
            // Comes before _building is cleared, because after a Reset that flag may belong to a
            // newer build.
            if (generation != _generation) return;
            _building = false;
            // The versions stay as they were, so a later Tick tries again.
            if (!map) return;
            if (map->reached == 0)
                LogError("[DrainField] build reached 0 cells, no passable air on volume boundary");
            _map = std::move(*map);
            _builtAtVersion = version;
            _builtAtOpenings = openingsVersion;
            ++_buildsCompleted;
        });
}

// With cells of about that size, each with a whole number of samples
EggDrainField::Map EggDrainField::Map::Over(const TerrainField& field, float cellSize) {
    Map map;
    auto measure = [&](float extent, int samples, int& stride, int& cells, float& size) {
        // Samples sit on both ends, so there is one gap fewer than samples. An extent of 32 with
        // 65 samples gives voxels of 0.5; a cell size of 1 then means a stride of 2 and 33 cells,
        // the last with a single sample.
        float voxel = extent / float(std::max(samples - 1, 1));
        stride = Clamp(RoundToInt(cellSize / Max(voxel, 1e-4f)), 1, 16);
        cells = (samples + stride - 1) / stride;
        size = voxel * float(stride);
    };
    measure(field.boundsSize.x, field.textureSize.x, map.stride.x, map.cells.x, map.cellLocal.x);
    measure(field.boundsSize.y, field.textureSize.y, map.stride.y, map.cells.y, map.cellLocal.y);
    measure(field.boundsSize.z, field.textureSize.z, map.stride.z, map.cells.z, map.cellLocal.z);
    return map;
}

bool EggDrainField::Map::Contains(Vector3Int c) const {
    return c.x >= 0 && c.y >= 0 && c.z >= 0 && c.x < cells.x && c.y < cells.y && c.z < cells.z;
}

// Marks the cells whose middle lies in a layer from just under the flesh's surface to half a metre
// outside it, then clears them again around the holes. The flood fill treats marked cells as
// solid, so air has to come in through the openings.
std::vector<bool> EggDrainField::Map::ShellCells(const TerrainShape& flesh, Vector3 corner,
                                                 const std::vector<Vector3>& holes) const {
    constexpr float Sunk = 0.1f, Thickness = 0.5f, HoleRadius = 0.35f; // metres
    std::vector<bool> isShell(Count());
    auto middle = [&](Vector3Int c) {
        return corner + (Vector3{float(c.x), float(c.y), float(c.z)} + Vector3::One() * 0.5f) * cellLocal;
    };
    ForEachCell({}, Last(), [&](Vector3Int cell) {
        Vector3 place = middle(cell);
        if (place.Length() < flesh.radius - Thickness) return; // around the hollow heart
        float outside = flesh.SignedDistance(place);
        isShell[Index(cell)] = outside > -Sunk && outside < Thickness;
    });
    for (Vector3 hole : holes)
        for (float up = -Sunk; up < Thickness + HoleRadius; up += HoleRadius / 2) {
            Vector3 place = hole + hole.Normalized() * up, from = place - corner;
            Vector3Int cell{int(from.x / cellLocal.x), int(from.y / cellLocal.y), int(from.z / cellLocal.z)};
            ForEachCell(cell - One, cell + One, [&](Vector3Int near) {
                if (Contains(near) && Distance(middle(near), place) < HoleRadius)
                    isShell[Index(near)] = false;
            });
        }
    return isShell;
}

bool EggDrainField::Map::HasAir(Vector3Int cell, const std::vector<float>& density, Vector3Int samples,
                                float iso, float minAirFraction) const {
    // The last sample is included in the loop, and the cells at the far ends are cut off where the
    // samples stop.
    Vector3Int first{cell.x * stride.x, cell.y * stride.y, cell.z * stride.z};
    Vector3Int last{std::min(first.x + stride.x, samples.x) - 1, std::min(first.y + stride.y, samples.y) - 1,
                    std::min(first.z + stride.z, samples.z) - 1};
    int air = 0, all = 0;
    ForEachCell(first, last, [&](Vector3Int v) {
        // Densities at or above the iso level are air.
        air +=
            density[size_t(v.x) + size_t(samples.x) * (size_t(v.y) + size_t(samples.y) * size_t(v.z))] >= iso;
        ++all;
    });
    // At least one sample must be air, or a fraction of 0 would open solid cells. With 8 samples,
    // a fraction of 0.3 needs 3.
    return air >= std::max(1, CeilToInt(minAirFraction * float(all)));
}

// Flood-fills the cells with enough air, from the faces of the box inward.
void EggDrainField::Map::Fill(const std::vector<float>& density, Vector3Int samples, float iso,
                              float minAirFraction, const std::vector<bool>& isShell) {
    // Solid cells keep this value, and so do air pockets with no way out.
    distances.assign(Count(), Unreachable);
    std::vector<bool> passable(Count());
    std::vector<Vector3Int> queue;
    ForEachCell({}, Last(), [&](Vector3Int cell) {
        size_t index = Index(cell);
        // The shell is checked first, which saves counting samples in cells that are closed
        // anyway. An empty list means there is no shell.
        passable[index] =
            (isShell.empty() || !isShell[index]) && HasAir(cell, density, samples, iso, minAirFraction);
        bool onFace = cell.x == 0 || cell.y == 0 || cell.z == 0 || cell.x == Last().x || cell.y == Last().y ||
                      cell.z == Last().z;
        if (!onFace || !passable[index]) return;
        distances[index] = 0;
        queue.push_back(cell);
    });
    // The queue grows while it is read, so the cell is copied before new ones are added. Cells
    // come out in order of distance, so the first visit already finds the shortest way and a cell
    // is queued once.
    for (size_t next = 0; next < queue.size(); ++next) {
        Vector3Int cell = queue[next];
        // Capped one below Unreachable, so that a very long way can't be mistaken for none.
        uint16_t distance = uint16_t(std::min(At(cell) + 1, Unreachable - 1));
        // Steps go through faces alone, so air doesn't slip diagonally between two solid cells
        // that touch at an edge.
        for (Vector3Int step :
             {Vector3Int{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}) {
            Vector3Int to = cell + step;
            if (!Contains(to) || !passable[Index(to)] || At(to) != Unreachable) continue;
            At(to) = distance;
            queue.push_back(to);
        }
    }
    reached = int(queue.size());
}

namespace {
// Calls visit for the up to 26 cells around one.
template <class Visit>
void ForEachNeighbour(const EggDrainField::Map& map, Vector3Int cell, Visit&& visit) {
    ForEachCell(Vector3Int() - One, One, [&](Vector3Int step) {
        if (step != Vector3Int() && map.Contains(cell + step)) visit(step);
    });
}
}

// Stays Unreachable if no neighbour was reached.
uint16_t EggDrainField::Map::BestNeighbourDistance(Vector3Int cell) const {
    uint16_t best = Unreachable;
    ForEachNeighbour(*this, cell, [&](Vector3Int step) { best = std::min(best, At(cell + step)); });
    return best;
}

// Whole division groups voxels the way Fill did: with a stride of 2, voxel 7 is in cell 3. The
// result may lie outside the map, so callers check it with Contains.
Vector3Int EggDrainField::CellAt(Vector3 local) const {
    Vector3Int voxel = _terrain->Field().LocalToVoxel(local);
    return {voxel.x / _map.stride.x, voxel.y / _map.stride.y, voxel.z / _map.stride.z};
}

// False can still come with a count: cellsToExit is set as soon as the distance is known, before a
// direction is found. It stays at the largest int if there is no distance.
bool EggDrainField::TryGetDrainDirection(Vector3 worldPos, Vector3& direction, int& cellsToExit) const {
    direction = {};
    cellsToExit = std::numeric_limits<int>::max();
    if (!enabled || !HasField() || !_terrain) return false;
    Vector3 local = _terrain->transform.ToLocalPoint(worldPos);
    Vector3Int cell = CellAt(local);
    if (!_map.Contains(cell) || _terrain->DistanceOutsideEgg(local) >= releaseBeyondSurface) return false;

    // A piece in a solid cell, half sunk in, uses that cell's neighbours.
    int here = _map.At(cell);
    // One more than the best neighbour, so that this neighbour counts as downhill: if it is 4
    // steps from air, this cell becomes 5. An int holds Unreachable + 1 without wrapping, which
    // the next line relies on.
    if (here == Unreachable) here = _map.BestNeighbourDistance(cell) + 1;
    if (here > Unreachable) return false;
    cellsToExit = here;

    Vector3 down;
    ForEachNeighbour(_map, cell, [&](Vector3Int step) {
        int there = _map.At(cell + step);
        if (there == Unreachable || there >= here) return;
        // Scaled by the cell's size, so that the direction is right even if cells aren't cubes.
        Vector3 way = Vector3{float(step.x), float(step.y), float(step.z)} * _map.cellLocal;
        // The pull grows with the gain: from 5, a neighbour at 3 pulls twice as hard as one at 4.
        // Normalizing keeps diagonal steps from counting more for their length.
        down += way.Normalized() * float(here - there);
    });
    // Happens in a cell at distance 0, which has nothing lower around it, and where equal pulls
    // from opposite sides cancel out.
    if (down.SqrLength() < 1e-8f) return false;
    Vector3 world = _terrain->transform.ToWorldVector(down);
    if (world.SqrLength() < 1e-8f) return false;
    direction = world.Normalized();
    return true;
}

// Needs just the terrain, not a finished map. The margin widens the zone beyond the distance at
// which pieces are released.
bool EggDrainField::IsInsideEgg(Vector3 worldPos, float extraMargin) const {
    return _terrain && _terrain->DistanceOutsideEgg(_terrain->transform.ToLocalPoint(worldPos)) <
                           releaseBeyondSurface + extraMargin;
}

bool EggDrainField::IsInsideEggShape(Vector3 worldPos) const {
    return _terrain && _terrain->DistanceOutsideEgg(_terrain->transform.ToLocalPoint(worldPos)) < 0;
}

// Both results are written even on failure: without a terrain they are the origin and 0.
bool EggDrainField::TryGetFootprint(Vector3& worldCentre, float& radius) const {
    worldCentre = _terrain ? _terrain->transform.Position() : Vector3();
    radius = _terrain ? _terrain->OutlineRadius() * _terrain->transform.WorldScale().x : 0;
    return radius > 0;
}

bool EggDrainField::TryGetShapeBounds(Bounds& bounds) const {
    bounds = {};
    if (!_terrain || _terrain->OutlineRadius() <= 0) return false;
    Vector3 scale = _terrain->transform.WorldScale();
    // The larger of the two sideways scales serves for both axes. Abs keeps the size positive on a
    // mirrored egg.
    float across = Max(Abs(scale.x), Abs(scale.z)) * _terrain->OutlineRadius();
    float up = Abs(scale.y) * _terrain->OutlineHalfHeight();
    bounds = Bounds::Around(_terrain->transform.Position(), Vector3{across, up, across} * 2);
    return true;
}

std::string EggDrainField::Describe() const {
    if (!_terrain) return "[DrainField] not bound";
    // If builtAtVersion and densityVersion differ, the map is older than the terrain.
    return fmt::format(
        "[DrainField] enabled={} ready={} building={} builds={} builtAtVersion={} densityVersion={} "
        "reachedCells={} cells={},{},{} stride={},{},{} releaseBeyondSurface={} terrainInit={} "
        "replaying={}",
        enabled, HasField(), _building, _buildsCompleted, _builtAtVersion, _terrain->DensityVersion(),
        _map.reached, _map.cells.x, _map.cells.y, _map.cells.z, _map.stride.x, _map.stride.y, _map.stride.z,
        releaseBeyondSurface, _terrain->IsInitialized(), _terrain->IsReplaying());
}

// Goes through the conditions of TryGetDrainDirection one by one to name the one that failed, so a
// new condition there needs a line here too.
std::string EggDrainField::DescribeSample(Vector3 worldPos) const {
    if (!enabled) return "field disabled";
    if (!HasField()) return "no build yet";
    if (!_terrain) return "not bound";
    Vector3 local = _terrain->transform.ToLocalPoint(worldPos);
    Vector3Int cell = CellAt(local);
    if (!_map.Contains(cell))
        return fmt::format("outside the density volume (cell {},{},{})", cell.x, cell.y, cell.z);
    if (float outside = _terrain->DistanceOutsideEgg(local); outside >= releaseBeyondSurface)
        return fmt::format("released, {:.2f}m outside (release at {})", outside, releaseBeyondSurface);
    Vector3 way;
    int cells;
    if (TryGetDrainDirection(worldPos, way, cells))
        return fmt::format("ok, {} cells from air, dir {:.2f},{:.2f},{:.2f}", cells, way.x, way.y, way.z);
    // The earlier causes are ruled out by now, so a count that was never set means that neither
    // this cell nor its neighbours were reached.
    if (cells == std::numeric_limits<int>::max()) return "cell and neighbours unreachable";
    return fmt::format("{} cells from air, no downhill neighbour", cells);
}
