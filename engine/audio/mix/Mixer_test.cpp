#include "engine/audio/mix/Mixer.h"

#include "engine/math/Scalar.h"

#include <doctest/doctest.h>

namespace {

std::shared_ptr<ClipData> MakeClip(int frames, const std::function<float(int)>& sample) {
    auto clip = std::make_shared<ClipData>();
    for (int i = 0; i < frames; ++i) clip->samples.push_back(int16_t(RoundToInt(sample(i) * 32767)));
    clip->frames = clip->ready = frames;
    return clip;
}

auto Tone(float hertz) {
    return [hertz](int i) { return 0.25f * Sin(2 * Pi * hertz * float(i) / SampleRate); };
}

// A voice that plays a clip into the left ear.
VoiceFrame MakeVoice(const std::shared_ptr<ClipData>& clip, int64_t start = 0, double position = 0) {
    VoiceFrame voice{std::make_shared<Voice>(), {}, {std::make_shared<Playback>()}};
    voice.playbacks[0]->clip = clip;
    voice.playbacks[0]->startClock = start;
    voice.playbacks[0]->position = position;
    voice.playbacks[0]->exact = true;
    return voice;
}

// The left channel's output. The odd block size is what a sound card may ask for.
std::vector<float> Render(Mixer& mixer, int frames) {
    std::vector<float> stereo(size_t(frames) * 2), left;
    for (int done = 0; done < frames; done += 611)
        mixer.Render(&stereo[size_t(done) * 2], std::min(frames - done, 611));
    for (size_t i = 0; i < stereo.size(); i += 2) left.push_back(stereo[i]);
    return left;
}

float Level(const std::vector<float>& samples, size_t from = 0, size_t to = SIZE_MAX) {
    double power = 0;
    to = std::min(to, samples.size());
    for (size_t i = from; i < to; ++i) power += samples[i] * samples[i];
    return Sqrt(float(power / double(to - from)));
}

std::vector<float> RenderWith(const std::shared_ptr<ClipData>& clip, int frames,
                              const std::function<void(VoiceSettings&)>& change) {
    Mixer mixer;
    MixFrame frame;
    frame.voices = {MakeVoice(clip)};
    change(frame.voices[0].settings);
    mixer.SetFrame(std::move(frame));
    return Render(mixer, frames);
}
}

TEST_CASE("clips start and loop on the exact sample") {
    auto click = MakeClip(500, [](int i) { return i == 0 ? 0.5f : 0; });
    Mixer mixer;
    MixFrame frame;
    frame.voices = {MakeVoice(click, 1000),
                    MakeVoice(click, 1000, 430)}; // the second is 70 samples from its end
    for (VoiceFrame& voice : frame.voices) voice.settings.loop = true;
    mixer.SetFrame(std::move(frame));

    std::vector<float> heard = Render(mixer, 4000);
    std::vector<int> clicks;
    for (size_t i = 0; i < heard.size(); ++i)
        if (heard[i] > 0.4f) clicks.push_back(int(i));
    CHECK(clicks == std::vector{1000, 1070, 1500, 1570, 2000, 2070, 2500, 2570, 3000, 3070, 3500, 3570});
    CHECK(mixer.Clock() == 4000);
}

TEST_CASE("a clip takes the same time whether it is heard or not") {
    auto clip = MakeClip(10000, Tone(440));
    std::vector<float> nothing;
    int64_t ends[2];
    for (bool heard : {false, true}) {
        Mixer mixer;
        VoiceFrame voice = MakeVoice(clip, 300);
        voice.settings.pitch = 1.25f;
        MixFrame frame;
        frame.voices = {voice};
        mixer.SetFrame(std::move(frame));
        std::vector<float> out(200);
        while (!voice.playbacks[0]->ended) mixer.Render(heard ? out.data() : nullptr, 100);
        ends[heard] = mixer.Clock();
    }
    CHECK(ends[0] == 8300);
    CHECK(ends[1] == 8300);
}

TEST_CASE("low-pass and high-pass keep their side of the cutoff") {
    struct {
        float lowPass, highPass, hertz, low, high; // how much of the tone is left
    } cases[] = {{1000, 10, 100, 0.97f, 1.03f}, {1000, 10, 1000, 0.68f, 0.74f},
                 {1000, 10, 8000, 0, 0.02f},    {22000, 1000, 8000, 0.97f, 1.03f},
                 {22000, 1000, 100, 0, 0.02f},  {22000, 10, 9000, 0.97f, 1.03f}};
    for (auto& c : cases) {
        CAPTURE(c.hertz);
        CAPTURE(c.lowPass);
        auto heard = RenderWith(MakeClip(48000, Tone(c.hertz)), 48000, [&](VoiceSettings& settings) {
            settings.lowPass = c.lowPass;
            settings.highPass = c.highPass;
        });
        float left = Level(heard, 10000) / (0.25f * Sqrt(0.5f));
        CHECK(left >= c.low);
        CHECK(left <= c.high);
    }
}

