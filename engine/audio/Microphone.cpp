#include "engine/audio/Microphone.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"

#include <SDL2/SDL.h>

namespace {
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
    if (!MayRecord()) return nullptr;
    SDL_AudioSpec wanted{};
    wanted.freq = frequency;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 1;
    wanted.samples = 512;
    unsigned id = SDL_OpenAudioDevice(device.empty() ? nullptr : device.c_str(), 1, &wanted, nullptr, 0);
    if (id == 0) {
        LogWarning("[Audio] the microphone '{}' cannot be used: {}", device, SDL_GetError());
        return nullptr;
    }
    SDL_PauseAudioDevice(id, 0);
    return std::unique_ptr<Microphone>(new Microphone(id));
}

Microphone::~Microphone() { SDL_CloseAudioDevice(_id); }

size_t Microphone::Read(std::span<float> samples) {
    return SDL_DequeueAudio(_id, samples.data(), Uint32(samples.size_bytes())) / sizeof(float);
}
