#include "engine/audio/mix/Mixer.h"

#include "engine/math/Scalar.h"
#include "engine/testing/Bench.h"

namespace {

// Ten milliseconds of 64 looping voices, each pitched and placed its own way.
void Mix(benchmark::State& state, const std::function<void(VoiceSettings&)>& change) {
    auto clip = std::make_shared<ClipData>();
    for (int i = 0; i < SampleRate; ++i) clip->samples.push_back(int16_t(3000 * Sin(0.05f * float(i))));
    clip->frames = clip->ready = SampleRate;

    Mixer mixer;
    MixFrame frame;
    for (int i = 0; i < 64; ++i) {
        VoiceFrame voice{std::make_shared<Voice>(), {}, {std::make_shared<Playback>()}};
        voice.playbacks[0]->clip = clip;
        voice.settings.loop = true;
        voice.settings.pitch = 0.8f + 0.01f * float(i);
        voice.settings.gains[0][1] = 0.5f;
        voice.settings.roomSend = 0.5f;
        change(voice.settings);
        frame.voices.push_back(std::move(voice));
    }
    frame.room = SettingsOf(ReverbPreset::Stoneroom);
    mixer.SetFrame(std::move(frame));

    float stereo[960];
    for (auto _ : state) mixer.Render(stereo, 480);
    AimForTime(state, 1);
}

void MixPlain(benchmark::State& state) {
    Mix(state, [](VoiceSettings&) {});
}
BENCHMARK(MixPlain)->Name("10 ms of sound: 64 voices in a room");

void MixFiltered(benchmark::State& state) {
    Mix(state, [](VoiceSettings& settings) {
        settings.lowPass = 3000;
        settings.highPass = 200;
        settings.reverb = SettingsOf(ReverbPreset::Room);
    });
}
BENCHMARK(MixFiltered)->Name("10 ms of sound: 64 voices with low-pass, high-pass and reverb");

void MixAll(benchmark::State& state) {
    Mix(state, [](VoiceSettings& settings) {
        settings.lowPass = 3000;
        settings.highPass = 200;
        settings.distortion = 0.3f;
        settings.chorus.emplace();
        settings.echo.emplace();
        settings.reverb = SettingsOf(ReverbPreset::Room);
    });
}
BENCHMARK(MixAll)->Name("10 ms of sound: 64 voices with all six filters");
}
