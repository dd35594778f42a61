#include "game/player/items/HeldItemRider.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "game/player/items/HeldItem.h"

COMPONENT_CLASS(HeldItemRider) { FIELDS(item, followTarget, lockPickupWhileRiding, matchTargetVisibility); }

void HeldItemRider::Awake() {
    if (!item) LogError("HeldItemRider '{}': item not assigned.", gameObject.name);
    if (!followTarget) LogError("HeldItemRider '{}': followTarget not assigned.", gameObject.name);
    if (followTarget) {
        const Transform& target = followTarget->transform;
        _place = target.ToLocalPoint(transform.Position());
        _rotation = target.Rotation().Inverse() * transform.Rotation();
    }
    if (item)
        for (Renderer* renderer : item->gameObject.GetAllInChildren<Renderer>(true))
            _renderers.push_back(renderer);
}

void HeldItemRider::OnServerStart() {
    if (item && lockPickupWhileRiding) item->PickupLocked = true;
}

void HeldItemRider::LateUpdate() {
    if (_released || !followTarget) return;
    if (matchTargetVisibility) Show(followTarget->IsActive());
    if (!IsServer()) return;
    const Transform& target = followTarget->transform;
    transform.SetPosition(target.ToWorldPoint(_place));
    transform.SetRotation(target.Rotation() * _rotation);
}

void HeldItemRider::Release() {
    SERVER_ONLY();
    if (_released) return;
    _released = true;
    if (item && lockPickupWhileRiding) item->PickupLocked = false;
}

void HeldItemRider::OnReleasedChanged() {
    if (_released) Show(true);
}

void HeldItemRider::Show(bool shown) const {
    for (const Ref<Renderer>& renderer : _renderers)
        if (renderer) renderer->SetEnabled(shown);
}
