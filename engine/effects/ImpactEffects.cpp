#include "engine/effects/ImpactEffects.h"

#include "engine/effects/ImpactObject.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"

DESCRIBE_RECORD(ImpactEffect, effect, strikers, minSpeed, maxSpeed)
DESCRIBE_RECORD(ImpactMaterial, name, soft, effects)

COMPONENT_CLASS(ImpactEffects) { FIELDS(usualSurface); }

namespace {
constexpr size_t MostAtOnce = 200; // nobody could tell more of them apart

struct Running {
    Ref<ImpactEffects> effects;
};
PeerLocal<Running> s_running;
}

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
    if (!striking || !striking->soft) Play(struck.get(), impact);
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
