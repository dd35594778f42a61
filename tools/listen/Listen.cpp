// Writes sounds of the content folder to a WAV file, to hear and look at them:
//
//     build/dev/tools/listen out.wav Sounds/Steps/Concrete Sounds/Bell
//
// Described sounds come in four variations each, loops twice in a row. Prints length, peak and loudness.
#include "engine/audio/AudioClip.h"
#include "engine/audio/mix/Voice.h"
#include "engine/base/Log.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <cmath>
#include <fstream>

namespace {
void Put(std::ofstream& file, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file.put(char(value >> (8 * i)));
}

void WriteWav(const std::string& path, const std::vector<int16_t>& stereo) {
    std::ofstream file(path, std::ios::binary);
    uint32_t size = uint32_t(stereo.size() * 2);
    file << "RIFF";
    Put(file, 36 + size, 4);
    file << "WAVEfmt ";
    Put(file, 16, 4), Put(file, 1, 2), Put(file, 2, 2), Put(file, SampleRate, 4),
        Put(file, SampleRate * 4, 4);
    Put(file, 4, 2), Put(file, 16, 2);
    file << "data";
    Put(file, size, 4);
    for (int16_t sample : stereo) Put(file, uint16_t(sample), 2);
}
}

int main(int count, char** arguments) {
    if (count < 3) {
        fmt::print("listen OUT.wav SOUND...\n");
        return 1;
    }
    Peer peer{{}};
    Peer::Scope scope(peer);
    std::vector<int16_t> stereo;
    try {
        for (int i = 2; i < count; ++i) {
            for (int variation = 0; variation < 4; ++variation) {
                std::string path = arguments[i];
                if (variation > 0) path += fmt::format("#{}", variation);
                auto clip = LoadAsset(Json(path), static_cast<const AudioClip*>(nullptr));
                if (!clip) throw JsonError("there is no sound " + path);

                auto data = clip->MakeData();
                double power = 0;
                int peak = 0;
                for (int16_t sample : data->samples) {
                    power += double(sample) * sample;
                    peak = std::max(peak, std::abs(int(sample)));
                }
                fmt::print("{:40} {:6.2f} s  peak {:6.1f} dB  mean {:6.1f} dB\n", path, clip->Length(),
                           20 * std::log10(peak / 32768.0 + 1e-9),
                           10 * std::log10(power / double(data->samples.size()) / 32768 / 32768 + 1e-12));
                for (int round = 0; round < (clip->Length() > 2 ? 2 : 1); ++round)
                    for (size_t f = 0; f < size_t(data->frames); ++f)
                        for (size_t c = 0; c < 2; ++c)
                            stereo.push_back(
                                data->samples[f * size_t(data->channels) + (data->channels > 1 ? c : 0)]);
                if (clip->Length() > 2) break;
                stereo.resize(stereo.size() + SampleRate / 5 * 2);
            }
        }
    } catch (const JsonError& error) {
        fmt::print("{}\n", error.what());
        return 1;
    }
    WriteWav(arguments[1], stereo);
}
