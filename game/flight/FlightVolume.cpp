#include "game/flight/FlightVolume.h"

#include "engine/base/Log.h"
#include "engine/math/ForEachCell.h"
#include "engine/navigation/Navigation.h"
#include "engine/navigation/NavigationArea.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/daycycle/EggClawIntro.h"
#include "game/save/SaveManager.h"
#include "game/terrain/EggTerrainSync.h"

COMPONENT_CLASS(FlightVolume) {
    FIELDS(size, voxelSize, obstacleLayers, agentRadius, voxelPadding, bakeVoxelsPerFrame, style);
}

void FlightVolume::Awake() {
    if (Instance()) return Destroy(*this);
    *s_instance = this;
}

// Probing the building

void FlightVolume::EnsureStarted() {
    if (std::exchange(_isStarted, true)) return;
    _grid = FlightGrid(Bounds::Around(transform.Position(), size), voxelSize);
    _obstacles = Layers::Mask(obstacleLayers);
    _walls = _obstacles | Layers::Mask({"Doors"});
    WatchDoors();
    _changed.clear();
    StartRoutine(Bake());
}

Routine FlightVolume::Bake() {
    constexpr double longestWait = 30;
    double latest = Time::Unscaled() + longestWait;
    Bounds egg;
    auto isEggThere = [&] {
        const EggDrainField* drain = EggTerrainSync::Drain();
        return drain && !EggClawIntro::IsPlaying() && drain->TryGetShapeBounds(egg);
    };
    co_await Until{[] { return !SaveManager::LoadInProgress(); }};
    co_await Until{[&] { return isEggThere() || Time::Unscaled() > latest; }};
    if (isEggThere())
        MarkEgg();
    else
        LogError("[FlightVolume] no egg shape after {:.0f}s, baking without egg interior", longestWait);

    for (int i = 0, count = int(_grid.Count()); i < count; ++i) {
        _grid.blocked[size_t(i)] = IsBlocked(_grid.Cell(i));
        if ((i + 1) % bakeVoxelsPerFrame == 0) co_await NextFrame{};
    }
    _grid.Derive({}, _grid.size);
    _isReady = true;
    ++_version;
    LogInfo("[FlightVolume] Bake complete.");
}

void FlightVolume::MarkEgg() {
    const EggDrainField& egg = *EggTerrainSync::Drain();
    Bounds shape;
    egg.TryGetShapeBounds(shape);
    Vector3Int min = _grid.Clamped(_grid.CellAt(shape.min)), max = _grid.Clamped(_grid.CellAt(shape.max));
    _eggSolid.assign(_grid.Count(), 0);
    ForEachCell(min, max, [&](Vector3Int cell) {
        _eggSolid[size_t(_grid.Index(cell))] = egg.IsInsideEggShape(_grid.Center(cell));
    });
}

bool FlightVolume::IsBlocked(Vector3Int cell) const {
    if (!_eggSolid.empty() && _eggSolid[size_t(_grid.Index(cell))]) return true;
    Vector3 center = _grid.Center(cell);
    float half = voxelSize * 0.5f * voxelPadding + agentRadius;
    bool isUnderground = !Physics::Raycast(center, {0, -1, 0}, size.y, _obstacles, Physics::Triggers::Ignore);
    return isUnderground || IsInShutDoor(center) ||
           Physics::CheckBox(center, {half, half, half}, {}, _obstacles, Physics::Triggers::Ignore);
}

// A doorway is thinner than a cube.
bool FlightVolume::IsInShutDoor(Vector3 place) const {
    return std::ranges::any_of(_shutDoors, [&](const NavigationVolume& door) {
        for (Vector3 aside : {Vector3(), {0.5f, 0, 0}, {-0.5f, 0, 0}, {0, 0, 0.5f}, {0, 0, -0.5f}})
            if (door.Contains(place + aside * voxelSize)) return true;
        return false;
    });
}

