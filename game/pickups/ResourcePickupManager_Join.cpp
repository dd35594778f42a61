/*
 * Describes pickups as entries with optional shell geometry, sends them to joiners, puts them into
 * saves and spawns them again from either. Both ways end in SpawnLocal, but a joiner's shell
 * pieces may first queue in _waiting until the shell is ready, and SpawnWaiting then works them
 * off. The expected count has to arrive before the pickups, because counting down to zero starts
 * the cleanup. The cleanup must come last, since it destroys the shell pieces that no pickup has
 * claimed by then.
 */
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/FrameBudget.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/pickups/IShellPieces.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"

namespace {
constexpr double ShellPatience = 180; // seconds that pieces wait for a joiner's shell
constexpr int SpawnBudgetMs = 8;
}

// Describing pickups

PickupEntry ResourcePickupManager::Describe(int id, const ResourcePickup& pickup) const {
    // The pose is in world space, so a pickup riding a tower is described by where it is at this
    // moment and not by its place on the deck.
    return {.id = id,
            .type = pickup.Type,
            .sourceId = pickup.SourceId,
            .units = pickup.Units,
            .scale = pickup.Scale,
            .position = pickup.transform.Position(),
            .rotation = pickup.transform.Rotation()};
}

std::vector<std::pair<PickupEntry, PickupGeometry>> ResourcePickupManager::DescribeAll() const {
    auto* shell = GameObject::Find<IShellPieces>();
    std::vector<std::pair<PickupEntry, PickupGeometry>> all;
    for (const auto& [id, pickup] : _pickups)
        if (pickup && id < FirstDepositId) // the egg's deposits take care of themselves
            all.emplace_back(Describe(id, *pickup),
                             shell ? shell->GeometryOf(pickup->gameObject) : PickupGeometry());
    return all;
}

// Joiners

void ResourcePickupManager::SyncToClient(Connection& client) {
    SERVER_ONLY();
    // The host's own connection shares the server's pickups and would otherwise get them twice.
    if (client.IsLocal()) return;
    auto all = DescribeAll();
    Send<&ResourcePickupManager::TargetSetExpectedPickupCount>(client, int(all.size()));
    for (auto& [entry, geometry] : all) {
        // Without geometry the receiver takes the chunk named by sourceId from its own shell
        // instead of rebuilding the piece.
        if (!_useStoredShellGeometry) geometry = {};
        Send<&ResourcePickupManager::TargetSpawnPickup>(client, entry, geometry);
    }
}

void ResourcePickupManager::TargetSetExpectedPickupCount(Connection&, int count) {
    _pendingPickupCount = count;
    // With no pickups to come, no TargetSpawnPickup will count down to zero, so the cleanup has to
    // start here.
    if (count == 0) CleanUp();
}

void ResourcePickupManager::TargetSpawnPickup(Connection&, PickupEntry entry, PickupGeometry geometry) {
    Waiting pickup{.entry = entry, .geometry = std::move(geometry)};
    if (entry.type == ResourceType::EggShell && !ShellIsReady())
        Wait(std::move(pickup));
    else
        SpawnLocal(pickup);
    // Arrivals are counted, whether spawned or still waiting. With 2 expected, the first leaves 1
    // and the second leaves 0 and starts the cleanup. The test for more than zero keeps pickups
    // outside the countdown from taking it below zero.
    if (_pendingPickupCount > 0 && --_pendingPickupCount == 0) CleanUp();
}

// Makes the object, sets its units and scale and registers it under the entry's id. Recorded cells
// lead to a rebuilt piece, their absence to a shell chunk or a template. If no visual can be had,
// the pickup is left out.
void ResourcePickupManager::SpawnLocal(const Waiting& pickup) {
    const PickupEntry& entry = pickup.entry;
    GameObject* visual = pickup.geometry.cellKeys.empty() ? ReconstructVisual(entry)
                                                          : ReconstructShell(entry, pickup.geometry);
    if (!visual) return;
    visual->transform.SetParent(&transform);
    auto* shell = pickup.unitsFromArea ? GameObject::Find<IShellPieces>() : nullptr;
    // An area of 0 means that it was not asked for or is not known, and the entry's own units
    // count.
    float area = shell ? shell->AreaOf(*visual) : 0;
    auto* piece = visual->Get<ResourcePickup>();
    if (!piece) piece = &visual->Add<ResourcePickup>();
    piece->Units = area > 0 ? AreaToUnits(area) : entry.units;
    piece->Scale = entry.scale;
    Register(entry.id, *piece, entry.type, entry.sourceId);
}

// Pieces of shell that are waiting for a joiner's shell

bool ResourcePickupManager::ShellIsReady() const {
    auto* shell = GameObject::Find<IShellPieces>();
    return !shell || shell->PiecesReady();
}

void ResourcePickupManager::DeferShellPickup(int pickupId, int chunkId, Vector3 position,
                                             Quaternion rotation) {
    // The type is left at its default, EggShell. The units are worked out from the area in
    // SpawnLocal, once the chunk itself is at hand.
    PickupEntry entry{.id = pickupId, .sourceId = chunkId, .position = position, .rotation = rotation};
    Wait({.entry = entry, .unitsFromArea = true});
}

// Moves a piece that is still queued, so that it appears at its latest pose. Ids that are not
// waiting are ignored.
void ResourcePickupManager::OverridePendingPose(int id, Vector3 position, Quaternion rotation) {
    Waiting* waiting = FindWaiting(id);
    if (!waiting) return;
    waiting->entry.position = position;
    waiting->entry.rotation = rotation;
}

