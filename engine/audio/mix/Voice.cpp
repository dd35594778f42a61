#include "engine/audio/mix/Voice.h"

#include "engine/math/Scalar.h"

float VoiceSettings::Loudness() const {
    float most = Max(Max(gains[0][0], gains[0][1]), Max(gains[1][0], gains[1][1]));
    return volume * Max(most, roomSend);
}

void RecentSamples::Write(const float* samples, int frames, int channel) {
    size_t at = _at.load(std::memory_order_relaxed);
    auto& ring = _samples[size_t(channel)];
    for (int i = 0; i < frames; ++i)
        ring[(at + size_t(i)) % Size].store(samples[i], std::memory_order_relaxed);
}

void RecentSamples::Read(float* samples, size_t count, int channel) const {
    size_t at = _at.load(std::memory_order_acquire);
    auto& ring = _samples[channel ? 1 : 0];
    for (size_t i = 0; i < count; ++i)
        samples[i] = count - i > Count ? 0 : ring[(at - count + i) % Size].load(std::memory_order_relaxed);
}

void Voice::Prepare(const VoiceSettings& settings) {
    if (settings.chorus && !_chorus) _chorus = std::make_unique<Chorus>();
    if (settings.echo && !_echo) _echo = std::make_unique<Echo>(settings.echo->delay);
    if (settings.reverb && !_reverb[0])
        for (auto& reverb : _reverb) reverb = std::make_unique<RoomReverb>();
}
