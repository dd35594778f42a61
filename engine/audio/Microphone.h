// Records from a microphone for as long as the object lives: one channel at the requested sample rate.
#pragma once

#include "engine/jobs/BackgroundThread.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

class AudioClip;
struct ClipData;

class Microphone {
public:
    static std::vector<std::string> Devices(); // empty on a headless peer

    // The device to open for a player who chose this one: the system's default if the name is empty or the device
    // isn't plugged in, and nothing if there is no microphone.
    static std::optional<std::string> Find(const std::string& chosen);

    // Takes what Find returns. Null if sound can't be recorded now. Wireless headsets take long to open: until then, a
    // microphone is silent.
    static std::shared_ptr<Microphone> Open(const std::string& device, int frequency);
    ~Microphone();
    Microphone(const Microphone&) = delete;
    bool IsOpening() const;
    bool IsLost() const; // it was unplugged, or the sound server has ended

    // From now on this peer's microphones hear that clip from its start, and then silence. Null unplugs it.
    static void StandIn(std::shared_ptr<AudioClip> clip);

    // Takes what was recorded since the last call, as far as it fits; returns the number of samples.
    size_t Read(std::span<float> samples);

private:
    Microphone() = default;
    size_t ReadClip(std::span<float> samples);

    BackgroundThread _opening;
    unsigned _id = 0; // of the device, once that is open; 0 for a clip
    int _server = 0;
    std::shared_ptr<const ClipData> _clip;
    double _start = 0;
    int64_t _read = 0;
};
