// Writes sounds of the content folder to a WAV file, to hear and look at them:
//
//     build/dev/tools/listen out.wav Sounds/Steps/Concrete Sounds/Steps/Wood
//
// Short ones come in four variations, long ones twice in a row; length, peak and loudness are printed. Of a
// scene, such as Scenes/Demos/Audio, 20 seconds are heard.
#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/mix/Voice.h"
#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"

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

void AddSound(const std::string& path, std::vector<int16_t>& stereo) {
    for (int variation = 0; variation < 4; ++variation) {
        std::string name = variation == 0 ? path : fmt::format("{}#{}", path, variation);
        auto clip = LoadAsset(Json(name), static_cast<const AudioClip*>(nullptr));
        if (!clip) throw JsonError("there is no sound " + name);

        auto data = clip->MakeData();
        double power = 0;
        int peak = 0;
        for (int16_t sample : data->samples) {
            power += double(sample) * sample;
            peak = std::max(peak, std::abs(int(sample)));
        }
        power /= double(data->samples.size());
        fmt::print("{:40} {:6.2f} s  peak {:6.1f} dB  mean {:6.1f} dB\n", name, clip->Length(),
                   20 * std::log10(peak / 32768.0 + 1e-9), 10 * std::log10(power / 32768 / 32768 + 1e-12));

        bool isLong = clip->Length() > 2;
        size_t channels = size_t(data->channels);
        for (int round = 0; round < (isLong ? 2 : 1); ++round)
            for (size_t i = 0; i < data->samples.size(); i += channels) {
                stereo.push_back(data->samples[i]);
                stereo.push_back(data->samples[i + channels - 1]);
            }
        if (isLong) break;
        stereo.resize(stereo.size() + SampleRate / 5 * 2);
    }
}

void AddScene(const std::string& path, Peer& peer, std::vector<int16_t>& stereo) {
    Audio::Record([&](const float* samples, int frames) {
        for (int i = 0; i < 2 * frames; ++i) stereo.push_back(int16_t(samples[i] * 32767));
    });
    Scenes::Load(path.substr(path.find('/') + 1));
    for (int frame = 0; frame < 1000; ++frame) peer.Frame(0.02);
    Audio::Record(nullptr);
}
}

int main(int count, char** arguments) {
    if (count < 3) {
        fmt::print("listen OUT.wav SOUND_OR_SCENE...\n");
        return 1;
    }
    Peer peer{{}};
    Peer::Scope scope(peer);
    peer.Start();
    std::vector<int16_t> stereo;
    try {
        for (int i = 2; i < count; ++i) {
            std::string path = arguments[i];
            if (path.starts_with("Scenes/"))
                AddScene(path, peer, stereo);
            else
                AddSound(path, stereo);
        }
    } catch (const JsonError& error) {
        fmt::print("{}\n", error.what());
        return 1;
    }
    WriteWav(arguments[1], stereo);
}
