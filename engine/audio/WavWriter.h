// Writes sound into a WAV file: stereo, 48 kHz, 16 bits.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>

class WavWriter {
public:
    explicit WavWriter(const std::string& path);
    ~WavWriter(); // the file is only complete after this
    WavWriter(const WavWriter&) = delete;

    void Add(const float* stereo, int frames);

private:
    void Put(uint32_t value, int bytes);
    void PutHeader();

    std::ofstream _file;
    uint32_t _size = 0;
};
