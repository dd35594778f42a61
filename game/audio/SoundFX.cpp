#include "game/audio/SoundFX.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/audio/AudioListenerUtil.h"
#include "game/audio/SoundPool.h"

namespace {
// A delayed sound looks for its target only when it starts.
void PlaySoon(const Sound& sound, const GameObject* target, std::optional<Vector3> position, float pitch,
              float volume, float delay) {
    if (!sound) return;
    if (delay <= 0) {
        SoundPool::Get().PlayOneShot(sound, {target, position}, pitch, volume, 0);
        return;
    }
    bool hadTarget = target != nullptr;
    CallLater(SoundPool::Get().gameObject, delay,
              [=, target = Ref<GameObject>(const_cast<GameObject*>(target))] {
                  SoundPool::Get().PlayOneShot(sound, {hadTarget ? target.Get() : nullptr, position}, pitch,
                                               volume, 0);
              });
}
}

bool SoundHandle::IsValid() const { return SoundPool::Find(*this) != nullptr; }

bool SoundHandle::IsPlaying() const {
    SoundPool::Voice* voice = SoundPool::Find(*this);
    return voice && voice->IsPlaying();
}

void SoundHandle::Stop(float fadeOut) const {
    SoundPool::Voice* voice = SoundPool::Find(*this);
    if (!voice) return;
    if (fadeOut <= 0) return SoundPool::Get().Stop(*voice);
    voice->fadeFrom = voice->source->volume;
    voice->fadeSeconds = fadeOut;
    voice->fadeElapsed = 0;
}

void SoundHandle::SetVolume(float volume) const {
    if (SoundPool::Voice* voice = SoundPool::Find(*this)) voice->source->volume = volume;
}

void SoundHandle::SetPitch(float pitch) const {
    if (SoundPool::Voice* voice = SoundPool::Find(*this)) voice->source->pitch = pitch;
}

void SoundHandle::SetBypassReverbZones(bool bypass) const {
    if (SoundPool::Voice* voice = SoundPool::Find(*this)) voice->source->bypassReverbZones = bypass;
}

void SoundHandle::SetTime(float seconds) const {
    SoundPool::Voice* voice = SoundPool::Find(*this);
    if (voice && voice->source->clip)
        voice->source->SetClipTime(Clamp(seconds, 0.0f, voice->source->clip->Length()));
}

namespace SoundFX {

void Play(const Sound& sound, float pitchScale, float volumeScale, float delay) {
    PlaySoon(sound, nullptr, std::nullopt, pitchScale, volumeScale, delay);
}

void PlayAt(const Sound& sound, Vector3 position, float pitchScale, float volumeScale, float delay) {
    PlaySoon(sound, nullptr, position, pitchScale, volumeScale, delay);
}

void PlayAttached(const Sound& sound, const Transform& target, float pitchScale, float volumeScale,
                  float delay) {
    PlaySoon(sound, &target.gameObject, std::nullopt, pitchScale, volumeScale, delay);
}

SoundHandle PlayOneShotWithHandle(const Sound& sound, float pitchScale, float startTime) {
    return SoundPool::Get().PlayOneShot(sound, {}, pitchScale, 1, startTime);
}

SoundHandle PlayLoop(const Sound& sound, float pitchScale, float startTime) {
    return SoundPool::Get().PlayLoop(sound, {}, pitchScale, startTime);
}

SoundHandle PlayLoopAt(const Sound& sound, Vector3 position, float pitchScale) {
    return SoundPool::Get().PlayLoop(sound, {nullptr, position}, pitchScale, 0);
}

SoundHandle PlayLoopAttached(const Sound& sound, const Transform& target, float pitchScale) {
    return SoundPool::Get().PlayLoop(sound, {&target.gameObject, std::nullopt}, pitchScale, 0);
}

bool IsListenerInRange(Vector3 position, float maxDistance) {
    return AudioListenerUtil::Active() && !SoundPool::IsOutOfHearing(position, maxDistance);
}
}
