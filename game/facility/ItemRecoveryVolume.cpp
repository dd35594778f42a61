#include "game/facility/ItemRecoveryVolume.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/facility/KillBox.h"
#include "game/player/items/HeldItem.h"
#include "game/save/SaveManager.h"

COMPONENT_CLASS(ItemRecoveryVolume) {}

void ItemRecoveryVolume::Awake() {
    _volume = gameObject.Get<Collider>();
    auto* mesh = gameObject.Get<MeshCollider>();
    if (!_volume || (mesh && !mesh->IsConvex())) {
        LogError("[ItemRecoveryVolume] '{}' needs a box, sphere, capsule or convex mesh collider",
                 gameObject.name);
        _volume = nullptr;
    }
    SaveManager::GroundItemsRestored().Add(this, [this] {
        if (IsActive()) RecoverItemsInside();
    });
}

void ItemRecoveryVolume::RecoverItemsInside() {
    if (!NetworkServer::IsActive() || !_volume || !_volume->IsEnabled()) return;
    KillBox* killBox = KillBox::Instance();
    if (!killBox) return LogError("[ItemRecoveryVolume] '{}': no KillBox to send items to", gameObject.name);
    int sent = 0;
    for (HeldItem* item : GameObject::FindAll<HeldItem>())
        if (item->IsFree() && item->SavePersisted() && IsInside(*item)) sent += killBox->RecoverItem(*item);
    if (sent > 0)
        LogInfo("[ItemRecoveryVolume] '{}': {} item(s) were inside on load, sent to the recovery point",
                gameObject.name, sent);
}

bool ItemRecoveryVolume::IsInside(const HeldItem& item) const {
    constexpr float MinPenetration = 0.01f;
    const auto* body = item.gameObject.Get<Rigidbody>();
    Vector3 centre = body ? body->CenterOfMass() : item.transform.Position();
    if ((_volume->ClosestPoint(centre) - centre).SqrLength() <= 1e-6f) return true;
    for (const Collider* collider : item.gameObject.GetAllInChildren<Collider>()) {
        if (!collider->IsEnabled() || collider->IsTrigger()) continue;
        const Transform &own = _volume->transform, &other = collider->transform;
        Vector3 direction;
        float depth;
        if (_volume->GetBounds().Intersects(collider->GetBounds()) &&
            Physics::ComputePenetration(*_volume, own.Position(), own.Rotation(), *collider, other.Position(),
                                        other.Rotation(), direction, depth) &&
            depth > MinPenetration)
            return true;
    }
    return false;
}