void FlightVolume::WatchDoors() {
    if (std::exchange(_waysSeen, Navigation::Changes()) == Navigation::Changes()) return;
    _shutDoors.clear();
    for (const NavigationArea* area : GameObject::FindAll<NavigationArea>()) {
        NavigationVolume door = area->Volume();
        if (area->IsShut()) _shutDoors.push_back(door);
        Bounds region{door.corners[0], door.corners[0] + Vector3(0, door.height, 0)};
        for (Vector3 corner : door.corners) region.Encapsulate(corner);
        Rebuild(region);
    }
}

void FlightVolume::Rebuild(const Bounds& region) {
    if (_isStarted) _changed.push_back(region);
}

// A frame later, when anything destroyed there is gone.
void FlightVolume::Update() {
    if (!_isStarted) return;
    if (_isReady && !_changed.empty()) {
        LookAgain(_changed.back());
        _changed.pop_back();
    }
    WatchDoors();
}

void FlightVolume::LookAgain(Bounds region) {
    region.Expand(agentRadius + voxelSize / 2);
    Vector3Int min = _grid.Clamped(_grid.CellAt(region.min)), max = _grid.Clamped(_grid.CellAt(region.max));
    bool isSame = true;
    ForEachCell(min, max, [&](Vector3Int cell) {
        uint8_t& blocked = _grid.blocked[size_t(_grid.Index(cell))];
        isSame &= std::exchange(blocked, IsBlocked(cell)) == blocked;
    });
    if (isSame) return;
    _grid.Derive({min.x - 1, min.y, min.z - 1}, {max.x + 1, max.y, max.z + 1});
    ++_version;
}

void FlightVolume::Restart() {
    StopRoutines();
    _changed.clear();
    _eggSolid.clear();
    _isStarted = _isReady = false;
}

// Questions

bool FlightVolume::IsReady() {
    EnsureStarted();
    return _isReady;
}

bool FlightVolume::Contains(Vector3 world) {
    EnsureStarted();
    return _grid.bounds.Contains(world);
}

bool FlightVolume::IsFree(Vector3 world) {
    return IsReady() && _grid.bounds.Contains(world) && _grid.IsFree(_grid.CellAt(world));
}

bool FlightVolume::IsInsideEggMask(Vector3 world) {
    Vector3Int cell = Contains(world) ? _grid.CellAt(world) : Vector3Int{-1, 0, 0};
    return !_eggSolid.empty() && _grid.Contains(cell) && _eggSolid[size_t(_grid.Index(cell))];
}

bool FlightVolume::HasHeadroom(Vector3 world, float height) {
    int samples = std::max(1, CeilToInt(height / voxelSize));
    for (int i = 1; i <= samples; ++i)
        if (!IsFree(world + Vector3(0, Min(float(i) * voxelSize, height), 0))) return false;
    return true;
}

void FlightVolume::FindRegions() {
    if (std::exchange(_regionsOf, _version) != _version) _grid.FindRegions();
}

bool FlightVolume::CanReach(Vector3 from, Vector3 to) {
    if (!IsReady()) return true; // not known yet
    FindRegions();
    int start = _grid.FindEnds(from, to, 0, style.snapSearchRadius).first;
    if (start < 0) return false;
    uint16_t region = _grid.region[size_t(start)];
    // The nearest free air might be behind a wall.
    return _grid.FindNear(to, style.snapSearchRadius, [&](Vector3Int cell) {
        return _grid.IsFree(cell) && _grid.region[size_t(_grid.Index(cell))] == region &&
               (cell == _grid.CellAt(to) || !Physics::Linecast(to, _grid.Center(cell), _walls));
    }) >= 0;
}

bool FlightVolume::TryFindPath(Vector3 from, Vector3 to, std::vector<Vector3>& path, float clearanceBelow) {
    path.clear();
    if (!IsReady() || !_grid.bounds.Contains(to)) return false;
    FindRegions();
    return _search.FindPath(_grid, style, from, to, path, clearanceBelow);
}
