// The sound card: pulls samples on a thread of its own for as long as the object lives.
#pragma once

#include <functional>
#include <memory>

class AudioDevice {
public:
    using Fill = std::function<void(float* stereo, int frames)>;

    // Null if there is no sound card, or it can't be opened.
    static std::unique_ptr<AudioDevice> Open(Fill fill);
    ~AudioDevice();
    AudioDevice(const AudioDevice&) = delete;

private:
    explicit AudioDevice(Fill fill) : _fill(std::move(fill)) {}
    static void Pull(void* device, unsigned char* bytes, int size);

    Fill _fill;
    unsigned _id = 0;
};
