/*
 * Keeps the result of the last successful recess search together with the terrain version it was
 * made for. Tick starts a new search when that version is out of date, Rescan hands it to the
 * terrain, and Take stores the answer when it arrives. Until then, and after a failure, the old
 * spots stay in use.
 */
#include "game/terrain/queries/EggRecessCache.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/terrain/EggTerrain.h"

#include <fmt/format.h>

DESCRIBE_RECORD(EggRecessCache, query, rescanInterval, heldRescanInterval)

static PeerLocal<int64_t> s_lastScanFrame; // two caches never search in the same frame

void EggRecessCache::Bind(Component& owner, EggTerrain* terrain) {
    _owner = owner;
    _terrain = terrain;
}

bool EggRecessCache::IsStale() const { return !_terrain || _terrain->DensityVersion() != _scannedVersion; }

void EggRecessCache::Tick() {
    if (!_terrain || _scanning || Time::Now() < _nextScan || !_terrain->IsInitialized()) return;
    // An up-to-date cache also waits a full interval before looking again, so digging may be
    // noticed late. A stale one that finds the frame taken tries again on the next.
    if (!IsStale())
        _nextScan = Time::Now() + double(_spots.empty() ? rescanInterval : heldRescanInterval);
    else if (*s_lastScanFrame != Time::FrameNumber())
        Rescan();
}

void EggRecessCache::Rescan() {
    if (!_terrain || _scanning) return;
    // Must be set before the call below: an uninitialized terrain answers at once, and Take has to
    // be the last to change it.
    _scanning = true;
    _nextScan = Time::Now() + double(_spots.empty() ? rescanInterval : heldRescanInterval);
    *s_lastScanFrame = Time::FrameNumber();
    // The answer doesn't include later digs.
    _terrain->FindRecesses(*_owner, query,
                           [this, version = _terrain->DensityVersion()](std::vector<EggRecessSpot>* spots,
                                                                        const EggRecessStats& stats) {
                               Take(spots, stats, version);
                           });
}

Routine EggRecessCache::Refresh(float patience) {
    // An empty answer is searched for again even if it is current. When patience runs out, the
    // search goes on and its answer is still taken.
    if (!_spots.empty() && !IsStale()) co_return;
    Rescan();
    double deadline = Time::Now() + double(patience);
    while (_scanning && Time::Now() < deadline) co_await NextFrame{};
}

void EggRecessCache::Take(std::vector<EggRecessSpot>* spots, const EggRecessStats& stats, int version) {
    _scanning = false;
    _unavailable = !spots;
    if (!spots) return;
    _spots = std::move(*spots);
    _stats = stats;
    // If digging moves the terrain from version 7 to 8 during the search, 7 is stored and the
    // cache stays stale.
    _scannedVersion = version;
    ++_scans;
}

std::vector<EggRecessSpot> EggRecessCache::PickRandom(int count) const {
    std::vector<EggRecessSpot> picked = _spots;
    Shuffle(picked, Dice());
    picked.resize(std::min(picked.size(), size_t(std::max(count, 0))));
    return picked;
}

std::string EggRecessCache::Describe() const {
    std::string text = _scanning      ? "scanning..."
                       : _scans > 0   ? fmt::format("{} spots cached", _spots.size())
                       : _unavailable ? "scan unavailable"
                                      : "not scanned yet";
    if (_terrain)
        text += fmt::format("   terrain v{} (cache v{})", _terrain->DensityVersion(), _scannedVersion);
    return text + "\n" + _stats.ToString();
}
