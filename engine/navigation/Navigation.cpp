/*
 * Each peer searches its own copy of the mesh through one Detour query object. SetMesh has to run
 * first: it binds the query to a new copy, and until then the searches give back a neutral result.
 * A search turns the caller's area mask into a filter, snaps its points to polygons with Nearest
 * and walks on from there. SetPassable changes polygon flags in the peer's copy, so a shut doorway
 * drops out of searches without a new mesh. Both raise a change counter, by which holders of old
 * paths can tell that a new search is due.
 */
#include "engine/navigation/Navigation.h"

#include "engine/navigation/NavigationData.h"
#include "engine/objects/Peer.h"

#include <cstring>
#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshQuery.h>

namespace {

// The library cuts a longer way off after its first 512 polygons. Its last polygon then isn't the
// wanted one, so FindPath reports it as Partial.
constexpr int MaxPolygons = 512; // in one path

struct PeerNavigation {
    dtNavMesh* mesh = nullptr;
    dtNavMeshQuery* query = dtAllocNavMeshQuery();
    int changes = 0;
    ~PeerNavigation() {
        dtFreeNavMeshQuery(query);
        dtFreeNavMesh(mesh);
    }
};
PeerLocal<PeerNavigation> s_navigation;

// A polygon passes if its flags share a bit with the mask, so one whose flags are 0 passes no
// filter. The cast keeps 16 bits, one for each of the areas 0 to 15.
dtQueryFilter FilterFor(uint32_t areas) {
    dtQueryFilter filter;
    filter.setIncludeFlags(uint16_t(areas));
    return filter;
}

struct Place {
    dtPolyRef polygon = 0;
    Vector3 point;
};

// The library searches a box; a point near its edge can still be farther away than the radius.
Place Nearest(Vector3 point, float radius, const dtQueryFilter& filter) {
    Place place;
    Vector3 extents(radius, radius, radius);
    // The extents are half sizes: with a radius of 2, a corner of the box is about 3.46 away. If
    // nothing is found, the polygon stays 0, which callers take as a miss.
    s_navigation->query->findNearestPoly(&point.x, &extents.x, &filter, &place.polygon, &place.point.x);
    if (place.polygon && Distance(place.point, point) > radius) place.polygon = 0;
    return place;
}

// For points that should be on the mesh already.
constexpr float OnMesh = 1;
}

float NavigationPath::Length() const {
    float length = 0;
    for (size_t i = 1; i < corners.size(); ++i) length += Distance(corners[i - 1], corners[i]);
    return length;
}

