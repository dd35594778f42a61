#include "game/audio/PlaySoundOnStart.h"

#include "engine/objects/Transform.h"

COMPONENT_CLASS(PlaySoundOnStart) { FIELDS(sound); }

void PlaySoundOnStart::Start() {
    _looping = sound && sound->loop;
    if (sound && !_looping) SoundFX::PlayAt(sound, transform.Position());
}

void PlaySoundOnStart::Update() {
    if (!_looping || !sound) return;
    bool inRange = SoundFX::IsListenerInRange(transform.Position(), sound->maxDistance);
    if (inRange && !_loop.IsPlaying()) _loop = SoundFX::PlayLoopAttached(sound, transform);
    if (!inRange && _loop.IsPlaying()) _loop.Stop();
}
