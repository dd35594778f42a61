/*
 * Builds the tunnels' earth when the scene starts, shows it in chunks and answers what is where.
 * Boxes and noise give the samples in the field, and the chunks' meshes and colliders are made
 * from those. Whatever changes samples has to mark the chunks around them dirty; Update then
 * rebuilds a few in a frame, so meshes can lag behind the field. Questions about the earth read
 * the field itself and don't wait for meshes. Until Awake has finished they find no earth.
 */
#include "game/tunnel/TunnelTerrain.h"

#include "engine/base/Latest.h"
#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/jobs/Kernel.h"
#include "engine/jobs/Workers.h"
#include "engine/math/ForEachCell.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/MeshRenderer.h"
#include "game/audio/HitSurfaceTag.h"
#include "game/terrain/ColliderBaker.h"
#include "game/terrain/EggFleshPickup.h"
#include "game/terrain/SimplexNoise3D.h"
#include "game/tunnel/TunnelFillVolume.h"
#include "game/tunnel/TunnelMesher.h"

#include <algorithm>
#include <limits>

COMPONENT_CLASS(TunnelTerrain) {
    PRIVATE_FIELDS(voxelSize, cellsPerChunk, maxChunkRebuildsPerFrame, types, fills, broadNoise,
                   broadNoiseScale, detailNoise, detailNoiseScale, layerNoise, layerNoiseScale,
                   digStrengthToRate, minSolidNeighbors, erodeIterations, erodePadding, maxDigStrength,
                   maxDigRadius, fleshPickupPrefab, minPickupVolume, maxPickupUnits, splitSpread, pickupSpeed,
                   spawnAim, saveId, depositSettings);
    COMMAND(CmdTunnelDig, AnyClient);
    RPC(RpcDig);
    COMMAND(CmdTunnelDislodge, AnyClient);
    RPC(RpcDepositCollected);
    RPC(RpcCarveShape);
    COMMAND(CmdRequestSnapshot, AnyClient);
    TARGET(TargetSnapshotPart);
    RPC(RpcSnapshotPart);
    RPC(RpcResetToVirgin);
}

void TunnelTerrain::Awake() {
    if (*s_instance)
        LogError("[TunnelTerrain] '{}' is a second tunnel, '{}' already exists", gameObject.name,
                 (*s_instance)->gameObject.name);
    else
        *s_instance = this;
    // An unusable tunnel stops here with _built still false, which the queries below check. The
    // steps after this depend on their order: the layout sizes the grid, the earth fills it,
    // deposits are placed in solid earth, and chunks are cut from the finished grid.
    if (!Validate()) return;
    _field.Layout(FillBounds(), _voxelSize);
    BuildVirgin();
    BuildDeposits();
    CreateChunks();
    // No budget here, so that all meshes and their colliders are requested before the tunnel
    // counts as built.
    RebuildDirty(0);
    _built = true;
}

void TunnelTerrain::OnDestroy() {
    // A second tunnel never took the slot, so it must not clear it for the first.
    if (*s_instance == this) *s_instance = nullptr;
}

void TunnelTerrain::Update() {
    if (!_awaitSnapshot.empty()) SendSnapshots();
    _deposits.Update();
    if (!_dirty.Empty()) RebuildDirty(_maxChunkRebuildsPerFrame);
}

// Logs what is wrong; false if the tunnel is unusable
bool TunnelTerrain::Validate() const {
    const std::string& name = gameObject.name;
    bool isFine = true;
    auto fail = [&](const std::string& reason) {
        LogError("[TunnelTerrain] {}", reason);
        isFine = false;
    };
    // The length is squared, so the tolerance is 1e-5. A scaled tunnel is logged but still built.
    if ((transform.WorldScale() - Vector3::One()).SqrLength() >= 1e-10f)
        LogError("[TunnelTerrain] '{}' is scaled", name);
    if (_types.empty()) fail(fmt::format("'{}' has no Types", name));
    // Type masks have eight bits and the sums of removed earth eight slots.
    if (_types.size() > 8) fail(fmt::format("'{}' has {} Types, max 8", name, _types.size()));
    for (size_t i = 0; i < _types.size(); ++i) {
        const TerrainType* type = _types[i].get();
        if (!type) {
            fail(fmt::format("'{}' has an empty slot at types[{}].", name, i));
            continue;
        }
        if (!type->material) LogError("[TunnelTerrain] Layer '{}' has no Material", type->name);
        if (!type->fleshVisualPrefab)
            LogError("[TunnelTerrain] Layer '{}' has no Flesh Visual Prefab", type->name);
    }
    if (_fills.empty()) fail(fmt::format("'{}' has no Fills", name));
    for (size_t i = 0; i < _fills.size(); ++i) {
        if (!_fills[i])
            fail(fmt::format("'{}' has an empty slot at fills[{}].", name, i));
        else if (!HasLayer(_fills[i]->type.get()))
            fail(fmt::format("Fill '{}' has a layer not in '{}''s Types", _fills[i]->gameObject.name, name));
    }
    if (_saveId.empty()) LogError("[TunnelTerrain] '{}' has no Save Id", name);
    if (!_fleshPickupPrefab) LogError("[TunnelTerrain] '{}' has no Flesh Pickup Prefab", name);
    return isFine;
}

