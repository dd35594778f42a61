#include "engine/audio/AudioSource.h"
#include "engine/objects/GameObject.h"
#include "game/audio/AudioEffectController.h"
#include "game/audio/SoundFX.h"

namespace {

AudioSource& MakeSource(GameObject& target, const SoundDefinition& sound) {
    AudioSource* source = target.Get<AudioSource>();
    if (!source) source = &target.Add<AudioSource>();
    source->playOnAwake = source->loop = false;
    source->spatialBlend = sound.spatialBlend;
    source->bypassReverbZones = sound.spatialBlend <= 0;
    source->minDistance = sound.minDistance;
    source->maxDistance = sound.maxDistance;
    source->rolloff = sound.rolloff;
    source->spread = sound.spread;
    source->group = sound.mixerGroup;
    source->priority = sound.priority;
    return *source;
}

AudioSource& SourceOf(GameObject& target, const SoundDefinition& sound, bool occlude) {
    auto* controller = target.Get<AudioEffectController>();
    bool isNew = occlude ? !controller : !target.Get<AudioSource>();
    if (occlude) (controller ? *controller : target.Add<AudioEffectController>()).ConfigureOcclusionOnly();
    return isNew ? MakeSource(target, sound) : *target.Get<AudioSource>();
}
}

namespace SoundFX {

void PlayOn(const Sound& sound, AudioSource& source, float pitchScale) {
    if (!sound || !sound->PassesCooldown()) return;
    auto clip = sound->PickClip();
    if (!clip) return;
    source.pitch = sound->PickPitch() * pitchScale;
    source.PlayOneShot(clip, sound->PickVolume());
}

void PlayLoopOn(const Sound& sound, AudioSource& source, float pitchScale) {
    auto clip = sound ? sound->PickClip() : nullptr;
    if (!clip) return;
    source.clip = clip;
    source.pitch = sound->PickPitch() * pitchScale;
    source.loop = true;
    auto* controller = source.gameObject.Get<AudioEffectController>();
    if (controller && controller->OcclusionOnly())
        controller->SetOcclusionOnlyBaseVolume(sound->PickVolume()); // which sets the source's
    else
        source.volume = sound->PickVolume();
    source.Play();
}

void PlayOn(const Sound& sound, GameObject& target, bool occlude, float pitchScale) {
    if (sound) PlayOn(sound, SourceOf(target, *sound, occlude), pitchScale);
}

void PlayLoopOn(const Sound& sound, GameObject& target, bool occlude, float pitchScale) {
    if (sound) PlayLoopOn(sound, SourceOf(target, *sound, occlude), pitchScale);
}
}
