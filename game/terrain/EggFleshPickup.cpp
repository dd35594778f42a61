#include "game/terrain/EggFleshPickup.h"

#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/terrain/DugLayers.h"
#include "game/terrain/TerrainType.h"

#include <algorithm>

COMPONENT_CLASS(EggFleshPickup) { PRIVATE_FIELDS(fallbackVisualPrefab, visualScale, drainSettings); }

void EggFleshPickup::Awake() {
    Super::Awake();
    if (!_drainSettings) LogError("[EggFleshPickup] No Drain Settings assigned.");
    _drain = PickupDrain(_rb.Get(), _drainSettings);
}

void EggFleshPickup::SetData(Vector3 outward, float volume, int terrainTypeId) {
    _outward = outward;
    _volume = volume;
    _terrainTypeId = terrainTypeId;
}

void EggFleshPickup::Init(float speed) {
    SpawnVisual();
    ApplyForce(speed);
}

void EggFleshPickup::OnClientStart() {
    if (!IsServer()) SpawnVisual();
}

const GameObject* EggFleshPickup::ResolveVisualPrefab(int terrainTypeId) const {
    const TerrainType* type = DugLayers::Resolve(terrainTypeId);
    return type && type->fleshVisualPrefab ? type->fleshVisualPrefab.Get() : _fallbackVisualPrefab.Get();
}

void EggFleshPickup::SpawnVisual() {
    const GameObject* original = ResolveVisualPrefab(_terrainTypeId);
    if (_visualGO || !original) return;
    GameObject& visual = Instantiate(*original, &transform);
    visual.transform.SetLocalPose({}, {});
    visual.transform.SetLocalScale(Vector3::One() * VisualScaleFor(_volume));
    SetVisual(visual, false);
}

float EggFleshPickup::VisualScaleFor(float volume) const {
    return (volume > 0 ? Pow(volume, 1.0f / 3) : 1) * _visualScale;
}

float EggFleshPickup::ClearanceRadius(float volume, int terrainTypeId) const {
    const GameObject* original = ResolveVisualPrefab(terrainTypeId);
    if (!original) return 0;
    float radius = 0;
    for (MeshRenderer* renderer : original->GetAllInChildren<MeshRenderer>(true)) {
        if (!renderer->mesh) continue;
        Vector3 scale = Vector3::One();
        for (const Transform* at = &renderer->transform; at != &original->transform; at = at->Parent())
            scale = scale * at->LocalScale();
        Bounds bounds = renderer->mesh->GetBounds();
        Vector3 extents = bounds.Extents() * scale;
        radius = Max(radius, (bounds.Center() * scale).Length() + Max(extents.x, Max(extents.y, extents.z)));
    }
    return radius * VisualScaleFor(volume);
}

void EggFleshPickup::ConfigurePickup(ResourcePickup& pickup) {
    ResourcePickupManager* manager = ResourcePickupManager::Instance();
    pickup.Units = manager ? manager->VolumeToUnits(_volume) : std::max(1, RoundToInt(_volume));
    pickup.Scale = VisualScaleFor(_volume);
}

ResourceType EggFleshPickup::GetResourceType() const {
    const TerrainType* type = DugLayers::Resolve(_terrainTypeId);
    return type ? type->resourceType : ResourceType::EggTissue;
}
