/*
 * Turns the triangles of one piece of flesh into a mesh that can be drawn and touched, and puts it
 * on the chunk's object. Make does the heavy part without touching the chunk: it joins the
 * triangles of each type into submeshes and cooks the collision shape. SetMesh then swaps the
 * result in, updates materials and collider, and tells listeners. The list of types ties submeshes
 * to materials, so both have to stay in the same order. The remaining methods control whether and
 * how the renderer shows the chunk.
 */
#include "game/terrain/EggTerrainChunk.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/shapes/MeshShape.h"
#include "engine/render/MeshRenderer.h"
#include "game/terrain/ColliderBaker.h"

#include <algorithm>

static constexpr uint32_t SeenLayer = 1 << 3;
static PeerLocal<Event<EggTerrainChunk&>> s_meshBuilt;

// Starts with an empty mesh rather than null, since GetMesh dereferences it, and with type 0, so
// that there is a submesh type from the beginning.
EggTerrainChunk::EggTerrainChunk(Vector3Int id, Vector3 centre, Vector3 size, GameObject& object)
    : id(id), centre(centre), size(size), _renderer(object.Add<MeshRenderer>()),
      _collider(object.Add<MeshCollider>()), _mesh{std::make_shared<Mesh>(), {0}, nullptr} {
    SetSeen(true);
}

Event<EggTerrainChunk&>& EggTerrainChunk::MeshBuilt() { return *s_meshBuilt; }

void EggTerrainChunk::SetMaterials(std::vector<std::shared_ptr<Material>> materials) {
    _allMaterials = std::move(materials);
    ApplySubmeshMaterials();
}

void EggTerrainChunk::ApplySubmeshMaterials() {
    _renderer->materials.clear();
    // One entry per submesh, in the same order. A type without a material gets null instead of
    // being skipped, which would shift the materials after it. A negative type becomes a huge
    // size_t and also gets null.
    for (int type : _mesh.types)
        _renderer->materials.push_back(size_t(type) < _allMaterials.size() ? _allMaterials[size_t(type)]
                                                                           : nullptr);
}

ChunkMesh ChunkMesh::Make(ChunkSurface surface, bool useFlatShading) {
    ChunkMesh made{std::make_shared<Mesh>(), {}, nullptr};
    Mesh& mesh = *made.mesh;
    mesh.name = "EggChunk";
    for (size_t type = 0; type < surface.triangles.size(); ++type) {
        auto& part = surface.triangles[type];
        // Types without triangles get no submesh. If type 0 has 6 indices and type 3 has 9, types
        // becomes {0, 3} and the submeshes start at 0 and 6.
        if (part.empty()) continue;
        made.types.push_back(int(type));
        mesh.subMeshes.push_back({uint32_t(mesh.indices.size()), uint32_t(part.size())});
        mesh.indices.insert(mesh.indices.end(), part.begin(), part.end());
    }
    if (made.types.empty()) made.types = {0}, mesh.subMeshes.push_back({});

    // With flat shading this looks vertices up through mesh.indices, so all calls have to come
    // before the indices are renumbered below.
    auto takeVertices = [&](auto& to, const auto& from, auto convert) {
        if (useFlatShading) // every triangle has its own corners
            for (uint32_t index : mesh.indices) to.push_back(convert(from[index]));
        else
            for (const auto& value : from) to.push_back(convert(value));
    };
    auto same = [](Vector3 value) { return value; };
    takeVertices(mesh.positions, surface.positions, same);
    takeVertices(mesh.normals, surface.normals, same);
    // The last component holds motion, the opposite of stillness: 0.75 still is stored as 0.25.
    takeVertices(mesh.uv[0], surface.stillness, [](float still) { return Vector4(0, 0, 0, 1 - still); });
    if (useFlatShading) {
        // Each corner now has its own vertex, in index order, so the indices simply count up. The
        // submesh ranges stay valid because the number of indices is the same.
        for (size_t i = 0; i < mesh.indices.size(); ++i) mesh.indices[i] = uint32_t(i);
        mesh.RecalculateNormals();
    }
    mesh.Changed();
    // Cooking here keeps that work on the calling thread. An empty mesh has no shape to cook, so
    // cooked stays null.
    if (!mesh.positions.empty()) made.cooked = MeshShape::Cook(made.mesh, false);
    return made;
}

void EggTerrainChunk::SetMesh(ChunkMesh mesh) {
    // Compared before the move below replaces the old types. Most of the time a new mesh can then
    // keep its material list.
    bool samePart = mesh.types == _mesh.types;
    _mesh = std::move(mesh);
    _renderer->mesh = _mesh.mesh;
    if (!samePart) ApplySubmeshMaterials();
    ColliderBaker::Bake(_collider.Get(), _mesh.mesh);
    // Raised last, so listeners find the new mesh, materials and types in place.
    MeshBuilt().Raise(*this);
}

bool EggTerrainChunk::HasVertices() const { return !GetMesh().positions.empty(); }
size_t EggTerrainChunk::TriangleCount() const { return GetMesh().indices.size() / 3; }

bool EggTerrainChunk::RendererEnabled() const { return _renderer && _renderer->IsEnabled(); }
bool EggTerrainChunk::RendererVisible() const { return RendererEnabled() && !_renderer->forcedOff; }
void EggTerrainChunk::SetRendererEnabled(bool enabled) {
    if (_renderer && _renderer->IsEnabled() != enabled) _renderer->SetEnabled(enabled);
}
void EggTerrainChunk::SetForceRenderingOff(bool off) {
    if (_renderer) _renderer->forcedOff = off;
}
void EggTerrainChunk::SetCastShadows(bool cast) {
    if (_renderer) _renderer->castShadows = cast;
}
// Compares the whole mask, so a renderer with further layers set doesn't count as seen.
bool EggTerrainChunk::IsSeen() const { return _renderer && _renderer->renderingLayers == SeenLayer; }
void EggTerrainChunk::SetSeen(bool seen) {
    if (_renderer) _renderer->renderingLayers = seen ? SeenLayer : UnseenLayer;
}
