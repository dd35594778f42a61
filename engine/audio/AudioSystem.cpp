#include "engine/audio/AudioSystem.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioDevice.h"
#include "engine/math/Scalar.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>

namespace {
PeerLocal<AudioSystem> s_system;
StartUp s_open(StartUp::Reset, "Audio", [] {
    if (!Peer::Current().options.headless) s_system->OpenDevice();
});
FrameHook s_moveTime(FrameStep::Clocks, "Audio", [] { s_system->MoveTime(); });
FrameHook s_present(FrameStep::Present, "Audio", [] { s_system->Present(); });
}

AudioSystem::AudioSystem() = default;
AudioSystem::~AudioSystem() { _device.reset(); } // its thread uses the rest
AudioSystem& AudioSystem::Current() { return *s_system; }

void AudioSystem::OpenDevice() {
    _device = AudioDevice::Open([this](float* stereo, int frames) { Hear(stereo, frames); });
}

void AudioSystem::Hear(float* stereo, int frames) {
    mixer.Render(stereo, frames);
    _limiter.Process(stereo, frames);
    std::scoped_lock lock(_recordMutex);
    if (_record) _record(stereo, frames);
}

void AudioSystem::Record(std::function<void(const float*, int)> listener) {
    std::scoped_lock lock(_recordMutex);
    _record = std::move(listener);
}

void AudioSystem::MoveTime() {
    int64_t now = int64_t(std::nearbyint(Time::Unscaled() * SampleRate));
    if (_device && _device->IsPlaying()) {
        _lead = mixer.Clock() - now;
        return;
    }
    int64_t frames = now + _lead - mixer.Clock();
    if (!_record) {
        mixer.Render(nullptr, int(std::clamp<int64_t>(frames, 0, 1'000'000'000)));
        return;
    }
    std::vector<float> stereo(size_t(std::max<int64_t>(frames, 0)) * 2);
    Hear(stereo.data(), int(stereo.size() / 2));
}

void AudioSystem::Join(AudioSource& source) {
    if (!source._voice) source._voice = std::make_shared<Voice>();
    source._voice->silent = false;
    bool isKnown =
        std::any_of(_sounding.begin(), _sounding.end(), [&](auto& s) { return s.source == &source; });
    if (!isKnown) _sounding.push_back({&source, {source._voice, {}, {}}});
}

void AudioSystem::Leave(AudioSource& source) {
    for (Sounding& sounding : _sounding) {
        if (sounding.source != &source) continue;
        sounding.source = nullptr;
        sounding.frame.playbacks = std::move(source._playbacks);
    }
    source._playbacks.clear();
    source._voice = nullptr;
}

void AudioSystem::Present() {
    MixFrame frame;
    AudioMixer::Main().Describe(frame);
    for (Sounding& sounding : _sounding) {
        if (AudioSource* source = sounding.source) {
            source->Describe(sounding.frame.settings);
            std::erase_if(source->_playbacks, [](auto& playback) { return playback->ended.load(); });
            sounding.frame.playbacks = source->_playbacks;
        }
        for (auto& playback : sounding.frame.playbacks) playback->stopped = playback->isStopped;
    }
    std::erase_if(_sounding, [](Sounding& sounding) {
        auto& playbacks = sounding.frame.playbacks;
        return sounding.frame.voice->silent &&
               std::all_of(playbacks.begin(), playbacks.end(),
                           [](auto& playback) { return playback->ended.load(); });
    });
    for (Sounding& sounding : _sounding) frame.voices.push_back(sounding.frame);
    if (!listeners.empty()) frame.room = RoomOf(listeners.front()->transform.Position());
    mixer.SetFrame(std::move(frame));
}

ReverbSettings AudioSystem::RoomOf(Vector3 ears) const {
    ReverbSettings room;
    float heard = 0, all = 0;
    for (const ReverbZone* zone : zones) {
        float distance = Distance(ears, zone->transform.Position());
        if (distance >= zone->maxDistance) continue;
        float share = distance <= zone->minDistance
                          ? 1
                          : 1 - InverseLerp(zone->minDistance, zone->maxDistance, distance);
        all += share;
        ReverbSettings sound = zone->Sound();
        if (sound.IsSilent() || share <= 0) continue;
        heard += share;
        room = Lerp(room, sound, share / heard);
    }
    // Towards the open air, or a zone without reverb, the same room gets softer.
    if (heard > 0) room.room += int(2000 * Log(heard / Max(all, 1)) / Log(10));
    return room;
}

// For the game

double Audio::Now() { return double(s_system->mixer.Clock()) / SampleRate; }
void Audio::SetPaused(bool paused) { s_system->paused = paused; }
bool Audio::IsPaused() { return s_system->paused; }
void Audio::Record(std::function<void(const float*, int)> listener) { s_system->Record(std::move(listener)); }
