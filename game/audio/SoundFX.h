// Plays sounds on this peer, through 64 voices that all code shares:
//
//     SoundFX::PlayAt(doorSound, transform.Position());
//     _hum = SoundFX::PlayLoopAttached(humSound, transform);
//     _hum.Stop(0.5f);
//
// A sound that nobody would hear isn't started. When all voices are taken, the least important one-shot makes room. The
// networked calls play on every peer, by the definition's registry id.
#pragma once

#include "game/audio/SoundDefinition.h"

class GameObject;
class Transform;
using Sound = std::shared_ptr<SoundDefinition>;

// One started sound. It goes stale when its voice is released; a stale handle does nothing.
struct SoundHandle {
    int voiceIndex = 0; // from 1; 0 means none
    int generation = 0;

    bool IsValid() const;
    bool IsPlaying() const; // even while a pause holds it
    void Stop(float fadeOut = 0) const;
    void SetVolume(float volume) const;
    void SetPitch(float pitch) const;
    void SetBypassReverbZones(bool bypass) const;
    void SetTime(float seconds) const;
};

namespace SoundFX {

constexpr int PoolSize = 64;

void Play(const Sound& sound, float pitchScale = 1, float volumeScale = 1, float delay = 0);
void PlayAt(const Sound& sound, Vector3 position, float pitchScale = 1, float volumeScale = 1,
            float delay = 0);
void PlayAttached(const Sound& sound, const Transform& target, float pitchScale = 1, float volumeScale = 1,
                  float delay = 0);
SoundHandle PlayOneShotWithHandle(const Sound& sound, float pitchScale = 1, float startTime = 0);

SoundHandle PlayLoop(const Sound& sound, float pitchScale = 1, float startTime = 0);
SoundHandle PlayLoopAt(const Sound& sound, Vector3 position, float pitchScale = 1);
SoundHandle PlayLoopAttached(const Sound& sound, const Transform& target, float pitchScale = 1);

// On the object's own source, for sounds that it controls itself: SoundFX_OwnSource.cpp. The first call makes the
// source. With `occlude`, walls muffle it.
void PlayOn(const Sound& sound, AudioSource& source, float pitchScale = 1);
void PlayLoopOn(const Sound& sound, AudioSource& source, float pitchScale = 1);
void PlayOn(const Sound& sound, GameObject& target, bool occlude = false, float pitchScale = 1);
void PlayLoopOn(const Sound& sound, GameObject& target, bool occlude = false, float pitchScale = 1);

void PlayNetworked(const Sound& sound);
void PlayNetworkedAt(const Sound& sound, Vector3 position);
void PlayNetworkedAttached(const Sound& sound, GameObject& target);

bool IsListenerInRange(Vector3 position, float maxDistance); // any distance for 0 or less
}
