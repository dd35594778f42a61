#include "engine/audio/Microphone.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioDevice.h"
#include "engine/audio/mix/Voice.h"
#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <SDL2/SDL.h>
#include <algorithm>

namespace {
PeerLocal<std::shared_ptr<AudioClip>> s_standIn;
BackgroundThread s_opening; // until it ends, SDL's list of devices is locked

bool MayRecord() {
    return !Peer::Current().options.headless && AudioDevice::Server() != 0 && s_opening.IsDone();
}
}

std::vector<std::string> Microphone::Devices() {
    static std::vector<std::string> names;
    if (!s_opening.IsDone()) return names;
    names.clear();
    if (!MayRecord()) return names;
    for (int i = 0; i < SDL_GetNumAudioDevices(1); ++i)
        if (const char* name = SDL_GetAudioDeviceName(i, 1)) names.push_back(name);
    return names;
}

// Without a microphone, or when a headset leaves its socket, a sound server's default is what the speakers
// play. So this names one from its list of microphones: what is opened by name is never replaced.
std::optional<std::string> Microphone::Find(const std::string& chosen) {
    if (*s_standIn) return "";
    if (!MayRecord()) return std::nullopt;
    std::vector<std::string> devices = Devices();
    if (std::ranges::find(devices, chosen) != devices.end()) return chosen;
    SDL_AudioSpec spec;
    char* name = nullptr;
    if (SDL_GetDefaultAudioInfo(&name, &spec, 1) == 0 && name) {
        std::string found = name;
        SDL_free(name);
        if (AudioDevice::HasSdl3()) return ""; // it names none, and never takes what the speakers play
        return found;
    }
    std::string_view driver = SDL_GetCurrentAudioDriver();
    if (driver != "pulseaudio" && driver != "pipewire") return "";
    return devices.empty() ? std::nullopt : std::optional(devices.back()); // the newest
}

std::shared_ptr<Microphone> Microphone::Open(const std::string& device, int frequency) {
    std::shared_ptr<Microphone> microphone(new Microphone());
    if (*s_standIn && (*s_standIn)->frequency == frequency) {
        microphone->_clip = (*s_standIn)->MakeData();
        microphone->_start = Time::Unscaled();
        return microphone;
    }
    if (!MayRecord()) return nullptr;
    microphone->_server = AudioDevice::Server();
    microphone->_opening = s_opening = AudioDevice::Call([microphone, device, frequency] {
        if (microphone->_server != AudioDevice::Server()) return; // that has ended meanwhile
        SDL_AudioSpec wanted{};
        wanted.freq = frequency;
        wanted.format = AUDIO_F32SYS;
        wanted.channels = 1;
        wanted.samples = 512;
        const char* name = device.empty() ? nullptr : device.c_str();
        microphone->_id = SDL_OpenAudioDevice(name, 1, &wanted, nullptr, 0);
        if (microphone->_id)
            SDL_PauseAudioDevice(microphone->_id, 0);
        else
            LogWarning("[Audio] the microphone '{}' cannot be used: {}", device, SDL_GetError());
    });
    return microphone;
}

Microphone::~Microphone() {
    if (!_id) return;
    AudioDevice::Call([id = _id, server = _server] {
        if (server == AudioDevice::Server()) SDL_CloseAudioDevice(id);
    });
}

bool Microphone::IsOpening() const { return !_opening.IsDone(); }

bool Microphone::IsLost() const {
    if (_clip) return !*s_standIn;
    if (IsOpening()) return false;
    return _server != AudioDevice::Server() || (_id && SDL_GetAudioDeviceStatus(_id) == SDL_AUDIO_STOPPED);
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
    if (IsOpening() || _server != AudioDevice::Server()) return 0;
    return SDL_DequeueAudio(_id, samples.data(), Uint32(samples.size_bytes())) / sizeof(float);
}