// With room for what noise adds
Bounds TunnelTerrain::FillBounds() const {
    // Validate has made sure that there is at least one fill, so this is set after the loop.
    std::optional<Bounds> bounds;
    for (auto& fill : _fills) {
        for (int corner = 0; corner < 8; ++corner) {
            // The bits of the number pick the sides: corner 5, binary 101, is at +x, -y, +z.
            Vector3 side{corner & 1 ? 0.5f : -0.5f, corner & 2 ? 0.5f : -0.5f, corner & 4 ? 0.5f : -0.5f};
            Vector3 place = transform.ToLocalPoint(fill->transform.ToWorldPoint(fill->size * side));
            if (!bounds) bounds = Bounds{place, place};
            bounds->Encapsulate(place);
        }
    }
    bounds->Expand(2 * _voxelSize + _broadNoise + _detailNoise);
    return *bounds;
}

// The boxes, swollen by noise, which never hollows them
void TunnelTerrain::BuildVirgin() {
    struct Fill {
        Matrix4 toLocal;
        Vector3 size;
        uint8_t type;
    };
    std::vector<Fill> fills;
    // Has to name whatever the kernel below reads, since it is the key for the earth kept in
    // `latest`. A new setting that shapes the earth must be added here too. Floats are written
    // with enough digits to tell different values apart.
    std::string madeFrom = fmt::format("{} {} {}, {} {} {} {}, {} {} {} {} {} {}", _field.points.x,
                                       _field.points.y, _field.points.z, _field.origin.x, _field.origin.y,
                                       _field.origin.z, _voxelSize, _broadNoise, _broadNoiseScale,
                                       _detailNoise, _detailNoiseScale, _layerNoise, _layerNoiseScale);
    for (auto& fill : _fills) {
        // Goes from the tunnel's space through the world into the box's. IndexOf can't give -1
        // here, which would wrap to 255, because Validate refuses fills with foreign types.
        fills.push_back({fill->transform.LocalToWorld().Inverse() * transform.LocalToWorld(), fill->size,
                         uint8_t(IndexOf(fill->type.get()))});
        auto [toLocal, size, type] = fills.back();
        madeFrom += fmt::format(", {} {} {} {}", size.x, size.y, size.z, type);
        for (Vector4 column : toLocal.columns)
            madeFrom += fmt::format(" {} {} {} {}", column.x, column.y, column.z, column.w);
    }
    auto noise = [](Vector3 p, float amount, float scale, Vector3 offset) {
        return amount > 0 ? amount * SimplexNoise3D::Noise(p / scale + offset) : 0;
    };
    auto swell = [&](Vector3 p, float amount, float scale, Vector3 offset) { // 0 to the amount
        return (noise(p, amount, scale, offset) + amount) / 2;
    };
    struct Earth {
        std::vector<int8_t> density;
        std::vector<uint8_t> typeOf;
    };
    static Latest<Earth> latest;
    auto virgin = latest.Get(madeFrom, [&] {
        // Copied for their size. The kernel writes each sample at its own index and reads none of
        // the others, so their order doesn't matter.
        Earth earth{_field.density, _field.typeOf};
        RunKernel(
            [&](Vector3Int v) {
                Vector3 p = _field.PointLocal(v);
                float border = noise(p, _layerNoise, _layerNoiseScale, {71.3f, 19.7f, 43.1f});
                float nearest = std::numeric_limits<float>::max();
                // Two ways to a type: the last fill that holds the sample once its border is
                // shifted, or else the nearest one, so that swollen earth outside the boxes has a
                // type too. With distances -0.3 and 0.1 and a border of -0.2, both fills hold the
                // sample and the later one wins. The border moves types only, not the surface.
                int inside = -1, next = 0;
                for (const Fill& fill : fills) {
                    float distance = TunnelFillVolume::SignedDistance(fill.toLocal.Point(p), fill.size);
                    if (distance < nearest) nearest = distance, next = fill.type;
                    if (distance + border < 0) inside = fill.type;
                }
                size_t i = _field.Index(v);
                earth.typeOf[i] = uint8_t(inside >= 0 ? inside : next);
                // Taking away from the distance pushes the surface outward. A sample 0.03 m
                // outside with 0.1 m of swelling ends at -0.07 m; at a step of 0.15 m that is
                // -0.47 steps, stored as about -59.
                nearest -= swell(p, _broadNoise, _broadNoiseScale, {});
                nearest -= swell(p, _detailNoise, _detailNoiseScale, {37.9f, 83.1f, 11.4f});
                earth.density[i] =
                    _field.IsOnFace(v) ? TunnelField::Air : TunnelField::Quantize(nearest / _voxelSize);
            },
            {}, _field.points);
        return earth;
    });
    // Copies, so that digging changes this field and leaves the shared earth as it was built.
    _field.density = virgin->density, _field.typeOf = virgin->typeOf;
    _modified = false;
}

