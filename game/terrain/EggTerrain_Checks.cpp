// What the developer console asks about the terrain. "GPU" is the field that the kernels made, "CPU" the rule for
// single points.
#include "engine/geometry/Mesh.h"
#include "engine/math/ForEachCell.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainSurface.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>
#include <map>

std::string EggTerrain::AuditChunkMeshes(int& mismatches) const {
    mismatches = 0;
    if (!_initialized) return "Terrain isn't initialised yet.";
    std::string lines;
    for (int i = 0; i < _field.ChunkCount(); ++i) {
        const EggTerrainChunk& chunk = *Chunks()[size_t(i)];
        size_t live = chunk.TriangleCount(), expected = _surface->Make(i).TriangleCount();
        if (live == expected) continue;
        ++mismatches;
        lines += fmt::format("  chunk {} ({}, {}, {}): live {} tris, density says {} | modified={}, "
                             "rendererOn={}, queuedRemesh={}, meshGen={}\n",
                             i, chunk.id.x, chunk.id.y, chunk.id.z, live, expected, chunk.modified,
                             chunk.RendererVisible(), _surface->IsComing(i), chunk.meshGeneration);
    }
    return lines;
}

std::string EggTerrain::DebugCompareTypes(int stride) const {
    if (!_typeRegistry || _typeRegistry->types.empty()) return "No type registry.";
    int step = std::max(stride, 1), sampled = 0, disagree = 0, types = _typeRegistry->TypeCount();
    std::vector<int> held(8), ruled(8);
    std::map<std::pair<int, int>, int> pairs;
    ForEachCell({}, _field.textureSize - Vector3Int{1, 1, 1}, step, [&](Vector3Int voxel) {
        size_t i = _field.Index(voxel);
        if (!_field.IsSolid(i)) return;
        Vector3 p = _field.VoxelToLocal(voxel);
        int field = _field.types[i];
        int rule = _typeRegistry->CPUTerrainType(_shape.Depth(p), _shape.Height(p), p, _shape);
        ++sampled, ++held[size_t(field)], ++ruled[size_t(rule)];
        if (field != rule) ++disagree, ++pairs[{field, rule}];
    });

    std::string text =
        fmt::format("[EggTerrain] GPU vs CPU types, every {} voxel(s): {} solid sampled, {} disagree.", step,
                    sampled, disagree);
    for (int id = 0; id < types; ++id) {
        auto& type = _typeRegistry->GetType(id);
        text += fmt::format("\n  {} {}: GPU {}, CPU {}", id, type ? type->name : "(empty)", held[size_t(id)],
                            ruled[size_t(id)]);
    }
    std::vector<std::pair<int, std::pair<int, int>>> often;
    for (auto [pair, count] : pairs) often.push_back({-count, pair});
    std::sort(often.begin(), often.end());
    for (size_t i = 0; i < std::min<size_t>(often.size(), 6); ++i)
        text += fmt::format("\n  GPU {} where CPU says {}: {}", often[i].second.first, often[i].second.second,
                            -often[i].first);
    for (int id = _typeRegistry->FirstVeinId(); id < types; ++id) {
        const TerrainType* vein = _typeRegistry->GetType(id).get();
        if (!vein) continue;
        static constexpr const char* Shapes[] = {"Sheets", "Tubes", "Blobs", "Clusters"};
        text += fmt::format(
            "\n  vein {} {}: paints as {} (packed id {}), shape {} ({}), depth {}-{}, "
            "minHeight {}, spacing {}, chance {}, pieces {}-{}, radius {}-{}, length {}, seed {}, "
            "freq {}, thickness {}",
            id, vein->name, vein->paintAs ? vein->paintAs->name : "itself", _typeRegistry->OutputTypeId(id),
            int(vein->veinShape), Shapes[size_t(vein->veinShape) & 3], vein->veinMinDepth, vein->veinMaxDepth,
            vein->veinMinHeight, vein->clusterSpacing, vein->clusterChance, vein->clusterPiecesMin,
            vein->clusterPiecesMax, vein->clusterRadiusMin, vein->clusterRadiusMax, vein->clusterLength,
            vein->veinSeed, vein->veinFrequency, vein->veinThickness);
    }
    return text;
}

EggTerrain::VirginDelta EggTerrain::VerifyVirginDelta() const {
    VirginDelta found{.total = int(_field.SampleCount())};
    for (size_t i = 0; i < _field.SampleCount(); ++i) {
        float delta = Abs(_field.density[i] - _field.virgin[i]);
        if (delta == 0) continue;
        Vector3Int voxel = _field.VoxelOf(i);
        ++found.differing;
        int cells = _numPointsPerAxis - 1;
        found.onBoundary += voxel.x % cells == 0 || voxel.y % cells == 0 || voxel.z % cells == 0;
        if (delta <= found.largest) continue;
        found.largest = delta;
        found.worst = voxel;
        found.worstNow = _field.density[i], found.worstVirgin = _field.virgin[i];
    }
    return found;
}

bool EggTerrain::BuildLayerDebugMesh(int chunk, int layer, Mesh& into) const {
    ChunkSurface surface = _surface->Make(chunk, layer);
    into.positions = std::move(surface.positions);
    into.normals = std::move(surface.normals);
    into.indices = std::move(surface.triangles[size_t(layer)]);
    into.subMeshes.clear();
    into.Changed();
    return !into.indices.empty();
}

void EggTerrain::SetDebugTerrainHidden(bool hidden) {
    if (_surface) _surface->SetForceRenderingOff(hidden);
}
