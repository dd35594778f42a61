/*
 * Turns a cube of density samples into triangles sorted by flesh type; samples below isoLevel are
 * solid. A Mesher walks the cells, gets their vertices through SharedVertices, and splits
 * triangles where types meet. MakeChunkSurface runs it over a chunk with the density it is given,
 * VisibleType over a small cube around a point, so picking follows the same borders as the mesh.
 * Types come from the field itself, even if the density is a copy.
 */
#include "game/terrain/TerrainMesher.h"

#include "engine/math/Shapes.h"
#include "game/terrain/MarchingCubes.h"
#include "game/terrain/TerrainField.h"

#include <algorithm>
#include <array>

size_t ChunkSurface::TriangleCount() const {
    size_t corners = 0;
    for (auto& part : triangles) corners += part.size();
    return corners / 3;
}

bool TerrainStillness::Any() const {
    return std::any_of(std::begin(ofType), std::end(ofType), [](float still) { return still > 0; });
}

namespace {

class Mesher {
public:
    Mesher(const TerrainField& field, const std::vector<float>& density, const TerrainStillness& stillness)
        : _field(field), _density(density), _stillness(stillness), _anyStill(stillness.Any()),
          _size(field.textureSize), _cell{field.boundsSize.x / float(_size.x - 1),
                                          field.boundsSize.y / float(_size.y - 1),
                                          field.boundsSize.z / float(_size.z - 1)} {
        // An index must be linear in the coordinates: then these eight offsets fit every cell,
        // wherever it starts.
        for (size_t i = 0; i < 8; ++i) _cornerSteps[i] = field.Index(MarchingTables::CornerOffsets[i]);
    }

    // Of the cube with that many samples along its edge
    ChunkSurface Make(Vector3Int first, int points, int onlyLayer) {
        _first = first;
        _shared = SharedVertices(points);
        _surface.triangles.resize(8);
        for (int z = 0; z < points - 1; ++z)
            for (int y = 0; y < points - 1; ++y)
                for (int x = 0; x < points - 1; ++x) AddCell({x, y, z}, onlyLayer);
        // The surface is moved out, so a Mesher is good for one call.
        return std::move(_surface);
    }

private:
    void AddCell(Vector3Int cell, int onlyLayer) {
        const float* first = &_density[_field.Index(_first + cell)];
        int cubeCase = 0;
        // Bit i is set if corner i is solid: with only corners 0 and 3 solid, the case is 1 + 8 =
        // 9.
        for (size_t i = 0; i < 8; ++i) cubeCase |= int(first[_cornerSteps[i]] < _field.isoLevel) << i;
        ForEachTriangle(cell, cubeCase, [&](const SurfaceCorner* corners) {
            // Each vertex has the type of its solid sample.
            Corner corner[3];
            for (size_t k = 0; k < 3; ++k) {
                Vector3Int solid = _first + corners[k].solid;
                uint32_t vertex = _shared.Get(corners[k], [&](Vector3Int a, Vector3Int b) {
                    return AddVertex(_first + a, _first + b);
                });
                // The type later picks one of the eight lists made in Make, so it must be below 8.
                corner[k] = {vertex, solid, _field.types[_field.Index(solid)]};
            }
            AddTriangle(corner[0], corner[1], corner[2], onlyLayer);
        });
    }

    struct Corner {
        uint32_t vertex;
        Vector3Int sample;
        uint8_t type;
    };

    // Where types meet, the triangle is split along the border, as whole triangles would make ragged seams.
    void AddTriangle(Corner a, Corner b, Corner c, int onlyLayer) {
        // The filter comes last, after all splitting, so a single layer has the same outline as in
        // the full surface. Border vertices of other types are still added.
        auto add = [&](uint8_t type, uint32_t i, uint32_t j, uint32_t k) {
            if (onlyLayer < 0 || type == onlyLayer)
                _surface.triangles[type].insert(_surface.triangles[type].end(), {i, j, k});
        };
        if (a.type == b.type && b.type == c.type) return add(a.type, a.vertex, b.vertex, c.vertex);
        // Both calls rotate the corners rather than swap them, which keeps the winding. Types 2,
        // 5, 5 and 5, 2, 5 both become 5, 5, 2.
        if (a.type != b.type && (b.type == c.type || a.type == c.type)) // move the odd one to the end
            return b.type == c.type ? AddTriangle(b, c, a, onlyLayer) : AddTriangle(c, a, b, onlyLayer);

        uint32_t bc = Border(b, c), ca = Border(c, a);
        // The two equal corners keep a quad, made of two triangles; the odd one gets the tip.
        if (a.type == b.type) {
            add(a.type, a.vertex, b.vertex, bc);
            add(a.type, a.vertex, bc, ca);
            add(c.type, ca, bc, c.vertex);
            return;
        }
        uint32_t ab = Border(a, b);
        // The mean of the three border points: half of ab and bc each, then a third of the way to
        // ca, leaves a third of each.
        uint32_t middle = Mix(Mix(ab, bc, 0.5f), ca, 1.0f / 3);
        for (auto [corner, next, last] : {std::tuple(a, ab, ca), {b, bc, ab}, {c, ca, bc}}) {
            add(corner.type, corner.vertex, next, middle);
            add(corner.type, corner.vertex, middle, last);
        }
    }

    // A new vertex where one corner's type ends and the other's begins
    uint32_t Border(Corner a, Corner b) {
        if (b.type < a.type) std::swap(a, b); // neighbours must agree
        // Each triangle adds its own copy of this vertex. The seam stays closed because both
        // copies come from the same operands in the same order.
        return Mix(a.vertex, b.vertex, _field.TypeBorder(a.sample, b.sample));
    }

