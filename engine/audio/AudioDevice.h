// The sound card: pulls samples on a thread of its own for as long as the object lives. If the sound server
// ends, the card is opened again as soon as there is a new one.
#pragma once

#include "engine/jobs/BackgroundThread.h"

#include <atomic>
#include <functional>
#include <memory>
#include <string>

class AudioDevice {
public:
    using Fill = std::function<void(float* stereo, int frames)>;

    // Null if there is no sound server, and no sound card that can be opened. If the server hangs, it plays as
    // soon as that answers.
    static std::unique_ptr<AudioDevice> Open(Fill fill);
    ~AudioDevice();
    AudioDevice(const AudioDevice&) = delete;

    // False while there is no sound server. Ask once a frame: this is how it finds a new one.
    bool IsPlaying();

    // Changes when the sound server does, and whatever was opened there ends with it. 0 while sound can't be used.
    static int Server();

    static bool HasSdl3(); // behind SDL 2's functions, as on Debian 14

    // Lets SDL open or close another device there, such as a microphone, in the background. Calls follow each other,
    // but one that has stalled, which can last forever, holds the next up for only half a second.
    static BackgroundThread Call(std::function<void()> call);

private:
    explicit AudioDevice(Fill fill) : _fill(std::move(fill)) {}
    static void Pull(void* device, unsigned char* bytes, int size);
    void Connect();
    bool PlayIfConnected();
    bool HasEnded();
    bool HasServer() const { return !_driver.empty() && _driver != "alsa"; }

    struct Connection {
        unsigned id = 0; // 0 if it failed
        std::string error;
    };

    Fill _fill;
    unsigned _id = 0; // 0 while there is no server
    std::string _driver;
    BackgroundThread _connecting;
    std::shared_ptr<Connection> _connection; // what _connecting has found, until it plays
    double _connectAt = 0;
    std::atomic<bool> _hasPulled = false; // since HasEnded last looked
    double _pulledAt = 0;
    int _outputs = 0; // that the system had at _lookAt
    double _lookAt = 0;
};
