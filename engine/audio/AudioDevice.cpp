#include "engine/audio/AudioDevice.h"

#include "engine/audio/mix/Effects.h"
#include "engine/base/Log.h"
#include "engine/objects/Time.h"

#include <SDL2/SDL.h>
#include <atomic>
#include <dlfcn.h>
#include <mutex>
#include <shared_mutex>

// Without a sound card, ALSA prints a whole page. The warning below is one line.
static void IgnoreAlsaError(const char*, int, const char*, int, const char*, ...) {}
static void SilenceAlsa() {
    void* alsa = dlopen("libasound.so.2", RTLD_LAZY | RTLD_NOLOAD);
    void* setHandler = alsa ? dlsym(alsa, "snd_lib_error_set_handler") : nullptr;
    if (setHandler) reinterpret_cast<int (*)(decltype(&IgnoreAlsaError))>(setHandler)(&IgnoreAlsaError);
}

static std::atomic<int> s_server = 0; // also read by threads that close a microphone
static int s_servers = 0;
int AudioDevice::Server() { return s_server; }

bool AudioDevice::HasSdl3() {
    SDL_version version;
    SDL_GetVersion(&version);
    return version.patch >= 50;
}

static constexpr double LongestWait = 0.5; // seconds
static std::shared_mutex s_devices; // shared by calls for one device; SDL's start and end close them all

// SDL keeps some memory for each thread, and doesn't notice when ours end.
static BackgroundThread StartThread(const char* name, std::function<void()> run) {
    return {name, [run = std::move(run)] {
                run();
                SDL_TLSCleanup();
            }};
}

BackgroundThread AudioDevice::Call(std::function<void()> call) {
    static std::mutex mutex;
    static BackgroundThread last;
    std::lock_guard lock(mutex);
    last = StartThread("Sound device", [call = std::move(call), before = last] {
        before.Wait(LongestWait);
        std::shared_lock devices(s_devices);
        call();
    });
    return last;
}

std::unique_ptr<AudioDevice> AudioDevice::Open(Fill fill) {
    std::unique_ptr<AudioDevice> device(new AudioDevice(std::move(fill)));
    device->Connect();
    if (!device->_connecting.Wait(LongestWait)) {
        LogWarning("[Audio] the sound server doesn't answer yet");
        return device;
    }
    if (device->PlayIfConnected()) return device;
    LogWarning("[Audio] playing without sound: {}", device->_connection->error);
    if (const char* driver = SDL_GetCurrentAudioDriver()) device->_driver = driver;
    if (device->HasServer()) return device; // it may have just started
    // Without speakers, there may still be a microphone.
    if (!device->_driver.empty()) s_server = ++s_servers;
    return nullptr;
}

// Starts SDL's audio afresh, since it doesn't notice a new server. This can take long, so nobody waits.
void AudioDevice::Connect() {
    _connection = std::make_shared<Connection>();
    _connecting = StartThread("Sound server", [this, driver = _driver, connection = _connection] {
        std::lock_guard lock(s_devices);
        SDL_AudioSpec wanted{};
        wanted.freq = SampleRate;
        wanted.format = AUDIO_F32SYS;
        wanted.channels = 2;
        wanted.samples = 1024; // 21 ms; with half of it, sound stutters where the processor draws
        wanted.callback = &Pull;
        wanted.userdata = this;
        if (SDL_AudioInit(driver.empty() ? nullptr : driver.c_str()) == 0) {
            SilenceAlsa();
            // Nobody needs these, and SDL 3 would hold up the window's events while it opens a device.
            for (Uint32 event : {SDL_AUDIODEVICEADDED, SDL_AUDIODEVICEREMOVED})
                SDL_EventState(event, SDL_IGNORE);
            connection->id = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        }
        if (!connection->id) connection->error = SDL_GetError();
    });
}

bool AudioDevice::PlayIfConnected() {
    if (!_connection || !_connection->id) return false;
    _id = std::exchange(_connection, nullptr)->id;
    _driver = SDL_GetCurrentAudioDriver(); // another one would take the card away from the server
    s_server = ++s_servers;
    _pulledAt = Time::Unscaled();
    _outputs = 0;
    SDL_PauseAudioDevice(_id, 0);
    return true;
}

// SDL 2 says so. With SDL 3, PipeWire just asks for no more samples. When PulseAudio has ended, SDL 3 itself goes on
// asking, but finds fewer outputs.
bool AudioDevice::HasEnded() {
    constexpr double LongestPause = 5, LookEvery = 1; // seconds
    double now = Time::Unscaled();
    if (_hasPulled.exchange(false)) _pulledAt = now;
    if (SDL_GetAudioDeviceStatus(_id) == SDL_AUDIO_STOPPED || now > _pulledAt + LongestPause) return true;

    if (!HasSdl3() || _driver == "pipewire" || now < _lookAt) return false;
    std::unique_lock lock(s_devices, std::try_to_lock);
    if (!lock) return false; // until a device has been opened, SDL's list of them is locked
    _lookAt = now + LookEvery;
    int before = std::exchange(_outputs, SDL_GetNumAudioDevices(0));
    return _outputs < before;
}

bool AudioDevice::IsPlaying() {
    constexpr double Pause = 2; // seconds
    if (_id) {
        if (!HasServer() || !HasEnded()) return true;
        LogWarning("[Audio] the sound server has ended");
        SDL_PauseAudioDevice(_id, 1); // its thread asks for no more samples
        _id = 0, s_server = 0;
        _connectAt = Time::Unscaled() + Pause;
    }
    if (!_connecting.IsDone()) return false;
    if (PlayIfConnected()) return true;
    if (Time::Unscaled() < _connectAt) return false;
    _connectAt = Time::Unscaled() + Pause;
    Connect();
    return false;
}

AudioDevice::~AudioDevice() {
    if (!_id) return;
    s_server = 0;
    SDL_PauseAudioDevice(_id, 1); // its thread asks for no more samples
    StartThread("Sound server", [] {
        std::lock_guard lock(s_devices);
        SDL_AudioQuit();
    }).Wait(LongestWait);
}

void AudioDevice::Pull(void* device, unsigned char* bytes, int size) {
    auto& self = *static_cast<AudioDevice*>(device);
    self._hasPulled = true;
    self._fill(reinterpret_cast<float*>(bytes), size / int(2 * sizeof(float)));
}
