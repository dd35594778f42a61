#include "game/shell/PeeledChunk.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Rigidbody.h"
#include "game/shell/EggShellSync.h"

COMPONENT_CLASS(PeeledChunk) { PRIVATE_FIELDS(maxLifetime); }

void PeeledChunk::SetPeelData(int chunkId, Vector3 outward) {
    SERVER_ONLY();
    _chunkId = chunkId;
    _outward = outward;
}

void PeeledChunk::Init(GameObject& chunk, float force) {
    SERVER_ONLY();
    AttachChunk(chunk);
    if (auto* body = gameObject.Get<Rigidbody>())
        body->AddForce(_outward.Get() * force, ForceMode::VelocityChange);
    if (auto* collider = chunk.Get<MeshCollider>()) {
        // It comes out however tightly it sat between its neighbours.
        collider->friction = 0;
        collider->frictionCombine = Collider::Combine::Minimum;
        CallLater(chunk, 0.5f, [collider] { collider->frictionCombine = Collider::Combine::Maximum; });
    }
    NOT_BUILT("pieces of shell that come to rest as pickups");
    CallLater(gameObject, _maxLifetime, [this] { Destroy(gameObject); });
}

void PeeledChunk::AttachChunk(GameObject& chunk) {
    if (auto* collider = chunk.Get<MeshCollider>()) collider->SetConvex(true); // bodies are made of hulls
    chunk.transform.SetParent(&transform);
    chunk.SetLayer(gameObject.Layer());
}

void PeeledChunk::OnClientStart() {
    if (IsServer()) return;
    if (auto* shell = GameObject::Find<EggShellSync>()) shell->ClientPeel(*this);
}