// The pointer goes into _waiting and holds only until that list next changes.
ResourcePickupManager::Waiting* ResourcePickupManager::FindWaiting(int id) {
    for (Waiting& each : _waiting)
        if (each.entry.id == id) return &each;
    return nullptr;
}

void ResourcePickupManager::Wait(Waiting pickup) {
    _waiting.push_back(std::move(pickup));
    // One routine serves the whole queue. Pieces added while it runs are picked up by its loop.
    if (!_spawnWaiting.IsRunning()) _spawnWaiting = StartRoutine(SpawnWaiting());
}

Routine ResourcePickupManager::SpawnWaiting() {
    // Unscaled time keeps the limit independent of the game's time scale. It runs from the start
    // of the routine, so a piece that is queued later has less time left.
    double patienceEnds = Time::Unscaled() + ShellPatience;
    while (!ShellIsReady()) {
        co_await NextFrame{};
        if (Time::Unscaled() < patienceEnds) continue;
        LogError("[ResourcePickupManager] shell replay not complete after {}s, dropping {} deferred shell "
                 "pickup(s)",
                 ShellPatience, _waiting.size());
        _waiting.clear();
        co_return;
    }
    co_await NextFrame{}; // the shell first applies what it has held back
    FrameBudget budget(SpawnBudgetMs);
    while (!_waiting.empty()) {
        // The piece is moved out before it is spawned, so changes to _waiting cannot touch it.
        // Nothing is awaited between the erase and the spawn, so the cleanup does not find an
        // empty queue while this piece has yet to claim its chunk.
        Waiting next = std::move(_waiting.front());
        _waiting.erase(_waiting.begin());
        // A piece that is gone is not spawned, but its chunk still stands in the replayed shell
        // and has to be removed. One with recorded cells has not been built yet.
        if (!next.gone)
            SpawnLocal(next);
        else if (next.geometry.cellKeys.empty())
            Destroy(TakeShellChunk(next.entry.sourceId));
        // The budget is checked after the work, so at least one piece is handled per frame, even
        // if it alone takes more than 8 ms.
        if (!budget.IsUsedUp()) continue;
        co_await NextFrame{};
        budget.Restart();
    }
}

// The shell's log restores every piece that was ever peeled. Pieces that nobody claims have been sold.
void ResourcePickupManager::CleanUp() {
    if (!_cleanup.IsRunning()) _cleanup = StartRoutine(CleanupUnclaimedPeels());
}

Routine ResourcePickupManager::CleanupUnclaimedPeels() {
    Ref<IShellPieces> shell = GameObject::Find<IShellPieces>();
    if (!shell) co_return;
    // Queued pieces have not claimed their chunks yet. Without the second condition the cleanup
    // would destroy them as sold.
    co_await Until{[&] { return ShellIsReady() && _waiting.empty(); }};
    shell->DestroyUnclaimedPieces();
}

// Saves, and reloaded worlds

void ResourcePickupManager::BroadcastReset() {
    SERVER_ONLY();
    Clear();
    Send<&ResourcePickupManager::RpcClearPickups>();
}

void ResourcePickupManager::RpcClearPickups() {
    // The host has already cleared in BroadcastReset. If it did so again on this message, it could
    // wipe out pickups loaded in the meantime.
    if (!IsServer()) Clear();
}

// Routines and settlers stop before the pickups are destroyed, so that none of them goes on
// working for a pickup of the old world.
void ResourcePickupManager::Clear() {
    StopRoutines();
    StopSettling();
    _waiting.clear();
    _pendingPickupCount = 0;
    for (const auto& [id, pickup] : _pickups)
        if (pickup) Destroy(pickup->gameObject);
    _pickups.Clear();
    _carryDirty.Clear();
    // The carried list belongs to the server, and clients leave it alone. _pickups is already
    // empty here, so the change has no pickup left to let go of.
    if (IsServer() && !_carried.Empty()) _carried.Clear();
}

ResourcePickupSaveData ResourcePickupManager::GetSaveData() const {
    ResourcePickupSaveData data;
    data.nextId = _nextId;
    for (const auto& [entry, geometry] : DescribeAll()) {
        data.pickups.push_back(entry);
        if (entry.type != ResourceType::EggShell) continue;
        // The entry is kept even so. On loading, such a piece falls back to the shell's chunk with
        // the same sourceId.
        if (geometry.cellKeys.empty())
            LogError("[ResourcePickupManager] Shell pickup {} (chunk {}) has no recorded geometry", entry.id,
                     entry.sourceId);
        else
            data.AddGeometry(entry.id, geometry);
    }
    return data;
}

void ResourcePickupManager::LoadSaveData(const ResourcePickupSaveData& data) {
    SERVER_ONLY();
    Clear();
    _nextId = data.nextId;
    auto geometries = _useStoredShellGeometry ? data.Geometries() : OrderedMap<int, PickupGeometry>();
    for (const PickupEntry& entry : data.pickups) {
        const PickupGeometry* geometry = geometries.Find(entry.id);
        SpawnLocal({.entry = entry, .geometry = geometry ? *geometry : PickupGeometry()});
        // A stored nextId can be too low. With nextId 1 and pickups 0 to 2, it rises to 3.
        _nextId = std::max(_nextId, entry.id + 1); // no id is used twice
    }
    CleanUp();
}
