/*
 * Gathers the triangles of a scene's standing colliders, adds the volumes of its navigation areas
 * and makes the mesh from both. Build then gives the mesh to the current peer, shuts the doorways
 * that are shut at that moment and notes this surface as the current one. By that note OnDestroy
 * knows whether the mesh in use is still its own.
 */
#include "engine/navigation/NavigationSurface.h"

#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/navigation/Navigation.h"
#include "engine/navigation/NavigationArea.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"

DESCRIBE_RECORD(NavigationSettings, agentRadius, agentHeight, stepHeight, maxSlope, cellSize, cellHeight,
                reach)
COMPONENT_CLASS(NavigationSurface) { FIELDS(settings, ignoredLayers); }

namespace {

PeerLocal<Ref<NavigationSurface>> s_current; // the next scene's starts before the last one's ends

void AddBox(NavigationGeometry& geometry, const BoxCollider& box) {
    // Taken before the corners are added, since the indices below count from it.
    uint32_t first = uint32_t(geometry.vertices.size());
    Vector3 center = box.Center(), half = box.Size() * 0.5f;
    // Each bit of i picks a side: 1 for x, 2 for y, 4 for z. Corner 6 is thus low in x and high in
    // y and z.
    for (int i = 0; i < 8; ++i)
        geometry.vertices.push_back(box.transform.ToWorldPoint(
            center + Vector3(i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z)));
    // The order within each triangle makes it face outwards. The top, starting with 2, 6, 7, faces
    // up, and only such triangles can become ground.
    for (uint32_t corner : {2, 6, 7, 2, 7, 3, 0, 1, 5, 0, 5, 4, 0, 4, 6, 0, 6, 2,
                            1, 3, 7, 1, 7, 5, 0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6})
        geometry.triangles.push_back(first + corner);
}

// Anything below its top isn't ground, even if there is room to stand.
void FillBox(NavigationGeometry& geometry, const BoxCollider& box) {
    constexpr float Top = 0.1f;
    Vector3 half = box.Size() * 0.5f, up = box.transform.ToWorldVector(Vector3(0, box.Size().y, 0));
    // Leaves out boxes that are flat, upside down or tilted, because a volume has to stand
    // upright. A box 1 m high gets a volume of 0.9 m, which ends below the top so that agents can
    // still walk up there.
    if (up.y < 2 * Top || up.Flat().Length() > 0.01f) return;
    NavigationVolume inside;
    inside.area = NavigationVolume::NoGround;
    inside.height = up.y - Top;
    Vector3 corners[] = {{-half.x, -half.y, -half.z},
                         {-half.x, -half.y, half.z},
                         {half.x, -half.y, half.z},
                         {half.x, -half.y, -half.z}};
    for (int i = 0; i < 4; ++i) inside.corners[i] = box.transform.ToWorldPoint(box.Center() + corners[i]);
    geometry.volumes.push_back(inside);
}

void AddMesh(NavigationGeometry& geometry, const Mesh& mesh, const Transform& transform) {
    uint32_t first = uint32_t(geometry.vertices.size());
    for (Vector3 position : mesh.positions) geometry.vertices.push_back(transform.ToWorldPoint(position));
    for (uint32_t index : mesh.indices) geometry.triangles.push_back(first + index);
}
}

NavigationGeometry NavigationSurface::Gather(uint32_t layers) {
    NavigationGeometry geometry;
    for (Collider* collider : GameObject::FindAll<Collider>()) {
        // Colliders with a body can move and triggers don't stop anybody, so neither shapes the
        // ground.
        bool stands = collider->IsActive() && !collider->IsTrigger() && !collider->Body();
        if (!stands || !(layers >> collider->gameObject.Layer() & 1)) continue;
        if (auto* box = dynamic_cast<BoxCollider*>(collider)) AddBox(geometry, *box), FillBox(geometry, *box);
        if (auto* mesh = dynamic_cast<MeshCollider*>(collider); mesh && mesh->GetMesh())
            AddMesh(geometry, *mesh->GetMesh(), mesh->transform);
    }
    return geometry;
}

void NavigationSurface::Build() {
    uint32_t layers = Layers::All;
    // Names without a layer are skipped. Ignoring layer 3 clears bit 3 of the mask.
    for (const std::string& name : ignoredLayers)
        if (int layer = Layers::Number(name); layer >= 0) layers &= ~(1u << layer);
    NavigationGeometry geometry = Gather(layers);
    auto areas = GameObject::FindAll<NavigationArea>();
    for (const NavigationArea* area : areas) geometry.volumes.push_back(area->Volume());
    auto mesh = NavigationMesh::Build(geometry, settings);
    // The build goes on with a null mesh, so the previous scene's mesh is removed all the same.
    if (!mesh) LogWarning("[NavigationSurface] nobody can walk in the scene of '{}'", gameObject.name);
    Navigation::SetMesh(std::move(mesh));
    // The new copy starts with every way open, and an area calls SetPassable only when its state
    // changes. A door that was already shut would otherwise stay passable.
    for (const NavigationArea* area : areas)
        if (area->IsShut()) Navigation::SetPassable(area->Volume(), false);
    *s_current = this;
}

void NavigationSurface::OnDestroy() {
    // If another surface has built its mesh in the meantime, that mesh stays in use.
    if (!*s_current || *s_current == this) Navigation::SetMesh(nullptr);
}
