// The ground is found on a grid of cells: triangles become columns of solid cells, walkable tops are kept
// where an agent has room, shrunk by its radius, and joined into polygons.
#include "engine/navigation/NavigationMesh.h"

#include "engine/data/Cache.h"
#include "engine/navigation/NavigationData.h"

#include <cmath>
#include <map>
#include <mutex>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/Recast.h>

NavigationMesh::NavigationMesh(std::unique_ptr<Data> data) : data(std::move(data)) {}
// Defined here because unique_ptr can only delete Data where the type is complete.
NavigationMesh::~NavigationMesh() = default;

// A point is inside if it lies on the same side of all four edges, seen from above. With corners
// at (0,0), (0,2), (2,2), (2,0) in x and z, the first edge gives -2 for the point (1,1), which is
// inside, and 2 for (-1,1), which is not. Corners in the opposite order would turn the answer
// round. Points on an edge count as inside.
bool NavigationVolume::Contains(Vector3 point) const {
    if (point.y < corners[0].y || point.y > corners[0].y + height) return false;
    for (int i = 0; i < 4; ++i) {
        Vector3 side = corners[(i + 1) % 4] - corners[i], way = point - corners[i];
        if (side.x * way.z - side.z * way.x > 0) return false;
    }
    return true;
}

namespace {

// The library's objects, freed at the end of the scope.
template <class T, T* (*Make)(), void (*Free)(T*)>
struct Scoped {
    T* object = Make();
    ~Scoped() { Free(object); }
    T& operator*() { return *object; }
    T* operator->() { return object; }
};

rcConfig Configure(const NavigationGeometry& geometry, const NavigationSettings& settings) {
    rcConfig config{};
    config.cs = settings.cellSize;
    config.ch = settings.cellHeight;
    config.walkableSlopeAngle = settings.maxSlope;
    // The library counts in cells. Height and radius are rounded up and the step down, so that the
    // mesh rather lacks a place than holds one where the agent doesn't fit: with cells of 0.05, a
    // height of 1.22 is 24.4 cells and becomes 25, while a step of 0.37 is 7.4 and becomes 7.
    config.walkableHeight = int(std::ceil(settings.agentHeight / config.ch));
    config.walkableClimb = int(std::floor(settings.stepHeight / config.ch));
    config.walkableRadius = int(std::ceil(settings.agentRadius / config.cs));
    config.maxEdgeLen = int(12 / config.cs);
    config.maxSimplificationError = 1.3f;
    // These two are numbers of cells, so they change with the cell size. With cells of 0.1 m,
    // separate patches under 0.64 m² are dropped, and regions under 4 m² are joined to neighbours
    // where possible.
    config.minRegionArea = 64;
    config.mergeRegionArea = 400;
    config.maxVertsPerPoly = 6;
    config.detailSampleDist = config.cs * 6;
    config.detailSampleMaxError = config.ch;
    // Reads the first vertex, so the geometry mustn't be empty; Build returns earlier if there are
    // no triangles.
    rcCalcBounds(&geometry.vertices[0].x, int(geometry.vertices.size()), config.bmin, config.bmax);
    // A modified host could have put something kilometres away, and no memory would hold such a wide grid.
    for (float* corner : {config.bmin, config.bmax})
        for (int axis = 0; axis < 3; ++axis)
            corner[axis] = Clamp(corner[axis], -settings.reach, settings.reach);
    // Must come after the clamping. With a reach of 100 and cells of 0.1, the grid has at most
    // 2000 cells on each side.
    rcCalcGridSize(config.bmin, config.bmax, config.cs, &config.width, &config.height);
    return config;
}

// The polygons, or nothing where nobody can walk.
Bytes BuildData(const NavigationGeometry& geometry, const NavigationSettings& settings) {
    rcContext context(false);
    rcConfig config = Configure(geometry, settings);
    int triangleCount = int(geometry.triangles.size() / 3);
    const float* vertices = &geometry.vertices[0].x;
    std::vector<int> triangles(geometry.triangles.begin(), geometry.triangles.end());

    // Steep triangles keep the null area.
    std::vector<unsigned char> areas(size_t(triangleCount), RC_NULL_AREA);
    rcMarkWalkableTriangles(&context, config.walkableSlopeAngle, vertices, int(geometry.vertices.size()),
                            triangles.data(), triangleCount, areas.data());
    // The library's own mark for walkable ground is 63, which would read as the area of a volume.
    for (unsigned char& area : areas)
        if (area != RC_NULL_AREA) area = 1;

    Scoped<rcHeightfield, rcAllocHeightfield, rcFreeHeightField> field;
    Scoped<rcCompactHeightfield, rcAllocCompactHeightfield, rcFreeCompactHeightfield> compact;
    Scoped<rcContourSet, rcAllocContourSet, rcFreeContourSet> contours;
    Scoped<rcPolyMesh, rcAllocPolyMesh, rcFreePolyMesh> polygons;
    Scoped<rcPolyMeshDetail, rcAllocPolyMeshDetail, rcFreePolyMeshDetail> detail;
    rcCreateHeightfield(&context, *field, config.width, config.height, config.bmin, config.bmax, config.cs,
                        config.ch);
    rcRasterizeTriangles(&context, vertices, int(geometry.vertices.size()), triangles.data(), areas.data(),
                         triangleCount, *field, config.walkableClimb);
    // The first filter can make cells walkable again, such as low steps beside walkable ground.
    // The other two only take ground away, at ledges and under low ceilings, so they come last and
    // have the final say.
    rcFilterLowHangingWalkableObstacles(&context, config.walkableClimb, *field);
    rcFilterLedgeSpans(&context, config.walkableHeight, config.walkableClimb, *field);
    rcFilterWalkableLowHeightSpans(&context, config.walkableHeight, *field);

    rcBuildCompactHeightfield(&context, config.walkableHeight, config.walkableClimb, *field, *compact);
    // Eroding comes before the volumes are marked. The other way round, ground without walking
    // would also cost a margin of the agent's radius around it.
    rcErodeWalkableArea(&context, config.walkableRadius, *compact);
    // Marking skips cells that are already null, so a volume can't make ground out of a wall, and
    // NoGround wins in any order. Where two other areas overlap, the later volume wins.
    for (const NavigationVolume& volume : geometry.volumes)
        rcMarkConvexPolyArea(
            &context, &volume.corners[0].x, 4, volume.corners[0].y, volume.corners[0].y + volume.height,
            volume.area == NavigationVolume::NoGround ? RC_NULL_AREA : uint8_t(FirstOfVolumes + volume.area),
            *compact);
    rcBuildDistanceField(&context, *compact);
    // Regions don't cross from one area into another, so polygons end at the border of a volume
    // with its own area. That lets SetPassable shut a doorway without the floor around it. The
    // distance field must be built before.
    rcBuildRegions(&context, *compact, 0, config.minRegionArea, config.mergeRegionArea);
    rcBuildContours(&context, *compact, config.maxSimplificationError, config.maxEdgeLen, *contours);
    rcBuildPolyMesh(&context, *contours, config.maxVertsPerPoly, *polygons);
    rcBuildPolyMeshDetail(&context, *polygons, *compact, config.detailSampleDist, config.detailSampleMaxError,
                          *detail);
    if (polygons->npolys == 0) return {};
    // The flags start as 0, with which no filter would let a polygon through.
    for (int i = 0; i < polygons->npolys; ++i) polygons->flags[i] = FlagOfArea(polygons->areas[i]);

    dtNavMeshCreateParams parameters{};
    parameters.verts = polygons->verts;
    parameters.vertCount = polygons->nverts;
    parameters.polys = polygons->polys;
    parameters.polyAreas = polygons->areas;
    parameters.polyFlags = polygons->flags;
    parameters.polyCount = polygons->npolys;
    parameters.nvp = polygons->nvp;
    parameters.detailMeshes = detail->meshes;
    parameters.detailVerts = detail->verts;
    parameters.detailVertsCount = detail->nverts;
    parameters.detailTris = detail->tris;
    parameters.detailTriCount = detail->ntris;
    // These three are in metres, unlike the cell counts in config.
    parameters.walkableHeight = settings.agentHeight;
    parameters.walkableRadius = settings.agentRadius;
    parameters.walkableClimb = settings.stepHeight;
    rcVcopy(parameters.bmin, polygons->bmin);
    rcVcopy(parameters.bmax, polygons->bmax);
    parameters.cs = config.cs;
    parameters.ch = config.ch;
    // The tree speeds up looking for polygons in a box, as every search does first to find its
    // start.
    parameters.buildBvTree = true;

    unsigned char* bytes = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&parameters, &bytes, &size)) return {};
    // Copied because the library allocated the block and it has to be given back with dtFree.
    Bytes data(bytes, bytes + size);
    dtFree(bytes);
    return data;
}

