#include "game/effects/NetworkImpactRelay.h"

#include "engine/effects/ImpactEffects.h"
#include "engine/effects/ImpactObject.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"

COMPONENT_CLASS(NetworkImpactRelay) {
    FIELDS(minIntervalBetweenSends, minRelativeVelocity, remoteHitLookupRadius);
    COMMAND(CmdRelayImpact);
    RPC(RpcPlayImpact);
}

void NetworkImpactRelay::Awake() {
    _impactObject = gameObject.Get<ImpactObject>();
    _body = gameObject.Get<Rigidbody>();
}

bool NetworkImpactRelay::IsPhysicsOwner() const { return _body && !_body->IsKinematic(); }

void NetworkImpactRelay::OnContactBegin(const Contact& contact) {
    if (!IsPhysicsOwner() || contact.points.empty()) return;
    if (contact.relativeVelocity.Length() < minRelativeVelocity || !IsDue(minIntervalBetweenSends)) return;
    const ContactPoint& at = contact.points[0];
    if (IsServer())
        Send<&NetworkImpactRelay::RpcPlayImpact>(at.point, at.normal, contact.relativeVelocity);
    else if (IsOwner())
        Send<&NetworkImpactRelay::CmdRelayImpact>(at.point, at.normal, contact.relativeVelocity);
}

bool NetworkImpactRelay::IsDue(float interval) {
    if (Time::Now() - _lastSendTime < double(interval)) return false;
    _lastSendTime = Time::Now();
    return true;
}

// A modified client can report thousands. Honest ones can arrive a little closer together than they were sent.
void NetworkImpactRelay::CmdRelayImpact(Vector3 point, Vector3 normal, Vector3 relativeVelocity) {
    if (!IsDue(minIntervalBetweenSends / 2)) return;
    Send<&NetworkImpactRelay::RpcPlayImpact>(point, normal, relativeVelocity);
}

// Heard when the body is seen to arrive. Its owner has heard it already, even if it has stuck there since.
void NetworkImpactRelay::RpcPlayImpact(Vector3 point, Vector3 normal, Vector3 relativeVelocity) {
    if (IsPhysicsOwner() || IsOwner() || !_impactObject) return;
    CallLater(gameObject, float(NetworkTransform::Lag), [=, this] {
        Collider* hit = FindHitCollider(point);
        ImpactEffects::Queue({.striking = _impactObject,
                              .struck = ImpactObject::Of(hit),
                              .collider = hit,
                              .point = point,
                              .normal = normal,
                              .velocity = -relativeVelocity});
    });
}

Collider* NetworkImpactRelay::FindHitCollider(Vector3 point) const {
    Collider* near[32];
    size_t count = Physics::OverlapSphere(point, remoteHitLookupRadius, near, ~0u, Physics::Triggers::Ignore);
    for (size_t i = 0; i < count; ++i)
        if (near[i]->gameObject.GetInParents<NetworkImpactRelay>(true) != this) return near[i];
    return nullptr;
}
