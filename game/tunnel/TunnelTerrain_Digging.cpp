/*
 * Carves spheres out of the tunnel's earth and pays the removed volume out as pickups. A player's
 * dig reaches ServerDig directly on the server or through CmdTunnelDig from a client, while
 * explosions enter at ServerExplode; both go through ServerCarve, which changes the server's field
 * and has the clients repeat the same carve through RpcDig. ServerCarve leaves the amounts per
 * type in _removed, and ServerPayOut reads them from there, so the two must run in that order with
 * no other carve in between.
 */
#include "engine/net/ClientAllowance.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/player/items/ClientHands.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"
#include "game/terrain/DugLayers.h"
#include "game/terrain/EggFleshPickup.h"
#include "game/terrain/FleshLauncher.h"
#include "game/tunnel/TunnelDrainRoute.h"
#include "game/tunnel/TunnelTerrain.h"

#include <algorithm>
#include <numeric>

// Turns the list into one bit for each of this tunnel's types: those at index 0 and 2 give 1 | 4 =
// 5. An empty list means no restriction and sets all bits, while types that the tunnel doesn't
// have add nothing.
uint8_t TunnelTerrain::BuildMask(Types breakable) const {
    if (breakable.empty()) return 255;
    uint8_t mask = 0;
    for (auto& type : breakable)
        if (int index = IndexOf(type.get()); index >= 0) mask |= uint8_t(1 << index);
    return mask;
}

// A client doesn't touch its own field here. It sees the hole when RpcDig comes back, so its earth
// changes in the server's order.
void TunnelTerrain::RequestDig(Vector3 worldPoint, float strength, float radius, Vector3 hitNormal,
                               Types breakable) {
    if (!_built) return;
    uint8_t mask = BuildMask(breakable);
    Vector3 local = transform.ToLocalPoint(worldPoint);
    if (IsServer())
        ServerDig(local, strength, radius, mask, hitNormal, NetworkServer::OwnClient());
    else
        Send<&TunnelTerrain::CmdTunnelDig>(local, strength, radius, mask, worldPoint, hitNormal);
}

// The world point is derived from the local one, whatever the client says.
void TunnelTerrain::CmdTunnelDig(Connection& sender, Vector3 local, float strength, float radius,
                                 uint8_t typeMask, Vector3, Vector3 hitNormal) {
    // Written as a negated test so that NaN fails too, since comparisons with NaN are false. It
    // comes first, so a request with bad numbers uses up none of the sender's allowance.
    if (!(strength >= 0 && radius >= 0) || !ClientAllowance::Work().Take(sender)) return;
    Vector3 place = transform.ToWorldPoint(local);
    if (!ClientHands::Strike(sender, {SwingToolKind::Pickaxe, SwingToolKind::Shovel}, place)) return;
    ServerDig(local, Min(strength, _maxDigStrength), Min(radius, _maxDigRadius), typeMask, hitNormal,
              &sender);
}

void TunnelTerrain::ServerDig(Vector3 local, float strength, float radius, uint8_t typeMask,
                              Vector3 hitNormal, Connection* digger) {
    SERVER_ONLY();
    float volume = ServerCarve(local, strength, radius, typeMask);
    // A swing that removed nothing counts neither as work nor toward the statistic.
    if (volume <= 0) return;
    ShiftSummaryManager::ServerReportWork(digger, WorkCategory::Mine, 1);
    Achievements::ServerAddFloatStat(digger, "TERRAIN_VOLUME", volume);
    ServerPayOut(transform.ToWorldPoint(local), hitNormal, 0, 0);
}

// Like ServerDig, but credited to a Steam id instead of a connection, and without reporting shift
// work. The radius is above 0 once something was carved, so ServerPayOut scatters the pieces and
// doesn't use the normal.
void TunnelTerrain::ServerExplode(Vector3 worldCentre, float strength, float radius, float maxVolumePerPickup,
                                  Types breakable, uint64_t creditSteamId) {
    SERVER_ONLY();
    float volume = ServerCarve(transform.ToLocalPoint(worldCentre), strength, radius, BuildMask(breakable));
    if (volume <= 0) return;
    Achievements::ServerAddFloatStat(creditSteamId, "TERRAIN_VOLUME", volume);
    ServerPayOut(worldCentre, Vector3::Up(), radius, maxVolumePerPickup);
}

