#include "engine/audio/Microphone.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/mix/Voice.h"
#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <SDL2/SDL.h>

namespace {
PeerLocal<std::shared_ptr<AudioClip>> s_standIn;

bool MayRecord() {
    if (Peer::Current().options.headless) return false;
    static const bool works = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0; // stays on until the program ends
    return works;
}
}

std::vector<std::string> Microphone::Devices() {
    std::vector<std::string> names;
    if (!MayRecord()) return names;
    for (int i = 0; i < SDL_GetNumAudioDevices(1); ++i)
        if (const char* name = SDL_GetAudioDeviceName(i, 1)) names.push_back(name);
    return names;
}

std::unique_ptr<Microphone> Microphone::Open(const std::string& device, int frequency) {
    std::unique_ptr<Microphone> microphone(new Microphone());
    if (*s_standIn && (*s_standIn)->frequency == frequency) {
        microphone->_clip = (*s_standIn)->MakeData();
        microphone->_start = Time::Unscaled();
        return microphone;
    }
    if (!MayRecord()) return nullptr;
    SDL_AudioSpec wanted{};
    wanted.freq = frequency;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    microphone->_id = SDL_OpenAudioDevice(device.empty() ? nullptr : device.c_str(), 1, &wanted, nullptr, 0);
    if (microphone->_id == 0) {
        LogWarning("[Audio] the microphone '{}' cannot be used: {}", device, SDL_GetError());
        return nullptr;
    }
    SDL_PauseAudioDevice(microphone->_id, 0);
    return microphone;
}

Microphone::~Microphone() {
    if (_id) SDL_CloseAudioDevice(_id);
}

void Microphone::StandIn(std::shared_ptr<AudioClip> clip) { *s_standIn = std::move(clip); }

size_t Microphone::ReadClip(std::span<float> samples) {
    int64_t recorded = int64_t((Time::Unscaled() - _start) * _clip->frequency) - _read;
    size_t count = std::min(samples.size(), size_t(recorded));
    for (size_t i = 0; i < count; ++i, ++_read)
        samples[i] =
            _read < _clip->frames ? float(_clip->samples[size_t(_read * _clip->channels)]) / 32768 : 0;
    return count;
}

size_t Microphone::Read(std::span<float> samples) {
    if (_clip) return ReadClip(samples);
    return SDL_DequeueAudio(_id, samples.data(), Uint32(samples.size_bytes())) / sizeof(float);
}
