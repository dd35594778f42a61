#include "engine/effects/ImpactObject.h"

#include "engine/effects/ImpactEffects.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"

COMPONENT_CLASS(ImpactObject) { FIELDS(surface, minSpeed, minInterval); }

ImpactObject* ImpactObject::Of(const Collider* collider) {
    return collider ? collider->gameObject.GetInParents<ImpactObject>() : nullptr;
}

void ImpactObject::OnContactBegin(const Contact& contact) {
    if (contact.points.empty() || contact.relativeVelocity.Length() < minSpeed) return;
    // The peer that moves a body reports its contacts; of two bodies, only one does.
    const Rigidbody* body = contact.own.Body();
    if (!body || body->IsKinematic() || Time::Now() < _lastTime + minInterval) return;
    ImpactObject* struck = Of(&contact.other);
    if (struck && contact.other.Body() && !contact.other.Body()->IsKinematic() &&
        struck->InstanceId() < InstanceId())
        return;
    _lastTime = Time::Now();
    ImpactEffects::Queue({.striking = this,
                          .struck = struck,
                          .collider = const_cast<Collider&>(contact.other),
                          .point = contact.points[0].point,
                          .normal = contact.points[0].normal,
                          .velocity = -contact.relativeVelocity});
}
