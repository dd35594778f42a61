// Reads recorded sounds: Ogg Vorbis, and WAV with 16-bit samples.
#pragma once

#include <string>

struct ClipData;

namespace Recording {
void ReadFormat(const std::string& file, ClipData& data);  // throws std::runtime_error if it cannot be read
void ReadSamples(const std::string& file, ClipData& data); // in that format; `ready` grows as it reads
}
