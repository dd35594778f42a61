#include "engine/audio/AudioDevice.h"

#include "engine/audio/mix/Effects.h"
#include "engine/base/Log.h"

#include <SDL2/SDL.h>
#include <dlfcn.h>

// Without a sound card, ALSA prints a whole page. The warning below is one line.
static void IgnoreAlsaError(const char*, int, const char*, int, const char*, ...) {}
static void SilenceAlsa() {
    void* alsa = dlopen("libasound.so.2", RTLD_LAZY | RTLD_NOLOAD);
    void* setHandler = alsa ? dlsym(alsa, "snd_lib_error_set_handler") : nullptr;
    if (setHandler) reinterpret_cast<int (*)(decltype(&IgnoreAlsaError))>(setHandler)(&IgnoreAlsaError);
}

std::unique_ptr<AudioDevice> AudioDevice::Open(Fill fill) {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) {
        LogWarning("[Audio] there is no sound: {}", SDL_GetError());
        return nullptr;
    }
    SilenceAlsa();
    std::unique_ptr<AudioDevice> device(new AudioDevice(std::move(fill)));
    SDL_AudioSpec wanted{};
    wanted.freq = SampleRate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = 512; // 11 ms
    wanted.callback = &Pull;
    wanted.userdata = device.get();
    device->_id = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (device->_id == 0) {
        LogWarning("[Audio] playing without sound: {}", SDL_GetError());
        return nullptr;
    }
    SDL_PauseAudioDevice(device->_id, 0);
    return device;
}

AudioDevice::~AudioDevice() {
    if (_id) SDL_CloseAudioDevice(_id); // waits for the thread
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void AudioDevice::Pull(void* device, unsigned char* bytes, int size) {
    static_cast<AudioDevice*>(device)->_fill(reinterpret_cast<float*>(bytes), size / int(2 * sizeof(float)));
}
