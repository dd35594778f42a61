/*
 * Turns heat and threat zones into a coarse map of bytes around the egg, and answers peers'
 * questions from it. A change marks the map dirty; the tick then redraws it at a limited rate and
 * replaces the synced copy as a whole. Cells are directions with layers going inward, so a point
 * is first turned into a direction and a layer.
 */
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/agitation/AgitationManager.h"
#include "game/agitation/ThreatZone.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>

bool AgitationManager::IsHotSpot(Vector3 worldPoint) {
    const AgitationManager* egg = Instance();
    return egg && Agitation01() >= egg->hotSpotMinGauge01 &&
           egg->DangerAtWorldPoint(worldPoint) >= egg->hotSpot01;
}

// Peers whose maps have a different size see no danger.
float AgitationManager::DangerVoxel01(int lat, int lon, int depth) const {
    const std::vector<uint8_t>& map = _dangerMap;
    if (map.empty() || map.size() != size_t(dangerMapLat * dangerMapLon * dangerMapDepth)) return 0;
    lat = Clamp(lat, 0, dangerMapLat - 1);
    // Longitude goes round, so -1 of 32 becomes 31, while latitude and depth stop at their ends.
    // The second remainder is needed because % keeps the sign.
    lon = (lon % dangerMapLon + dangerMapLon) % dangerMapLon;
    depth = Clamp(depth, 0, dangerMapDepth - 1);
    return float(map[size_t(depth + dangerMapDepth * (lon + lat * dangerMapLon))]) / 255;
}

float AgitationManager::DangerDepthFraction(int depth) const {
    return dangerMapDepth < 2 ? 1 : 1 - float(depth) / float(dangerMapDepth - 1) * dangerMapDepthSpan;
}

Vector3 AgitationManager::DangerCellDirection(int lat, int lon) const {
    float up = (float(lat) + 0.5f) / float(dangerMapLat) * Pi - Pi / 2;
    float round = (float(lon) + 0.5f) / float(dangerMapLon) * 2 * Pi;
    return {Cos(up) * Cos(round), Sin(up), Cos(up) * Sin(round)};
}

AgitationManager::DangerCell AgitationManager::DangerCellFor(Vector3 direction) const {
    Vector3 way = direction.Normalized();
    // Atan2 gives up to half a turn either way: straight along -z is -0.25 of a turn, which Repeat
    // makes 0.75, column 24 of 32. Straight up gives 1, which would be row 16 of 16, hence the
    // clamp.
    float up = (Asin(way.y) + Pi / 2) / Pi, round = Repeat(Atan2(way.z, way.x) / (2 * Pi), 1);
    return {Clamp(FloorToInt(up * float(dangerMapLat)), 0, dangerMapLat - 1),
            Clamp(FloorToInt(round * float(dangerMapLon)), 0, dangerMapLon - 1)};
}

float AgitationManager::DangerInDirection(Vector3 direction) const {
    DangerCell cell = DangerCellFor(direction);
    float most = 0;
    for (int depth = 0; depth < dangerMapDepth; ++depth)
        most = Max(most, DangerVoxel01(cell.lat, cell.lon, depth));
    return most;
}

float AgitationManager::DangerAtWorldPoint(Vector3 point) const {
    if (!_eggMesh) return 0;
    Vector3 place = _eggMesh->transform.ToLocalPoint(point);
    if (place.SqrLength() < 1e-6f) return 0;
    int layer = 0;
    if (dangerMapDepth > 1 && dangerMapDepthSpan > 1e-4f) {
        float surface = _eggMesh->GetOuterPoint(place.Normalized()).Length();
        float outward = surface > 1e-4f ? place.Length() / surface : 1;
        // The reverse of DangerDepthFraction: halfway out, with a span of 0.7 and 8 layers, is 0.5
        // / 0.7 * 7, layer 5. Points beyond the surface count as layer 0.
        layer = RoundToInt(Clamp01((1 - outward) / dangerMapDepthSpan) * float(dangerMapDepth - 1));
    }
    DangerCell cell = DangerCellFor(place);
    float most = 0;
    for (int depth = std::max(0, layer - 1); depth <= std::min(dangerMapDepth - 1, layer + 1); ++depth)
        most = Max(most, DangerVoxel01(cell.lat, cell.lon, depth));
    return most;
}

void AgitationManager::TickDangerMap() {
    // The count starts at -1, so the first tick marks the map dirty even without any heat.
    if (std::exchange(_zonesOnMap, ThreatZone::Count()) != ThreatZone::Count()) _heatDirty = true;
    if (!_heatDirty || !_eggMesh) return;
    // Runs only while a change is waiting, so changes that come close together share one map.
    _dangerMapTimer -= Time::Delta();
    if (_dangerMapTimer > 0) return;
    _heatDirty = false;
    _dangerMapTimer = Max(0.05f, dangerMapInterval);
    RebuildDangerMap();
}

void AgitationManager::RebuildDangerMap() {
    int layers = std::max(1, dangerMapDepth);
    std::vector<uint8_t> map;
    map.reserve(size_t(dangerMapLat * dangerMapLon * layers));
    // Depth runs fastest, then longitude, then latitude: the order in which DangerVoxel01 computes
    // its index.
    for (int lat = 0; lat < dangerMapLat; ++lat)
        for (int lon = 0; lon < dangerMapLon; ++lon) {
            Vector3 surface = _eggMesh->GetOuterPoint(DangerCellDirection(lat, lon));
            for (int depth = 0; depth < layers; ++depth) {
                Vector3 point = _eggMesh->transform.ToWorldPoint(surface * DangerDepthFraction(depth));
                float danger = Max(LocalHeat01At(point), ThreatZone::DangerAt(point));
                map.push_back(uint8_t(RoundToInt(Clamp01(danger) * 255)));
            }
        }
    _dangerMap = std::move(map);
}
