#include "engine/audio/AudioListener.h"

#include "engine/audio/AudioSystem.h"

COMPONENT_CLASS(AudioListener) {}

void AudioListener::OnEnable() { AudioSystem::Current().listeners.push_back(this); }
void AudioListener::OnDisable() { std::erase(AudioSystem::Current().listeners, this); }
const std::vector<AudioListener*>& AudioListener::AllActive() { return AudioSystem::Current().listeners; }

void AudioListener::ReadOutput(std::span<float> samples, int channel) {
    AudioSystem::Current().mixer.output.Read(samples.data(), samples.size(), channel);
}