TEST_CASE("an echo returns after its delay, weaker each time") {
    auto click = MakeClip(100, [](int i) { return i == 0 ? 0.5f : 0; });
    auto heard = RenderWith(click, 48000, [](VoiceSettings& settings) {
        settings.echo = EchoSettings{.delay = 250, .decayRatio = 0.5f, .wetMix = 0.8f, .dryMix = 0.5f};
    });
    CHECK(heard[0] == doctest::Approx(0.25).epsilon(0.01));
    CHECK(heard[12000] == doctest::Approx(0.4).epsilon(0.01));
    CHECK(heard[24000] == doctest::Approx(0.2).epsilon(0.01));
    CHECK(heard[36000] == doctest::Approx(0.1).epsilon(0.01));
}

TEST_CASE("distortion adds overtones, chorus sways") {
    auto tone = MakeClip(96000, Tone(300));
    auto overtone = [](const std::vector<float>& samples) { // what is left far above the tone
        PassFilter pass;
        pass.Set(PassFilter::HighPass, 1800, 1);
        std::vector<float> high = samples;
        pass.Process(high.data(), int(high.size()));
        return Level(high, 10000) / Level(samples, 10000);
    };
    auto clean = RenderWith(tone, 48000, [](VoiceSettings&) {});
    auto harsh = RenderWith(tone, 48000, [](VoiceSettings& settings) { settings.distortion = 0.9f; });
    CHECK(overtone(harsh) > 2 * overtone(clean));
    CHECK(Level(harsh) > Level(clean));

    auto swaying = RenderWith(tone, 96000, [](VoiceSettings& settings) {
        settings.chorus = ChorusSettings{.rate = 2, .depth = 0.1f};
    });
    float least = 1, most = 0;
    for (size_t i = 10000; i + 2400 < swaying.size(); i += 2400) {
        least = Min(least, Level(swaying, i, i + 2400));
        most = Max(most, Level(swaying, i, i + 2400));
    }
    CHECK(most > 1.3f * least);
}

TEST_CASE("a room rings as long as its numbers say") {
    auto burst = MakeClip(2400, [](int i) { return 0.5f * Sin(float(i * i) * 0.01f); });
    for (ReverbPreset preset : {ReverbPreset::Room, ReverbPreset::Stoneroom, ReverbPreset::Auditorium}) {
        ReverbSettings room = SettingsOf(preset);
        CAPTURE(room.decayTime);
        auto heard = RenderWith(burst, int(SampleRate * (room.decayTime + 1)), [&](VoiceSettings& settings) {
            settings.reverb = room;
            settings.lowPass = 1000; // high frequencies fade sooner
        });
        // Between a tenth and half of its decay time it drops by 24 dB.
        size_t early = size_t(SampleRate * (0.1f + 0.1f * room.decayTime)),
               late = early + size_t(SampleRate * 0.4f * room.decayTime);
        size_t window = size_t(SampleRate * room.decayTime / 10);
        float sunk = 20 * std::log10(Level(heard, early, early + window) / Level(heard, late, late + window));
        CHECK(sunk > 18);
        CHECK(sunk < 30);
    }
}

TEST_CASE("the 64 most important voices are heard, the others carry on in silence") {
    auto steady = MakeClip(48000, [](int) { return 0.01f; });
    Mixer mixer;
    std::vector<VoiceFrame> voices;
    for (int i = 0; i < 70; ++i) {
        voices.push_back(MakeVoice(steady));
        voices.back().settings.priority = i < 6 ? 10 : 128;
        voices.back().settings.volume = i < 6 ? 0.5f : i < 20 ? 0.2f : 1; // among equals, the louder ones win
    }
    auto hand = [&] {
        MixFrame frame;
        frame.voices = voices;
        mixer.SetFrame(std::move(frame));
    };
    hand();
    CHECK(Render(mixer, 4800)[4000] == doctest::Approx(0.01 * (6 * 0.5 + 8 * 0.2 + 50)).epsilon(0.001));

    voices.resize(66); // four louder ones leave room for four that were silent
    hand();
    CHECK(Render(mixer, 4800)[4000] == doctest::Approx(0.01 * (6 * 0.5 + 12 * 0.2 + 46)).epsilon(0.001));
    for (VoiceFrame& voice : voices) CHECK(voice.playbacks[0]->position == 9600);
}
