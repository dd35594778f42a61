#include "game/audio/BotMotorLoop.h"

#include "engine/audio/AudioListener.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(BotMotorLoop) {
    FIELDS(loop, source, pitchRange, volumeRange, pitchCurve, smoothing, fadeDuration, silenceThreshold,
           wakeThreshold, audibleRangePadding);
}

void BotMotorLoop::Awake() {
    if (!loop) LogError("[BotMotorLoop] '{}' has no sound definition assigned", gameObject.name);
    if (silenceThreshold >= wakeThreshold)
        LogError("[BotMotorLoop] '{}' has wakeThreshold ({}) at or below silenceThreshold ({})",
                 gameObject.name, wakeThreshold, silenceThreshold);
}

Transform& BotMotorLoop::Source() const { return source ? source->transform : transform; }

void BotMotorLoop::Drive(float activity, bool mayPlay) {
    float target = mayPlay ? Clamp01(activity) : 0;
    _activity =
        smoothing > 0 ? SmoothDamp(_activity, target, _activityVelocity, smoothing, Time::Delta()) : target;
    bool isLoudEnough = _running ? _activity > silenceThreshold : _activity >= wakeThreshold;
    if (mayPlay && isLoudEnough && IsInEarshot())
        Sounding();
    else
        Stop(fadeDuration);
}

bool BotMotorLoop::IsInEarshot() const {
    float range = (loop ? loop->maxDistance : 0) + audibleRangePadding;
    return SoundFX::IsListenerInRange(Source().Position(), range);
}

void BotMotorLoop::Sounding() {
    if (!_handle.IsValid()) {
        _handle = SoundFX::PlayLoopAttached(loop, Source());
        if (!_handle.IsValid()) return;
        _fadeIn = 0;
        _running = true;
    }
    _fadeIn = fadeDuration > 0 ? Min(1, _fadeIn + Time::Delta() / fadeDuration) : 1;
    float bend = pitchCurve.HasKeys() ? Clamp01(pitchCurve.Evaluate(_activity)) : _activity;
    _handle.SetPitch(Lerp(pitchRange.x, pitchRange.y, bend));
    _handle.SetVolume(_fadeIn * loop->volume * Lerp(volumeRange.x, volumeRange.y, _activity));
}

void BotMotorLoop::Stop(float fadeOut) {
    if (!_running) return;
    _running = false;
    _handle.Stop(fadeOut);
    _handle = {};
}
