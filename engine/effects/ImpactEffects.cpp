#include "engine/effects/ImpactEffects.h"

#include "engine/effects/ImpactObject.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"

DESCRIBE_RECORD(ImpactEffect, effect, strikers, minSpeed, maxSpeed)
DESCRIBE_RECORD(ImpactMaterial, name, effects)

COMPONENT_CLASS(ImpactObject) { FIELDS(surface, minSpeed, minInterval); }
COMPONENT_CLASS(ImpactEffects) { FIELDS(usualSurface); }

namespace {
constexpr size_t MostAtOnce = 200; // nobody could tell more apart

struct Running {
    Ref<ImpactEffects> effects;
};
PeerLocal<Running> s_running;
}

// ---- ImpactObject

ImpactObject* ImpactObject::Of(const Collider* collider) {
    return collider ? collider->gameObject.GetInParents<ImpactObject>() : nullptr;
}

void ImpactObject::OnContactBegin(const Contact& contact) {
    if (contact.points.empty() || contact.relativeVelocity.Length() < minSpeed) return;
    // The peer that moves a body tells of its contacts; of two bodies, one does.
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

// ---- ImpactEffects

bool ImpactEffects::IsRunning() { return bool(s_running->effects); }

void ImpactEffects::Queue(Impact impact) {
    ImpactEffects* effects = s_running->effects.Get();
    if (effects && effects->_queue.size() < MostAtOnce) effects->_queue.push_back(std::move(impact));
}

void ImpactEffects::OnEnable() { s_running->effects = this; }

void ImpactEffects::OnDisable() {
    _queue.clear();
    if (s_running->effects == this) s_running->effects = nullptr;
}

void ImpactEffects::LateUpdate() {
    std::erase_if(_playing, [](Ref<GameObject>& effect) {
        if (!effect) return true;
        for (ParticleSystem* system : effect->GetAllInChildren<ParticleSystem>())
            if (system->IsAlive(false)) return false;
        Destroy(*effect);
        return true;
    });
    std::vector<Impact> queue = std::move(_queue);
    _queue.clear();
    for (const Impact& impact : queue) Play(impact);
}

void ImpactEffects::Play(const Impact& impact) {
    const ImpactMaterial* striking = impact.striking ? impact.striking->surface.get() : nullptr;
    std::shared_ptr<ImpactMaterial> struck = impact.struck ? impact.struck->surface : nullptr;
    if (!struck) struck = impact.surface;
    if (!struck && impact.collider) struck = SurfaceOf(*impact.collider);
    if (!struck) struck = usualSurface;
    Play(struck.get(), impact);
    if (striking != struck.get()) Play(striking, impact);
}

void ImpactEffects::Play(const ImpactMaterial* surface, const Impact& impact) {
    if (!surface) return;
    float speed = impact.velocity.Length();
    for (const ImpactEffect& each : surface->effects) {
        if (!each.effect || !(each.strikers & impact.striker)) continue;
        if (speed < each.minSpeed || speed >= each.maxSpeed || _playing.size() >= MostAtOnce) continue;
        _playing.push_back(Instantiate(*each.effect, impact.point, Quaternion::LookRotation(impact.normal)));
    }
}