namespace Navigation {

void SetMesh(std::shared_ptr<const NavigationMesh> mesh) {
    PeerNavigation& own = *s_navigation;
    ++own.changes;
    // After this the query still refers to the freed mesh until init runs below. With a null
    // argument it stays so, which is why the functions here check HasMesh before they use the
    // query.
    dtFreeNavMesh(std::exchange(own.mesh, nullptr));
    if (!mesh) return;
    const Bytes& bytes = mesh->data->bytes;
    // The shared bytes must stay as they are, because setPolyFlags writes into the mesh's data.
    // The copy comes from dtAlloc since DT_TILE_FREE_DATA lets the mesh free it with dtFree.
    auto* copy = static_cast<unsigned char*>(dtAlloc(bytes.size(), DT_ALLOC_PERM));
    std::memcpy(copy, bytes.data(), bytes.size());
    own.mesh = dtAllocNavMesh();
    own.mesh->init(copy, int(bytes.size()), DT_TILE_FREE_DATA);
    own.query->init(own.mesh, 4096);
}

void SetPassable(const NavigationVolume& volume, bool passable) {
    if (!HasMesh()) return;
    // The mesh is set up from one block of data, so tile 0 holds all its polygons. The const
    // overload of getTile is the public one.
    const dtMeshTile& tile = *std::as_const(*s_navigation->mesh).getTile(0);
    for (int i = 0; i < tile.header->polyCount; ++i) {
        const dtPoly& polygon = tile.polys[i];
        if (polygon.getArea() < FirstOfVolumes) continue;
        Vector3 middle;
        for (int k = 0; k < polygon.vertCount; ++k) {
            const float* corner = &tile.verts[polygon.verts[k] * 3];
            middle += Vector3(corner[0], corner[1], corner[2]) / float(polygon.vertCount);
        }
        // The average of its corners decides for the whole polygon. Opening restores the flag from
        // the area, which shutting leaves alone: area 3 is stored as 5, so its flag comes back as
        // 1 << 3 = 8.
        if (volume.Contains(middle))
            s_navigation->mesh->setPolyFlags(s_navigation->mesh->getPolyRefBase(&tile) | dtPolyRef(i),
                                             passable ? FlagOfArea(polygon.getArea()) : 0);
    }
    ++s_navigation->changes;
}

int Changes() { return s_navigation->changes; }

bool HasMesh() { return s_navigation->mesh != nullptr; }

std::optional<Vector3> Sample(Vector3 point, float radius, uint32_t areas) {
    if (!HasMesh()) return std::nullopt;
    Place place = Nearest(point, radius, FilterFor(areas));
    if (!place.polygon) return std::nullopt;
    return place.point;
}

std::optional<Vector3> Raycast(Vector3 from, Vector3 to, uint32_t areas) {
    // Returning the start means that the way is blocked at once, as also for a start that is off
    // the mesh.
    if (!HasMesh()) return from;
    dtQueryFilter filter = FilterFor(areas);
    Place start = Nearest(from, OnMesh, filter);
    if (!start.polygon) return from;
    float share = 0;
    Vector3 normal;
    dtPolyRef polygons[MaxPolygons];
    int count = 0;
    s_navigation->query->raycast(start.polygon, &start.point.x, &to.x, &filter, &share, &normal.x, polygons,
                                 &count, MaxPolygons);
    // The library sets a huge share if no edge was hit, otherwise the fraction of the way: 0.25 on
    // a way of 8 m is a hit after 2 m. The returned height is interpolated along the line, not
    // read from the ground.
    if (share > 1) return std::nullopt;
    return Lerp(start.point, to, share);
}

bool FindPath(Vector3 from, Vector3 to, uint32_t areas, NavigationPath& path) {
    path.status = NavigationPath::Invalid;
    path.corners.clear();
    if (!HasMesh()) return false;
    dtQueryFilter filter = FilterFor(areas);
    Place start = Nearest(from, OnMesh, filter), end = Nearest(to, OnMesh, filter);
    if (!start.polygon || !end.polygon) return false;

    dtPolyRef polygons[MaxPolygons];
    int polygonCount = 0;
    dtNavMeshQuery& query = *s_navigation->query;
    query.findPath(start.polygon, end.polygon, &start.point.x, &end.point.x, &filter, polygons, &polygonCount,
                   MaxPolygons);
    if (polygonCount == 0) return false;

    // A path that ends elsewhere leads to the nearest point that can be reached.
    bool complete = polygons[polygonCount - 1] == end.polygon;
    // Without this the corners would lead on to a point outside the last polygon reached.
    if (!complete) query.closestPointOnPoly(polygons[polygonCount - 1], &end.point.x, &end.point.x, nullptr);

    // The library writes three floats for each corner straight into the vector, so it needs room
    // for the maximum before it is cut to the real count.
    path.corners.resize(MaxPolygons);
    int cornerCount = 0;
    query.findStraightPath(&start.point.x, &end.point.x, polygons, polygonCount, &path.corners[0].x, nullptr,
                           nullptr, &cornerCount, MaxPolygons);
    path.corners.resize(size_t(cornerCount));
    path.status = complete ? NavigationPath::Complete : NavigationPath::Partial;
    return true;
}

Vector3 MoveAlong(Vector3 from, Vector3 displacement, uint32_t areas) {
    if (!HasMesh()) return from;
    dtQueryFilter filter = FilterFor(areas);
    Place start = Nearest(from, OnMesh, filter);
    if (!start.polygon) return from;
    Vector3 to = start.point + displacement, end;
    dtPolyRef visited[16];
    int count = 0;
    dtNavMeshQuery& query = *s_navigation->query;
    query.moveAlongSurface(start.polygon, &start.point.x, &to.x, &filter, &end.x, visited, &count, 16);
    // moveAlongSurface slides in the horizontal plane and doesn't fit the result to the ground, so
    // the height comes from the last polygon visited.
    if (count > 0) query.getPolyHeight(visited[count - 1], &end.x, &end.y);
    return end;
}
}
