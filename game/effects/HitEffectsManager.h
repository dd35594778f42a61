// Shows strikes on this peer: particles that fly off, marks that stay for a while. There is one per scene. Everything
// it shows comes from pools, one for each template.
//
//     if (HitEffectsManager* effects = HitEffectsManager::Instance())
//         effects->PlayProfile(profile, hit.point, hit.normal);
//
// The caller plays the profile's sound.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"
#include "game/effects/HitEffectProfile.h"

#include <deque>

struct Bounds;

class HitEffectsManager : public Component, public Singleton<HitEffectsManager> {
    COMPONENT(HitEffectsManager, Component);

public:
    static constexpr size_t MaxPoolSize = 32; // idle ones that a pool keeps
    static constexpr size_t MostShown = 200;  // at once, of one template; any more are refused
    static constexpr int FallbackDecalCap = 30;

    void PlayProfile(const HitEffectProfile* profile, Vector3 point, Vector3 normal);
    // These return null without a template, or when too many are already shown.
    GameObject* Play(const GameObject* effect, Vector3 point, Vector3 normal);
    GameObject* PlayDecal(const GameObject* decal, Vector3 point, Vector3 normal);
    void RemoveDecals(const Bounds& from); // because what they were on is gone

protected:
    void Awake() override;
    void OnDestroy() override;

private:
    struct Pool {
        std::vector<Ref<GameObject>> idle;
        std::deque<Ref<GameObject>> placed; // decals, the oldest first
        size_t mostPlaced = 0, shown = 0;
    };
    template <class T>
    GameObject* Take(Pool& pool, const GameObject& original);
    void EvictOldestIfOverCap(Pool& pool);

    OrderedMap<int, Pool> _particlePools, _decalPools; // by the template's instance id
};
