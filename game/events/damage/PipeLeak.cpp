#include "game/events/damage/PipeLeak.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "game/events/damage/BurstPipe.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/tools/Bucket.h"

#include <algorithm>

COMPONENT_CLASS(PipeLeak) { FIELDS(pipe, leakEffects, patchObject, settlePollInterval); }

void PipeLeak::Awake() {
    Super::Awake();
    if (!pipe) pipe = gameObject.GetInParents<BurstPipe>(true);
    if (!pipe) LogError("[PipeLeak] '{}' has no BurstPipe above it", gameObject.name);
    if (!leakEffects) LogError("[PipeLeak] '{}' has no 'leakEffects'", gameObject.name);
    if (!patchObject) LogError("[PipeLeak] '{}' has no 'patchObject'", gameObject.name);
    if (leakEffects) leakEffects->SetActive(false);
    if (patchObject) patchObject->SetActive(false);
}

bool PipeLeak::CanInteract(PlayerItemHolder& holder) {
    return pipe && pipe->IsLeakOpen(*this) && pipe->Accepts(holder.CurrentItem());
}

Tips::Tip PipeLeak::WhyNot(const PlayerItemHolder& holder) const {
    if (!pipe || !pipe->IsLeaking()) return {};
    if (!pipe->IsLeakOpen(*this)) return {"Handbook_PipeBurst"}; // the others are still spraying
    if (pipe->Accepts(holder.CurrentItem())) return {"Tip_PourIntoLeak"};
    const auto* bucket = dynamic_cast<const Bucket*>(holder.CurrentItem());
    if (!bucket) return {"Handbook_PipeBurst"};
    bool holdsOther = bucket->LockedType() && bucket->LockedType() != pipe->RequiredResource();
    return {holdsOther ? "Tip_LeakWantsPlainTissue" : "Tip_LeakWantsMore"};
}

void PipeLeak::Interact(PlayerItemHolder&) { pipe->RequestPatch(*this); }

void PipeLeak::SetState(bool spraying, bool patched) {
    if (patchObject) patchObject->SetActive(patched);
    if (!leakEffects) return;
    if (spraying) {
        _settling.Stop();
        leakEffects->SetActive(true);
    }
    for (ParticleSystem* spray : leakEffects->GetAllInChildren<ParticleSystem>())
        spraying ? spray->Play(false) : spray->Stop(false);
    if (!spraying && leakEffects->IsActive() && !_settling.IsRunning()) _settling = StartRoutine(Settle());
}

// Water in the air still has to fall.
Routine PipeLeak::Settle() {
    auto isAlive = [](ParticleSystem* spray) { return spray->IsAlive(false); };
    while (std::ranges::any_of(leakEffects->GetAllInChildren<ParticleSystem>(), isAlive))
        co_await Seconds{settlePollInterval};
    leakEffects->SetActive(false);
}