    // One index addresses all three arrays, so they must grow together.
    uint32_t Mix(uint32_t a, uint32_t b, float t) {
        _surface.positions.push_back(LerpUnclamped(_surface.positions[a], _surface.positions[b], t));
        _surface.normals.push_back(LerpUnclamped(_surface.normals[a], _surface.normals[b], t).Normalized());
        _surface.stillness.push_back(LerpUnclamped(_surface.stillness[a], _surface.stillness[b], t));
        return uint32_t(_surface.positions.size() - 1);
    }

    uint32_t AddVertex(Vector3Int a, Vector3Int b) {
        size_t ia = _field.Index(a), ib = _field.Index(b);
        float da = _density[ia], db = _density[ib];
        // One end is solid and the other is not, so the densities differ and the division is
        // valid. With an isoLevel of 0, densities of -1 and 3 give 0.25.
        float t = (_field.isoLevel - da) / (db - da);
        Vector3 pa = _field.VoxelToLocal(a), pb = _field.VoxelToLocal(b);
        _surface.positions.push_back(LerpUnclamped(pa, pb, t));
        _surface.normals.push_back(LerpUnclamped(Gradient(a), Gradient(b), t).Normalized());
        // Starting from the solid end, the mean has at least that sample to count. It reads 27
        // samples for a blend of 1, hence the shortcut if no type is still.
        _surface.stillness.push_back(_anyStill ? StillnessAt(da < _field.isoLevel ? a : b) : 0);
        return uint32_t(_surface.positions.size() - 1);
    }

    Vector3 Gradient(Vector3Int v) const { // toward the air
        // A difference across two cells, or across one at the field's edge, where a neighbour is
        // missing. It reads beyond the chunk, so that vertices on a border between chunks get the
        // same normal from both sides.
        auto along = [&](Vector3Int step, int at, int count, float size) {
            Vector3Int before = at > 0 ? v - step : v, after = at < count - 1 ? v + step : v;
            float cells = float((at > 0) + (at < count - 1));
            return (_density[_field.Index(after)] - _density[_field.Index(before)]) / (size * cells);
        };
        return {along({1, 0, 0}, v.x, _size.x, _cell.x), along({0, 1, 0}, v.y, _size.y, _cell.y),
                along({0, 0, 1}, v.z, _size.z, _cell.z)};
    }

    // The mean over the solid samples around it
    float StillnessAt(Vector3Int v) const {
        int reach = _stillness.blend, count = 0;
        float sum = 0;
        for (int z = std::max(v.z - reach, 0); z <= std::min(v.z + reach, _size.z - 1); ++z) {
            for (int y = std::max(v.y - reach, 0); y <= std::min(v.y + reach, _size.y - 1); ++y) {
                for (int x = std::max(v.x - reach, 0); x <= std::min(v.x + reach, _size.x - 1); ++x) {
                    size_t i = _field.Index({x, y, z});
                    if (_density[i] >= _field.isoLevel) continue;
                    sum += _stillness.ofType[_field.types[i] & 7], ++count;
                }
            }
        }
        return count ? sum / float(count) : 0;
    }

    const TerrainField& _field;
    const std::vector<float>& _density;
    const TerrainStillness& _stillness;
    bool _anyStill;
    Vector3Int _size;
    Vector3 _cell;
    size_t _cornerSteps[8]; // from a cell's first sample to its corners
    Vector3Int _first;
    SharedVertices _shared{0};
    ChunkSurface _surface;
};
}

ChunkSurface MakeChunkSurface(const TerrainField& field, const std::vector<float>& density, int chunk,
                              const TerrainStillness& stillness, int onlyLayer) {
    return Mesher(field, density, stillness)
        .Make(field.ChunkOrigin(chunk), field.numPointsPerAxis, onlyLayer);
}

int VisibleType(const TerrainField& field, Vector3 local) {
    constexpr int Around = 4; // samples along the edge of the cube to examine
    Vector3Int nearest = field.LocalToVoxel(local), most = field.textureSize;
    // Keeps the whole cube in the field, which needs at least 4 samples along each axis. Of 100
    // samples, the nearest being 99 gives a start of 96 instead of 98.
    Vector3Int first{std::clamp(nearest.x - 1, 0, most.x - Around),
                     std::clamp(nearest.y - 1, 0, most.y - Around),
                     std::clamp(nearest.z - 1, 0, most.z - Around)};
    int type = -1;
    // Triangles farther away than half a voxel don't count as being at the point.
    float closest = field.MeanVoxel() / 2;
    // The empty stillness lives until the end of this statement, as long as the Mesher that refers
    // to it.
    ChunkSurface surface = Mesher(field, field.density, {}).Make(first, Around, -1);
    for (size_t i = 0; i < surface.triangles.size(); ++i) {
        auto& corners = surface.triangles[i];
        for (size_t k = 0; k < corners.size(); k += 3) {
            Triangle triangle{surface.positions[corners[k]], surface.positions[corners[k + 1]],
                              surface.positions[corners[k + 2]]};
            float away = Distance(triangle.ClosestPoint(local), local);
            if (away < closest) closest = away, type = int(i);
        }
    }
    size_t sample = field.Index(nearest);
    // Without a triangle close by, a solid sample gives its own type, and air leaves the -1.
    return type < 0 && field.IsSolid(sample) ? field.types[sample] : type;
}
