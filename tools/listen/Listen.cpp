// Writes sounds from the content folder to a WAV file, to listen to them and look at them:
//
//     build/dev/tools/listen out.wav Sounds/Steps/Concrete Sounds/Steps/Wood
//
// Short sounds come in four variations, long ones twice in a row. Prints their length, peak and loudness, and for
// music, after how many seconds it repeats. A scene, such as Scenes/Demos/Audio, is recorded for 20 seconds.
#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/Loudness.h"
#include "engine/audio/WavWriter.h"
#include "engine/audio/mix/Voice.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "tools/Begin.h"

#include <algorithm>
#include <cmath>

namespace {

// How loud each semitone of four octaves is in each quarter of a second, in decibels relative to their mean
using Tones = std::array<float, 48>;
std::vector<Tones> TonesOf(const std::vector<float>& stereo) {
    constexpr size_t Quarter = SampleRate / 4;
    std::vector<Tones> all(stereo.size() / 2 / Quarter);
    for (size_t tone = 0; tone < 48; ++tone) {
        double turn = 2 * std::cos(2 * M_PI * 110 * std::pow(2, double(tone) / 12) / SampleRate), mean = 0;
        for (size_t at = 0; at < all.size(); ++at) {
            double last = 0, before = 0;
            for (size_t i = at * Quarter; i < (at + 1) * Quarter; ++i)
                before =
                    std::exchange(last, double(stereo[2 * i] + stereo[2 * i + 1]) + turn * last - before);
            all[at][tone] = float(10 * std::log10(last * last + before * before - turn * last * before + 1));
            mean += double(all[at][tone]) / double(all.size());
        }
        for (Tones& tones : all) tones[tone] -= float(mean);
    }
    return all;
}

// After how many seconds a loop repeats: its length, unless it is made up of shorter loops
float SameAgainAfter(const std::vector<float>& stereo) {
    std::vector<Tones> tones = TonesOf(stereo);
    auto alike = [&](size_t later) {
        double product = 0, power = 1e-9;
        for (size_t at = 0; at < tones.size(); ++at)
            for (size_t i = 0; i < 48; ++i) {
                product += double(tones[at][i] * tones[(at + later) % tones.size()][i]);
                power += double(tones[at][i] * tones[at][i]);
            }
        return product / power;
    };
    size_t later = 8;
    while (later < tones.size() && alike(later) < 0.8) ++later;
    return float(later) / 4;
}

void AddSound(const std::string& path, WavWriter& file) {
    for (int variation = 0; variation < 4; ++variation) {
        std::string name = variation == 0 ? path : fmt::format("{}#{}", path, variation);
        auto clip = LoadAsset(Json(name), static_cast<const AudioClip*>(nullptr));
        if (!clip) throw JsonError("there is no sound " + name);

        auto data = clip->MakeData();
        std::vector<float> stereo;
        for (size_t i = 0, channels = size_t(data->channels); i < data->samples.size(); i += channels)
            for (size_t channel : {size_t(0), channels - 1})
                stereo.push_back(float(data->samples[i + channel]) / 32768);
        int frames = int(stereo.size() / 2);
        bool isLong = clip->Length() > 2;

        // Adds silence around it, so that short sounds are measured as a whole.
        Loudness loudness;
        std::vector<float> rest(size_t(isLong ? 0 : SampleRate * 2 * 4 / 10));
        for (auto& part : {rest, stereo, rest}) loudness.Add(part.data(), int(part.size() / 2));
        fmt::print("{:40} {:6.2f} s  peak {:6.1f} dB  loudness {:6.1f} LUFS", name, clip->Length(),
                   loudness.TruePeak(), loudness.Integrated());
        if (clip->isStreamed) fmt::print("  same again after {:.0f} s", SameAgainAfter(stereo));
        fmt::print("\n");

        for (int round = 0; round < (isLong ? 2 : 1); ++round) file.Add(stereo.data(), frames);
        if (isLong) break;
        std::vector<float> pause(SampleRate / 5 * 2);
        file.Add(pause.data(), int(pause.size() / 2));
    }
}

void AddScene(const std::string& path, Peer& peer, WavWriter& file) {
    Audio::Record([&](const float* stereo, int frames) { file.Add(stereo, frames); });
    Scenes::Load(path.substr(path.find('/') + 1));
    for (int frame = 0; frame < 1000; ++frame) peer.Frame(0.02);
    Audio::Record(nullptr);
}
}

int main(int count, char** arguments) {
    Begin(count, arguments, "listen OUT.wav SOUND_OR_SCENE...\n", 2);
    Peer peer{{}};
    Peer::Scope scope(peer);
    peer.Start();
    WavWriter file(arguments[1]);
    try {
        for (int i = 2; i < count; ++i) {
            std::string path = arguments[i];
            if (path.starts_with("Scenes/"))
                AddScene(path, peer, file);
            else
                AddSound(path, file);
        }
    } catch (const JsonError& error) {
        fmt::print("{}\n", error.what());
        return 1;
    }
}