// Of everything that the mesh depends on, including this file.
Digest DigestOf(const NavigationGeometry& geometry, const NavigationSettings& settings) {
    // The lists go in as raw bytes, so the same triangles in another order give another digest and
    // count as another mesh.
    auto bytes = [](const auto& list) {
        return std::string_view(reinterpret_cast<const char*>(list.data()), list.size() * sizeof(list[0]));
    };
    std::string all = NAVIGATION_RECIPE;
    all += bytes(geometry.vertices);
    all += bytes(geometry.triangles);
    all += bytes(geometry.volumes);
    all += std::string_view(reinterpret_cast<const char*>(&settings), sizeof settings);
    return Sha256(AsBytes(all));
}
}

std::shared_ptr<const NavigationMesh> NavigationMesh::Build(const NavigationGeometry& geometry,
                                                            const NavigationSettings& settings) {
    if (geometry.triangles.empty()) return nullptr;
    static std::mutex mutex;
    static std::map<Digest, std::weak_ptr<const NavigationMesh>> known;
    static std::shared_ptr<const NavigationMesh> latest; // the next session's world is usually the same
    Digest digest = DigestOf(geometry, settings);
    // Held during the whole build: a second peer that wants the same mesh waits and then gets the
    // finished one instead of building it again.
    std::lock_guard lock(mutex);
    std::weak_ptr<const NavigationMesh>& entry = known[digest];
    // The map doesn't keep meshes alive. An entry whose last user is gone fails to lock, and the
    // mesh is made anew.
    if (auto mesh = entry.lock()) return mesh;

    auto data = std::make_unique<Data>();
    data->bytes = Cached("navigation", digest, [&] { return BuildData(geometry, settings); });
    // The entry stays empty, so the next call with this geometry gets here again.
    if (data->bytes.empty()) return nullptr;
    // make_shared can't reach the private constructor.
    std::shared_ptr<const NavigationMesh> mesh(new NavigationMesh(std::move(data)));
    entry = latest = mesh;
    return mesh;
}
