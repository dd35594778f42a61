#include "game/audio/WorldAudioDucker.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>

COMPONENT_CLASS(WorldAudioDucker) {
    FIELDS(_mixer, _volumeParam, _cutoffParam, _highpassParam, _openCutoffHz, _fullMuffleCutoffHz,
           _openHighpassHz, _fullThinCutoffHz);
}

void WorldAudioDucker::Awake() {
    if (WorldAudioDucker* other = Instance()) {
        LogError("[WorldAudioDucker] duplicate, '{}' already active, disabling '{}'", other->gameObject.name,
                 gameObject.name);
        return SetEnabled(false);
    }
    *s_instance = this;
    if (!_mixer) LogError("[WorldAudioDucker] no mixer assigned");
    OpenFully();
}

void WorldAudioDucker::OnDestroy() {
    if (!Instance()) OpenFully(); // otherwise another one controls the mix
}

void WorldAudioDucker::Duck(const Component& owner, float volume, float muffle, float thin,
                            float fadeSeconds) {
    auto claim =
        std::find_if(_claims.begin(), _claims.end(), [&](const Claim& each) { return each.owner == &owner; });
    if (claim == _claims.end()) claim = _claims.insert(claim, {&owner, {}});
    claim->levels = {Clamp01(volume), Clamp01(muffle), Clamp01(thin)};
    Recalculate(fadeSeconds);
}

void WorldAudioDucker::Release(const Component& owner, float fadeSeconds) {
    if (std::erase_if(_claims, [&](const Claim& each) { return each.owner == &owner; }))
        Recalculate(fadeSeconds);
}

void WorldAudioDucker::Recalculate(float fadeSeconds) {
    _fadeSeconds = Max(fadeSeconds, 0);
    _target = {};
    for (const Claim& claim : _claims) {
        _target.volume = Min(_target.volume, claim.levels.volume);
        _target.muffle = Max(_target.muffle, claim.levels.muffle);
        _target.thin = Max(_target.thin, claim.levels.thin);
    }
}

void WorldAudioDucker::Update() {
    if (_now == _target) return;
    float step = _fadeSeconds <= 0 ? 1 : Time::UnscaledDelta() / _fadeSeconds;
    _now.volume = MoveTowards(_now.volume, _target.volume, step);
    _now.muffle = MoveTowards(_now.muffle, _target.muffle, step);
    _now.thin = MoveTowards(_now.thin, _target.thin, step);
    Apply();
}

void WorldAudioDucker::OpenFully() {
    _claims.clear();
    _now = _target = {};
    Apply();
}

void WorldAudioDucker::Apply() {
    // Pitch is heard by its ratio, so cutoffs move by ratios.
    auto between = [](float open, float full, float share) { return open * Pow(full / open, share); };
    Write(_volumeParam, 20 * Log(Max(_now.volume, 1e-4f)) / Log(10));
    Write(_cutoffParam, between(Max(_openCutoffHz, 1), Max(_fullMuffleCutoffHz, 1), _now.muffle));
    Write(_highpassParam, between(Max(_openHighpassHz, 1), Max(_fullThinCutoffHz, 1), _now.thin));
}

void WorldAudioDucker::Write(const std::string& parameter, float value) {
    if (!_mixer || parameter.empty() || _mixer->Set(parameter, value) ||
        std::exchange(_warnedMissingParam, true))
        return;
    LogError("[WorldAudioDucker] '{}' is not an exposed parameter on '{}'", parameter, _mixer->name);
}
