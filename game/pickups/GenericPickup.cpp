#include "game/pickups/GenericPickup.h"

#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "game/pickups/ResourcePickup.h"

COMPONENT_CLASS(GenericPickup) {
    FIELDS(resourceType, units, visual, minScale, maxScale, maxDepenetrationSpeed, drainSettings);
}

void GenericPickup::Awake() {
    Super::Awake();
    if (_rb) _rb->maxDepenetrationSpeed = maxDepenetrationSpeed;
    _drain = PickupDrain(_rb.Get(), drainSettings);
    if (!drainSettings) LogError("GenericPickup on '{}' has no Drain Settings.", gameObject.name);
    if (!visual) return LogError("GenericPickup on '{}' has no visual child.", gameObject.name);
    _visualRestScale = visual->transform.LocalScale();
    SetVisual(*visual);
}

GenericPickup* GenericPickup::ServerSpawn(const GameObject* original, Vector3 position, Quaternion rotation,
                                          Vector3 direction, float speed) {
    SERVER_ONLY(nullptr);
    if (!original) return nullptr;
    auto* pickup = Instantiate(*original, position, rotation).Get<GenericPickup>();
    if (!pickup) throw std::runtime_error("'" + original->name + "' is no generic pickup");
    pickup->_scale = Dice().Float(pickup->minScale, pickup->LargestScale());
    pickup->_outward = direction.SqrLength() > 1e-6f ? direction.Normalized() : Vector3::Up();
    pickup->ApplyScale();
    NetworkServer::Spawn(pickup->gameObject);
    pickup->ApplyForce(speed);
    return pickup;
}

void GenericPickup::OnClientStart() { ApplyScale(); }

void GenericPickup::ApplyScale() {
    if (visual) visual->transform.SetLocalScale(_visualRestScale * _scale);
}

int GenericPickup::GetSourceId() const { return int(Identity().AssetId()); }

void GenericPickup::ConfigurePickup(ResourcePickup& pickup) {
    pickup.Units = units;
    pickup.Scale = _scale;
}

float GenericPickup::TypicalVolume() const {
    if (!visual) return 0;
    float volume = 0;
    for (MeshRenderer* renderer : visual->GetAllInChildren<MeshRenderer>(true)) {
        if (!renderer->mesh) continue;
        Vector3 size = renderer->mesh->GetBounds().Size() * renderer->transform.WorldScale();
        volume += Abs(size.x * size.y * size.z);
    }
    float mean = (minScale + LargestScale()) / 2;
    return volume * mean * mean * mean;
}
