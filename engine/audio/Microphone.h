// Records from a microphone for as long as the object lives: one channel at the wanted sample rate.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

class Microphone {
public:
    static std::vector<std::string> Devices(); // none on a headless peer

    // An empty name is the system's default. None when there is no such microphone, or it refuses.
    static std::unique_ptr<Microphone> Open(const std::string& device, int frequency);
    ~Microphone();
    Microphone(const Microphone&) = delete;

    // Takes what was recorded since the last call, as far as it fits; returns how many samples.
    size_t Read(std::span<float> samples);

private:
    explicit Microphone(unsigned id) : _id(id) {}
    unsigned _id;
};