void TunnelTerrain::CreateChunks() {
    std::vector<std::shared_ptr<Material>> materials;
    for (auto& type : _types) materials.push_back(type->material);
    Vector3Int cells = _field.points - Vector3Int{1, 1, 1};
    // Rounds up: 40 cells in chunks of 16 make (40 + 15) / 16 = 3, the last one with 8 cells.
    auto count = [&](int cells) { return (cells + _cellsPerChunk - 1) / _cellsPerChunk; };
    _chunkCount = {count(cells.x), count(cells.y), count(cells.z)};
    // Chunks must be added x first, then y, then z, because MarkDirty works out their index that
    // way.
    ForEachCell({}, _chunkCount - Vector3Int{1, 1, 1}, [&](Vector3Int at) {
        GameObject& part =
            GameObject::Create(fmt::format("TunnelChunk ({},{},{})", at.x, at.y, at.z), &transform);
        part.transform.SetLocalPose({}, {});
        part.SetLayer(gameObject.Layer());
        HitSurfaceTag::Add(part, SurfaceType::Terrain);
        Chunk& chunk = _chunks.emplace_back();
        chunk.first = {at.x * _cellsPerChunk, at.y * _cellsPerChunk, at.z * _cellsPerChunk};
        // The last sample is also the next chunk's first, so neighbours meet without a gap.
        chunk.last = {std::min(chunk.first.x + _cellsPerChunk, cells.x),
                      std::min(chunk.first.y + _cellsPerChunk, cells.y),
                      std::min(chunk.first.z + _cellsPerChunk, cells.z)};
        chunk.collider = part.Add<MeshCollider>();
        chunk.renderer = part.Add<MeshRenderer>();
        // In the order of the types, as the mesh's submeshes are.
        chunk.renderer->materials = materials;
    });
    MarkAllDirty();
}

void TunnelTerrain::MarkAllDirty() {
    for (size_t i = 0; i < _chunks.size(); ++i) _dirty.Add(int(i));
}

// Normals depend on samples one step beyond a chunk's own cells.
void TunnelTerrain::MarkDirty(Vector3Int firstSample, Vector3Int lastSample) {
    auto chunkOf = [&](Vector3Int cell) {
        auto along = [&](int at, int count) { return std::clamp(at / _cellsPerChunk, 0, count - 1); };
        return Vector3Int{along(cell.x, _chunkCount.x), along(cell.y, _chunkCount.y),
                          along(cell.z, _chunkCount.z)};
    };
    // A cell uses its own corners and, for normals, one sample further on both sides. So sample 16
    // reaches cells 14 to 17, which at 16 cells a chunk dirties chunks 0 and 1.
    ForEachCell(chunkOf(firstSample - Vector3Int{2, 2, 2}), chunkOf(lastSample + Vector3Int{1, 1, 1}),
                [&](Vector3Int at) { _dirty.Add(at.x + _chunkCount.x * (at.y + _chunkCount.y * at.z)); });
}