// Returns the removed volume in cubic units of length, or 0 if nothing changed. _removed counts in
// voxels: a total of 64 with a voxel size of 0.25 is 64 * 0.015625 = 1.
float TunnelTerrain::ServerCarve(Vector3 local, float strength, float radius, uint8_t typeMask) {
    if (!_built || SaveManager::LoadInProgress()) return 0;
    _removed = {};
    if (!CarveSphere(local, strength, radius, typeMask, _removed)) return 0;
    // Sent after a carve that changed something, with the arguments the server used. Clients get
    // the same earth because they apply the same carve to the same density.
    Send<&TunnelTerrain::RpcDig>(local, strength, radius, typeMask);
    ServerCheckDeposits(local, radius);
    return std::accumulate(_removed.begin(), _removed.end(), 0.0f) * _voxelSize * _voxelSize * _voxelSize;
}

// The host's own client uses the server's field.
void TunnelTerrain::RpcDig(Vector3 local, float strength, float radius, uint8_t typeMask) {
    TunnelField::Removed removed{};
    if (!IsServer() && _built) CarveSphere(local, strength, radius, typeMask, removed);
}

// The depth is positive inside the sphere and negative outside: with radius 1, a point 0.25 from
// the centre has 0.75. A radius of 0, below 0 or NaN carves nothing.
bool TunnelTerrain::CarveSphere(Vector3 centre, float strength, float radius, uint8_t typeMask,
                                TunnelField::Removed& removed) {
    return radius > 0 && Carve(centre, radius, strength, typeMask, removed,
                               [&](Vector3 p) { return radius - Distance(p, centre); });
}

bool TunnelTerrain::Carve(Vector3 centre, float reach, float strength, uint8_t typeMask,
                          TunnelField::Removed& removed, const std::function<float(Vector3)>& depthInside) {
    // The strength becomes a rate from 0 to 1. With a factor of 0.5, strength 1 gives 0.5, and
    // anything from 2 up gives 1.
    TunnelField::Change change =
        _field.Carve(centre, reach, Clamp01(_digStrengthToRate * strength), typeMask, removed, depthInside,
                     {_minSolidNeighbors, _erodeIterations, _erodePadding});
    if (!change.any) return false;
    // Joiners and saves get the density of a tunnel that has this flag, so each change to the
    // field has to set it.
    _modified = true;
    MarkDirty(change.min, change.max);
    return true;
}

// Amounts too small for a piece wait for the next dig.
void TunnelTerrain::ServerPayOut(Vector3 worldPoint, Vector3 hitNormal, float scatterRadius,
                                 float maxVolumePerPickup) {
    float largest = FleshLauncher::VolumeOfUnits(_maxPickupUnits);
    if (maxVolumePerPickup > 0) largest = Min(largest, maxVolumePerPickup);
    FleshLauncher launcher{
        _fleshPickupPrefab.Get(), _pickupSpeed,
        [this](Vector3 outward, Vector3 place, Vector3) { return AimAlongRoute(outward, place); }};
    for (size_t i = 0; i < _types.size(); ++i) {
        // Each type saves up separately. With a minimum of 0.1, a dig of 0.06 yields nothing, and
        // a second one pays out 0.12 at its own place and leaves 0.
        _pendingVolume[i] += _removed[i] * _voxelSize * _voxelSize * _voxelSize;
        if (_pendingVolume[i] < _minPickupVolume) continue;
        float volume = std::exchange(_pendingVolume[i], 0.0f);
        int count = FleshLauncher::CountFor(volume, largest), layer = DugLayers::TunnelBase + int(i);
        if (scatterRadius <= 0)
            launcher.FromFace(worldPoint, hitNormal, _splitSpread, volume, count, layer);
        else
            for (int k = 0; k < count; ++k)
                launcher.FromBlast(worldPoint, scatterRadius, volume / float(count), layer);
    }
}

Vector3 TunnelTerrain::AimAlongRoute(Vector3 fallback, Vector3 position) const {
    TunnelDrainRoute* route = TunnelDrainRoute::Instance();
    Vector3 way;
    int remaining;
    // The direction is read after the route has supplied one; otherwise the piece keeps its own.
    // An aim of 1 follows the route entirely, and smaller values turn the piece part of the way.
    if (_spawnAim <= 0 || !route || !route->TryGetDrainDirection(position, 0, way, remaining))
        return fallback;
    return Slerp(fallback, way, _spawnAim).Normalized();
}
