#include "game/effects/HitEffectsShow.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/effects/HitEffectsManager.h"

COMPONENT_CLASS(HitEffectsShow) { FIELDS(profile, every); }

void HitEffectsShow::Update() {
    HitEffectsManager* effects = HitEffectsManager::Instance();
    if (!profile || !effects || Time::Now() < _next) return;
    _next = Time::Now() + double(every);
    effects->PlayProfile(profile.get(), transform.Position(), transform.Forward());
    SoundFX::PlayAt(profile->sound, transform.Position());
}
