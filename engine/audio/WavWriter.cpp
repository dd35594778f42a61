/*
 * Writes a header for an empty file first, appends samples, and returns to the start in the
 * destructor to write the header again with the final size.
 */
#include "engine/audio/WavWriter.h"

#include "engine/audio/mix/Effects.h"
#include "engine/math/Scalar.h"

WavWriter::WavWriter(const std::string& path) : _file(path, std::ios::binary) { PutHeader(); }

WavWriter::~WavWriter() {
    _file.seekp(0);
    PutHeader();
}

void WavWriter::Put(uint32_t value, int bytes) {
    // Lowest byte first: 0x1234 goes out as 34, then 12.
    for (int i = 0; i < bytes; ++i) _file.put(char(value >> (8 * i)));
}

void WavWriter::PutHeader() {
    constexpr uint32_t FrameBytes = 4;
    _file << "RIFF", Put(36 + _size, 4);
    _file << "WAVEfmt ", Put(16, 4), Put(1, 2), Put(2, 2);
    Put(SampleRate, 4), Put(SampleRate * FrameBytes, 4), Put(FrameBytes, 2), Put(16, 2);
    _file << "data", Put(_size, 4);
}

void WavWriter::Add(const float* stereo, int frames) {
    for (int i = 0; i < 2 * frames; ++i) Put(uint32_t(RoundToInt(Clamp(stereo[i], -1.0f, 1.0f) * 32767)), 2);
    _size += uint32_t(frames) * 4;
}
