#include "game/audio/AudioGainFilter.h"

#include "engine/audio/AudioSource.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(AudioGainFilter) { type.Requires<AudioSource>(); }

void AudioGainFilter::SetGain(float gain) {
    _gain->store(Max(gain, 0));
    SetEnabled(!Approximately(Gain(), 1));
}

void AudioGainFilter::OnEnable() {
    gameObject.Get<AudioSource>()->AddCallback(this,
                                               [gain = _gain](float* samples, int frames, int channels) {
                                                   float factor = gain->load();
                                                   if (Approximately(factor, 1)) return;
                                                   for (int i = 0; i < frames * channels; ++i)
                                                       samples[i] *= factor;
                                               });
}

void AudioGainFilter::OnDisable() {
    if (AudioSource* source = gameObject.Get<AudioSource>()) source->RemoveCallback(this);
}
