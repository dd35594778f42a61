#include "game/audio/AmbianceManager.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>

COMPONENT_CLASS(AmbianceManager) { FIELDS(backgroundCrossfadeDuration, firstPlayClipOffset); }

static StartUp s_makeManager(StartUp::HiddenObjects, "AmbianceManager", [] {
    GameObject& object = GameObject::Create("[AmbianceManager]");
    object.Persist();
    object.Add<AmbianceManager>();
});

void AmbianceManager::Layer::Move(float step) {
    fade = Clamp01(fade + step);
    handle.SetVolume(volume * fade);
}

void AmbianceManager::Layer::Stop(float fadeOut) {
    handle.Stop(fadeOut);
    *this = {};
}

void AmbianceManager::OnDestroy() {
    for (Layer* layer : {&_background, &_previousBackground, &_foreground}) layer->Stop();
}

void AmbianceManager::Update() {
    AmbianceZone* zone = AmbianceZone::ActiveZone();
    SwitchProfile(zone ? zone->profile : nullptr);
    if (_profile && _profile->backgroundLoop && !_background.handle.IsValid()) StartBackground();
    float step = backgroundCrossfadeDuration > 0 ? Time::UnscaledDelta() / backgroundCrossfadeDuration : 1;
    _background.Move(step);
    _previousBackground.Move(-step);
    if (_previousBackground.fade <= 0) _previousBackground.Stop();
    UpdateForeground();
}

void AmbianceManager::SwitchProfile(std::shared_ptr<AmbianceProfile> profile) {
    if (profile == _profile) return;
    if (_background.handle.IsValid()) {
        _previousBackground.Stop(0.2f);
        _previousBackground = std::exchange(_background, {});
    }
    _profile = std::move(profile);
    if (_foreground.handle.IsPlaying())
        _foregroundLeaves = true;
    else
        ScheduleForeground();
}

// Once its clips are loaded.
void AmbianceManager::StartBackground() {
    const SoundDefinition& loop = *_profile->backgroundLoop;
    for (auto& clip : loop.clips) {
        if (!clip || clip->isStreamed || clip->State() == AudioClip::DataState::Loaded) continue;
        if (clip->State() == AudioClip::DataState::Unloaded) clip->LoadData();
        if (clip->State() != AudioClip::DataState::Loaded) return;
    }
    bool isFirst = !std::exchange(_hasPlayedBackground, true);
    _background.handle = SoundFX::PlayLoop(_profile->backgroundLoop, 1, isFirst ? firstPlayClipOffset : 0);
    _background.handle.SetBypassReverbZones(true);
    _background.volume = loop.volume * _profile->backgroundVolume;
    _background.fade = isFirst ? 1 : 0;
}

void AmbianceManager::UpdateForeground() {
    if (_foreground.handle.IsPlaying()) {
        float seconds = !_profile           ? 1
                        : _foregroundLeaves ? _profile->foregroundFadeOut
                                            : _profile->foregroundFadeIn;
        float step = Time::UnscaledDelta() / Max(seconds, 0.001f);
        _foreground.Move(_foregroundLeaves ? -step : step);
        if (!_foregroundLeaves || _foreground.fade > 0) return;
    }
    if (_foreground.handle.voiceIndex != 0) { // it has just ended
        _foreground.Stop();
        _foregroundLeaves = false;
        ScheduleForeground();
    }
    if (_profile && Time::Unscaled() >= _nextForegroundAt) StartForeground();
}

void AmbianceManager::StartForeground() {
    float offset = _hasPlayedForeground ? 0 : firstPlayClipOffset;
    if (_profile->foregrounds)
        _foreground.handle = SoundFX::PlayOneShotWithHandle(_profile->foregrounds, 1, offset);
    if (!_foreground.handle.IsPlaying()) return ScheduleForeground();
    _foreground.handle.SetBypassReverbZones(true);
    _foreground.volume = _profile->foregrounds->volume * _profile->foregroundVolume;
    _foreground.fade = std::exchange(_hasPlayedForeground, true) ? 0 : 1;
    _foreground.Move(0);
}

void AmbianceManager::ScheduleForeground() {
    Vector2 range = _profile ? _profile->foregroundIntervalRange : Vector2(8, 20);
    _nextForegroundAt = Time::Unscaled() + double(Dice().Float(range.x, range.y));
}
