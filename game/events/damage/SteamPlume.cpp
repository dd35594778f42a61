#include "game/events/damage/SteamPlume.h"

#include "engine/base/Log.h"
#include "engine/effects/FogVolume.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(SteamPlume) { FIELDS(mask, growDuration, clearDuration, seedScale, growEase, clearEase); }

void SteamPlume::Awake() {
    if (!mask) {
        LogError("[SteamPlume] '{}' has no fog volume", gameObject.name);
        return SetEnabled(false);
    }
    _fullScale = mask->transform.LocalScale();
    _fullDensity = Max(mask->density, 1e-4f);
    Collapse();
}

void SteamPlume::Collapse() {
    _change.Cancel();
    mask->density = 0;
    mask->transform.SetLocalScale(_fullScale * seedScale);
    mask->gameObject.SetActive(false);
}

void SteamPlume::Change(Vector3 scale, float density, float seconds, Ease ease, std::function<void()> done) {
    _change.Cancel();
    _change = StartTween(gameObject, seconds,
                         [this, scale, density, oldScale = mask->transform.LocalScale(),
                          oldDensity = mask->density](float share) {
                             mask->transform.SetLocalScale(LerpUnclamped(oldScale, scale, share));
                             mask->density = LerpUnclamped(oldDensity, density, share);
                         },
                         {.ease = ease, .done = std::move(done)});
}

void SteamPlume::Play() {
    if (_playing || !mask) return;
    _playing = true;
    mask->gameObject.SetActive(true);
    Change(_fullScale, _fullDensity, growDuration, growEase);
}

void SteamPlume::Stop() {
    if (!_playing || !mask) return;
    _playing = false;
    Change(_fullScale * seedScale, 0, clearDuration, clearEase, [this] { Collapse(); });
}

void SteamPlume::StopImmediate() {
    _playing = false;
    if (mask) Collapse();
}
