#include "game/effects/PooledEffectInstance.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(PooledEffectInstance) { FIELDS(manualLifetime); }

static constexpr float LifetimeWithoutParticles = 2;

void PooledEffectInstance::Init(std::function<void()> release) {
    _release = std::move(release);
    _autoLifetime = ComputeAutoLifetime();
    for (auto* particles : gameObject.GetAllInChildren<ParticleSystem>(true))
        particles->removesItself = false;
}

float PooledEffectInstance::ComputeAutoLifetime() const {
    float longest = 0;
    for (auto* particles : gameObject.GetAllInChildren<ParticleSystem>(true))
        longest = Max(longest, particles->lifetime.y + (particles->loop ? 0 : particles->duration));
    return longest > 0 ? longest : LifetimeWithoutParticles;
}

void PooledEffectInstance::BeginRelease() {
    _releasing.Stop();
    _releasing = StartRoutine(ReleaseAfter(manualLifetime > 0 ? manualLifetime : _autoLifetime));
}

Routine PooledEffectInstance::ReleaseAfter(float seconds) {
    co_await Seconds{seconds};
    _release();
}