void TunnelTerrain::RebuildDirty(int budget) {
    std::vector<Chunk*> chunks;
    for (int i : _dirty) {
        if (budget > 0 && int(chunks.size()) == budget) break;
        chunks.push_back(&_chunks[size_t(i)]);
        _dirty.Erase(i);
    }
    // The jobs only read the field and write one chunk each, so nothing may dig until they are
    // done. Renderers and colliders get their meshes afterwards, outside the jobs.
    ParallelFor(int(chunks.size()), [&](int i) {
        Chunk& chunk = *chunks[size_t(i)];
        chunk.mesh = MakeTunnelMesh(_field, chunk.first, chunk.last, _types.size());
    });
    for (Chunk* chunk : chunks) {
        chunk->mesh->name = chunk->renderer->gameObject.name;
        chunk->renderer->mesh = chunk->mesh;
        ColliderBaker::Bake(chunk->collider.Get(), chunk->mesh);
    }
}

// What is where

float TunnelTerrain::VoxelSize() const { return _voxelSize * transform.WorldScale().x; }

TerrainType* TunnelTerrain::TypeAt(Vector3 worldPoint) const {
    if (!_built) return nullptr;
    // The nearest sample answers, so dug air and points beyond the grid still give a type.
    return TypeByIndex(_field.typeOf[_field.Index(_field.NearestPoint(transform.ToLocalPoint(worldPoint)))]);
}

bool TunnelTerrain::IsSolidAt(Vector3 worldPoint) const {
    return _built && _field.SolidAt(transform.ToLocalPoint(worldPoint));
}

// Asks about the grid's box, not the earth in it: a place that has been dug out is still covered.
bool TunnelTerrain::Covers(Vector3 worldCentre, float radius) const {
    if (!_built) return false;
    Bounds grid{_field.origin, _field.PointLocal(_field.points - Vector3Int{1, 1, 1})};
    grid.Expand(radius);
    return grid.Contains(transform.ToLocalPoint(worldCentre));
}

std::vector<int> TunnelTerrain::CountLayers(Vector3 worldCentre, Vector3 worldAxis, float radius,
                                            float halfAngleDegrees) const {
    std::vector<int> counts(_types.size());
    if (!_built) return counts;
    Vector3 centre = transform.ToLocalPoint(worldCentre);
    Vector3 axis = transform.ToLocalVector(worldAxis).Normalized(), reach = Vector3::One() * radius;
    // Below 90 degrees the cosine stays positive, which the squared comparison below relies on.
    float cosine = Cos(Clamp(halfAngleDegrees, 0.0f, 89.0f) * DegToRad);
    auto [min, max] = _field.SamplesIn(centre - reach, centre + reach);
    ForEachCell(min, max, [&](Vector3Int v) {
        size_t i = _field.Index(v);
        if (_field.density[i] >= 0) return;
        Vector3 away = _field.PointLocal(v) - centre;
        float along = Dot(away, axis);
        // Squares save a root, but would also let in the cone behind, hence the check for along >=
        // 0. At a half angle of 60 degrees, a sample 1 m along and 1 m aside counts, as 1 >= 0.25
        // * 2. The radius limits the distance along the axis, so the cone ends flat.
        if (along >= 0 && along <= radius && along * along >= cosine * cosine * away.SqrLength())
            ++counts[_field.typeOf[i]];
    });
    return counts;
}

int TunnelTerrain::IndexOf(const TerrainType* type) const {
    auto found = std::find_if(_types.begin(), _types.end(), [&](auto& own) { return own.get() == type; });
    // Null gives -1 even if a slot is empty and would match it.
    return type && found != _types.end() ? int(found - _types.begin()) : -1;
}

TerrainType* TunnelTerrain::TypeByIndex(int index) const {
    return index >= 0 && index < int(_types.size()) ? _types[size_t(index)].get() : nullptr;
}

bool TunnelTerrain::IsTunnelResource(ResourceType resource) {
    const TunnelTerrain* tunnel = Instance();
    return tunnel && std::any_of(tunnel->_types.begin(), tunnel->_types.end(),
                                 [&](auto& type) { return type && type->resourceType == resource; });
}
