/*
 * Finds or builds the object that stands for a pickup entry. What sourceId means depends on the
 * entry: a chunk for shell, otherwise a network template or a dug layer. Shell pieces are taken
 * from the shell or rebuilt from recorded cells, and the rest are copied from a visual. A null
 * result tells SpawnLocal to leave the pickup out.
 */
#include "engine/base/Log.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/MeshRenderer.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/IShellPieces.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/terrain/DugLayers.h"
#include "game/terrain/TerrainType.h"

namespace {
GameObject* PlaceShell(GameObject* chunk, const PickupEntry& entry) {
    // Null is passed through, so callers can hand over the result of a failed lookup directly.
    if (!chunk) return nullptr;
    chunk->transform.SetLocalScale(Vector3::One() * 1.01f); // as while it flies
    chunk->transform.SetPose(entry.position, entry.rotation);
    if (auto* collider = chunk->Get<MeshCollider>()) collider->SetConvex(true);
    return chunk;
}

// Gives the visual a box around its mesh if it has no collider of its own. Without a mesh the box
// keeps its default size.
void EnsureCollider(GameObject& visual) {
    if (visual.GetInChildren<Collider>(true)) return;
    auto& box = visual.Add<BoxCollider>();
    auto* renderer = visual.Get<MeshRenderer>();
    if (!renderer || !renderer->mesh) return;
    box.SetBox(renderer->mesh->GetBounds().Center(), renderer->mesh->GetBounds().Size());
}
}

GameObject* ResourcePickupManager::TakeShellChunk(int chunkId) const {
    auto* shell = GameObject::Find<IShellPieces>();
    return shell ? shell->TakePiece(chunkId) : nullptr;
}

GameObject* ResourcePickupManager::ReconstructShell(const PickupEntry& entry,
                                                    const PickupGeometry& geometry) const {
    auto* shell = GameObject::Find<IShellPieces>();
    if (!shell) return nullptr;
    GameObject* chunk = shell->BuildPiece(entry.sourceId, geometry);
    // A failed rebuild does not fall back to the shell's own chunk, so the piece is lost and the
    // log says so.
    if (!chunk)
        LogError("[ResourcePickupManager] recorded geometry for shell chunk {} could not be rebuilt",
                 entry.sourceId);
    return PlaceShell(chunk, entry);
}

GameObject* ResourcePickupManager::ReconstructVisual(const PickupEntry& entry) const {
    if (entry.type == ResourceType::EggShell) {
        GameObject* chunk = TakeShellChunk(entry.sourceId);
        if (!chunk)
            LogError("[ResourcePickupManager] no replayed peel and no peelable chunk for shell chunk {}",
                     entry.sourceId);
        return PlaceShell(chunk, entry);
    }

    // Template ids are unsigned but travel in an int. An id of 3000000000 is stored as
    // -1294967296, and the cast restores it.
    GameObject* generic = NetworkTemplates::Find(uint32_t(entry.sourceId));
    auto* original = generic ? generic->Get<GenericPickup>() : nullptr;
    // There is no fallback to flesh here, because sourceId has turned out to name a template and
    // not a layer.
    if (original && !original->visual) {
        LogError("[ResourcePickupManager] '{}' has no visual child, its pickup is not restored",
                 generic->name);
        return nullptr;
    }
    const GameObject* source = original ? original->visual.Get() : FleshVisual(entry);
    if (!source) {
        LogWarning("[ResourcePickupManager] {} has no visual template",
                   TypeOf<ResourceType>().Names()[size_t(entry.type)]);
        return nullptr;
    }
    GameObject& visual = Instantiate(*source, entry.position, entry.rotation);
    // The entry's scale multiplies the template's own. A template at 0.5 with an entry scale of
    // 1.2 ends at 0.6.
    visual.transform.SetLocalScale(source->transform.LocalScale() * entry.scale);
    EnsureCollider(visual);
    return &visual;
}

// The layer's own visual wins. Otherwise the first template listed for the type is used, and null
// means that there is neither.
const GameObject* ResourcePickupManager::FleshVisual(const PickupEntry& entry) const {
    const TerrainType* layer = DugLayers::Resolve(entry.sourceId);
    if (layer && layer->fleshVisualPrefab) return layer->fleshVisualPrefab.Get();
    for (const PickupVisual& each : visualTemplates)
        if (each.type == entry.type) return each.visual.Get();
    return nullptr;
}
