#include "game/effects/HitEffectsManager.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Shapes.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/effects/PooledDecal.h"
#include "game/effects/PooledEffectInstance.h"

COMPONENT_CLASS(HitEffectsManager) {}

namespace {
constexpr float NoNormal = 1e-4f; // its squared length at most
}

void HitEffectsManager::Awake() {
    if (*s_instance) {
        LogWarning("[HitEffectsManager] duplicate instance on '{}'", gameObject.name);
        Destroy(*this);
    } else {
        *s_instance = this;
    }
}

void HitEffectsManager::OnDestroy() {
    if (Instance() == this) *s_instance = nullptr;
}

void HitEffectsManager::PlayProfile(const HitEffectProfile* profile, Vector3 point, Vector3 normal) {
    if (!profile) return;
    for (const Ref<GameObject>& effect : profile->particles) Play(effect.Get(), point, normal);
    for (const Ref<GameObject>& decal : profile->decals) PlayDecal(decal.Get(), point, normal);
}

GameObject* HitEffectsManager::Play(const GameObject* effect, Vector3 point, Vector3 normal) {
    if (!effect) return nullptr;
    GameObject* shown = Take<PooledEffectInstance>(_particlePools[effect->InstanceId()], *effect);
    if (!shown) return nullptr;
    shown->transform.SetPose(point,
                             normal.SqrLength() > NoNormal ? Quaternion::LookRotation(normal) : Quaternion());
    shown->Get<PooledEffectInstance>()->BeginRelease();
    if (auto* particles = shown->GetInChildren<ParticleSystem>(true)) {
        particles->Clear();
        particles->Play();
    }
    return shown;
}

GameObject* HitEffectsManager::PlayDecal(const GameObject* decal, Vector3 point, Vector3 normal) {
    if (!decal) return nullptr;
    if (normal.SqrLength() < NoNormal) normal = Vector3::Up();
    Pool& pool = _decalPools[decal->InstanceId()];
    EvictOldestIfOverCap(pool);
    GameObject* shown = Take<PooledDecal>(pool, *decal);
    if (!shown) return nullptr;
    shown->transform.SetPose(point, Quaternion::LookRotation(-normal));
    auto* placed = shown->Get<PooledDecal>();
    if (pool.mostPlaced == 0)
        pool.mostPlaced = size_t(placed->maxActive >= 1 ? placed->maxActive : FallbackDecalCap);
    placed->BeginFade();
    pool.placed.push_back(shown);
    return shown;
}

void HitEffectsManager::RemoveDecals(const Bounds& from) {
    for (auto& [id, pool] : _decalPools)
        std::erase_if(pool.placed, [&](const Ref<GameObject>& mark) {
            bool goes = mark && mark->IsActive() && from.Contains(mark->transform.Position());
            if (goes) mark->Get<PooledDecal>()->Release();
            return goes;
        });
}

void HitEffectsManager::EvictOldestIfOverCap(Pool& pool) {
    auto& placed = pool.placed;
    while (!placed.empty() && !(placed.front() && placed.front()->IsActive())) placed.pop_front();
    if (placed.empty() || placed.size() < pool.mostPlaced) return;
    placed.front()->Get<PooledDecal>()->ForceRelease();
    placed.pop_front();
}

// Returns an active one, and makes it if none is idle.
template <class T>
GameObject* HitEffectsManager::Take(Pool& pool, const GameObject& original) {
    if (pool.shown == MostShown) return nullptr;
    ++pool.shown;
    std::erase_if(pool.idle, [](const Ref<GameObject>& idle) { return !idle; });
    if (!pool.idle.empty()) {
        GameObject& taken = *pool.idle.back();
        pool.idle.pop_back();
        taken.SetActive(true);
        return &taken;
    }
    GameObject& made = Instantiate(original, &transform);
    T* pooled = made.Get<T>();
    if (!pooled) pooled = &made.Add<T>();
    pooled->Init([&pool, &made] {
        made.SetActive(false);
        --pool.shown;
        if (pool.idle.size() < MaxPoolSize)
            pool.idle.push_back(made);
        else
            Destroy(made);
    });
    made.SetActive(true);
    return &made;
}
