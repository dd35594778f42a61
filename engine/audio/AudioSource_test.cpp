#include "engine/audio/AudioSource.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioDevice.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/Microphone.h"
#include "engine/audio/ReverbZone.h"
#include "engine/audio/SourceFilters.h"
#include "engine/audio/mix/Effects.h"
#include "engine/audio/mix/Limiter.h"
#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/testing/TemporaryFolder.h"

#include <csignal>
#include <doctest/doctest.h>
#include <fstream>
#include <sys/stat.h>
#include <thread>

namespace {

std::shared_ptr<AudioClip> Clip(const char* text) {
    return LoadAsset(Json::Parse(text), static_cast<const AudioClip*>(nullptr));
}
std::shared_ptr<AudioClip> Hum() {
    return Clip(R"({"length": 0.5, "loop": true, "layers": [{"tone": 400}]})");
}

void AwaitOpened(const std::shared_ptr<Microphone>& microphone) {
    REQUIRE(microphone);
    for (int i = 0; i < 300 && microphone->IsOpening(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK(!microphone->IsOpening());
}

// A scene with ears at its origin, and what they hear.
struct Studio {
    Peer peer{{}};
    Peer::Scope scope{peer};
    std::vector<float> left, right;
    AudioListener& ears = GameObject::Create("ears").Add<AudioListener>();

    explicit Studio(bool records = true) {
        peer.Start();
        AudioMixer::Main().Set("MasterVolume", -14); // loud sounds stay below the limit
        if (!records) return;
        Audio::Record([this](const float* stereo, int frames) {
            for (int i = 0; i < frames; ++i)
                left.push_back(stereo[2 * i]), right.push_back(stereo[2 * i + 1]);
        });
    }

    AudioSource& Add(std::shared_ptr<AudioClip> clip, Vector3 position = {}) {
        AudioSource& source = GameObject::Create("source").Add<AudioSource>();
        source.transform.SetPosition(position);
        source.clip = std::move(clip);
        source.loop = true;
        source.dopplerLevel = 0;
        return source;
    }

    void Step(double seconds) {
        for (double time = 0; time < seconds - 1e-6; time += 0.02) peer.Frame(0.02);
    }

    // How loud the next tenth of a second is, both sides together.
    float Listen() {
        Step(0.06);
        left.clear(), right.clear();
        Step(0.1);
        return Sqrt(Power(left) + Power(right));
    }
    static float Power(const std::vector<float>& samples) {
        double power = 0;
        for (float sample : samples) power += sample * sample;
        return float(power / double(samples.size()));
    }
};
}

TEST_CASE("loudness follows distance, rolloff and blend") {
    Studio studio;
    AudioSource& source = studio.Add(Hum());
    source.Play();
    float full = studio.Listen();
    CHECK(full > 0.01f);

    Curve half = Curve::Linear({0, 1}, {1, 0});
    struct {
        Rolloff rolloff;
        float distance, blend, expected;
    } cases[] = {
        {Rolloff::Logarithmic, 1, 1, 1},      {Rolloff::Logarithmic, 4, 1, 0.5f},
        {Rolloff::Logarithmic, 100, 1, 0.1f}, {Rolloff::Linear, 2, 1, 1},
        {Rolloff::Linear, 11, 1, 0.5f},       {Rolloff::Linear, 21, 1, 0},
        {Rolloff::Custom, 5, 1, 0.75f},       {Rolloff::Linear, 21, 0, 1},
        {Rolloff::Linear, 21, 0.5f, 0.5f},
    };
    source.minDistance = 2;
    source.maxDistance = 20;
    source.rolloffCurve = half;
    source.bypassReverbZones = true;
    for (auto& c : cases) {
        CAPTURE(int(c.rolloff));
        CAPTURE(c.distance);
        CAPTURE(c.blend);
        source.rolloff = c.rolloff;
        source.spatialBlend = c.blend;
        source.transform.SetPosition({0, 0, c.distance});
        CHECK(studio.Listen() / full == doctest::Approx(c.expected).epsilon(0.02));
    }
}

TEST_CASE("a source is heard on its side, whichever way the ears turn") {
    Studio studio;
    AudioSource& source = studio.Add(Hum(), {3, 0, 0});
    source.spatialBlend = 1;
    source.Play();
    studio.Listen();
    CHECK(Studio::Power(studio.right) > 10 * Studio::Power(studio.left));
    studio.ears.transform.SetRotation(Quaternion::Euler({0, 180, 0}));
    studio.Listen();
    CHECK(Studio::Power(studio.left) > 10 * Studio::Power(studio.right));
    source.spread = 180; // from all around
    studio.Listen();
    CHECK(Studio::Power(studio.left) == doctest::Approx(Studio::Power(studio.right)).epsilon(0.01));

    studio.ears.SetEnabled(false); // without ears there is silence
    CHECK(studio.Listen() == 0);
}

TEST_CASE("without a sound card, sounds still end on time") {
    Studio studio(false);
    AudioSource& source = studio.Add(Clip(R"({"length": 1, "layers": [{"noise": "pink"}]})"));
    source.loop = false;
    source.Play();
    CHECK(source.IsPlaying());
    CHECK(source.clip->State() == AudioClip::DataState::Loaded);
    studio.Step(0.5);
    CHECK(source.ClipTime() == doctest::Approx(0.48).epsilon(0.05));
    source.SetClipTime(0.1f);
    studio.Step(0.8);
    CHECK(source.IsPlaying());
    studio.Step(0.2);
    CHECK(!source.IsPlaying());
    CHECK(source.ClipTime() == 0);
    CHECK(Audio::Now() == doctest::Approx(1.5));

    // A time that is set beforehand applies to the next start. Changing the clip stops the old one.
    source.SetClipTime(0.9f);
    source.Play();
    studio.Step(0.06);
    CHECK(source.ClipTime() > 0.9f);
    source.clip = Hum();
    CHECK(!source.IsPlaying());

    // One-shots play over the clip and end by themselves; a scheduled start counts as playing.
    source.PlayOneShot(Clip(R"({"length": 0.2, "layers": [{"noise": "pink"}]})"));
    CHECK(source.IsPlaying());
    studio.Step(0.3);
    CHECK(!source.IsPlaying());
    source.PlayAt(Audio::Now() + 0.2);
    studio.Step(0.1);
    CHECK(source.IsPlaying());
    CHECK(source.ClipTime() == 0);
    source.gameObject.SetActive(false);
    CHECK(!source.IsPlaying());
}

TEST_CASE("a pause holds all sources except the exempt ones") {
    Studio studio;
    AudioSource& world = studio.Add(Hum());
    AudioSource& music = studio.Add(Hum());
    world.loop = false;
    music.ignoreListenerPause = true;
    music.volume = 0.5f;
    world.Play();
    studio.Step(0.2);
    Audio::SetPaused(true);
    CHECK(!world.IsPlaying());
    CHECK(studio.Listen() == 0);
    float held = world.ClipTime();
    music.Play();
    CHECK(music.IsPlaying());
    CHECK(studio.Listen() > 0);
    studio.Step(1);
    CHECK(world.ClipTime() == held);
    Audio::SetPaused(false);
    CHECK(world.IsPlaying());
    studio.Step(0.4);
    CHECK(!world.IsPlaying());
}

TEST_CASE("filters on the object colour its sound, unless they are switched off") {
    Studio studio;
    AudioSource& source = studio.Add(Clip(R"({"length": 0.5, "loop": true, "layers": [{"tone": 4000}]})"));
    auto& filter = source.gameObject.Add<LowPassFilter>();
    filter.SetEnabled(false);
    source.Play();
    float full = studio.Listen();
    filter.SetEnabled(true);
    filter.cutoff = 500;
    CHECK(studio.Listen() < 0.05f * full);
    source.bypassEffects = true;
    CHECK(studio.Listen() == doctest::Approx(full).epsilon(0.01));
}

TEST_CASE("callbacks make and amplify sound, and its samples can be read") {
    Studio studio;
    AudioSource& source = studio.Add(nullptr);
    source.Play();
    CHECK(!source.IsPlaying()); // neither a clip nor a callback
    source.AddCallback(&studio, [phase = 0](float* samples, int frames, int) mutable {
        for (int i = 0; i < frames; ++i) samples[i] = phase++ % 100 < 50 ? 0.1f : -0.1f;
    });
    source.Play();
    float before = studio.Listen();
    source.AddCallback(&source, [](float* samples, int frames, int channels) {
        for (int i = 0; i < frames * channels; ++i) samples[i] *= 3;
    });
    CHECK(studio.Listen() == doctest::Approx(3 * before).epsilon(0.01));

    source.volume = 0.5f;
    source.spatialBlend = 1;
    source.transform.SetPosition({0, 0, 30}); // far away, but its samples are those of the source
    studio.Listen();
    float samples[1024], heard[1024];
    source.ReadOutput(samples);
    CHECK(Max(samples[0], -samples[0]) == doctest::Approx(0.15));
    CHECK(Max(samples[1023], -samples[1023]) == doctest::Approx(0.15));
    AudioListener::ReadOutput(heard);
    CHECK(heard[1023 - Limiter::Delay] == studio.left.back());
    CHECK(Abs(heard[1023]) < 0.01f);

    source.RemoveCallback(&studio);
    CHECK(studio.Listen() == 0);
}

TEST_CASE("sound runs through the mixer's groups, which the game turns up and down by name") {
    Studio studio;
    AudioMixer& mixer = AudioMixer::Main();
    CHECK(mixer.Groups("Master/World").size() > 1);
    CHECK(mixer.Groups("Master/World").front()->name == "World");
    CHECK(mixer.Groups("Master/Wor").empty());
    CHECK(!mixer.Set("WorldTaste", 1));
    CHECK(!mixer.Get("WorldTaste"));
    for (const char* name :
         {"MasterVolume", "MusicVolume", "SfxVolume", "VoiceVolume", "UISfxVolume", "UIVoiceVolume",
          "AmbianceVolume", "WorldVolume", "WorldLowpassCutoff", "WorldHighpassCutoff"}) {
        CAPTURE(name);
        CHECK(mixer.Get(name));
    }

    AudioSource& source = studio.Add(Hum());
    source.group = mixer.Groups("Master/World/Sfx").front();
    source.Play();
    float full = studio.Listen();
    CHECK(mixer.Set("WorldVolume", -20));
    CHECK(studio.Listen() == doctest::Approx(full / 10).epsilon(0.01));
    mixer.Set("WorldVolume", 0);
    mixer.Set("WorldHighpassCutoff", 4000);
    CHECK(studio.Listen() < full / 20);
    mixer.Set("WorldHighpassCutoff", 10);
    mixer.Set("MusicVolume", -80);
    CHECK(studio.Listen() == doctest::Approx(full).epsilon(0.01));
    source.group = mixer.Groups("Master/Music").front();
    CHECK(studio.Listen() == 0);
}

TEST_CASE("a listener in a reverb zone hears the room, except in sources that bypass it") {
    Studio studio;
    ReverbZone& zone = GameObject::Create("hall").Add<ReverbZone>();
    zone.preset = ReverbPreset::Auditorium;
    AudioSource& source = studio.Add(Clip(R"({"length": 0.2, "layers": [{"noise": "pink"}]})"));
    source.loop = false;
    auto tail = [&] {
        studio.Step(6); // the last reverb has faded
        source.Play();
        studio.Step(0.4);
        return studio.Listen();
    };
    float inside = tail();
    CHECK(inside > 0.001f);
    source.bypassReverbZones = true;
    CHECK(tail() == 0);
    source.bypassReverbZones = false;

    source.transform.SetPosition({NAN, 0, 0}); // refused: it stays where it was
    CHECK(tail() == doctest::Approx(inside).epsilon(0.1));

    zone.transform.SetPosition({0, 0, 12.5f}); // halfway out
    CHECK(tail() == doctest::Approx(inside / 2).epsilon(0.3));
    zone.transform.SetPosition({0, 0, 16});
    CHECK(tail() == 0);
}

TEST_CASE("with a sound card, its thread pulls the sound and moves the clock") {
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    Peer peer({.headless = false});
    Peer::Scope scope(peer);
    peer.Start();
    GameObject::Create("ears").Add<AudioListener>();
    AudioSource& source = GameObject::Create("source").Add<AudioSource>();
    source.clip = Clip(R"({"length": 0.1, "layers": [{"tone": 400}]})");
    source.Play();
    std::atomic<float> loudest = 0;
    Audio::Record([&](const float* stereo, int frames) {
        for (int i = 0; i < 2 * frames; ++i) loudest = Max(loudest, stereo[i]);
    });
    CHECK(source.IsPlaying());
    for (int i = 0; i < 300 && source.IsPlaying(); ++i) {
        source.volume = i % 2 ? 1 : 0.9f;
        if (i == 3) source.PlayOneShot(source.clip);
        peer.Frame(0.01);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    Audio::Record(nullptr);
    CHECK(!source.IsPlaying());
    CHECK(source.clip->State() == AudioClip::DataState::Loaded);
    CHECK(Audio::Now() >= 0.1);
    CHECK(loudest > 0.01f);

    auto microphone = Microphone::Open("", 16000);
    REQUIRE(microphone);
    float samples[4000];
    size_t count = 0;
    for (int i = 0; i < 100 && count < 1600; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        count += microphone->Read(samples);
    }
    CHECK(count >= 1600);
    std::string warning;
    LogWatcher watcher([&](LogLevel, std::string_view line, std::string_view) { warning = line; });
    AwaitOpened(Microphone::Open("no such thing", 16000));
    CHECK(warning.find("no such thing") != warning.npos);
}

TEST_CASE("while the sound server hangs or has ended, time goes on, and then it plays on") {
    TemporaryFolder folder;
    std::string server = folder / "server";
    REQUIRE(mkfifo(server.c_str(), 0600) == 0); // opens once somebody reads from it
    signal(SIGPIPE, SIG_IGN);
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", server.c_str(), 1);
    Peer peer({.headless = false});
    Peer::Scope scope(peer);
    peer.Start();
    std::atomic<int> ownSamples = 0, cardSamples = 0;
    Audio::Record([&, own = std::this_thread::get_id()](const float*, int frames) {
        (std::this_thread::get_id() == own ? ownSamples : cardSamples) += frames;
    });
    auto hears = [&](std::atomic<int>& samples) {
        samples = 0;
        for (int i = 0; i < 3000 && samples < SampleRate / 10; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            peer.Frame(0.05);
        }
        return samples >= SampleRate / 10;
    };
    CHECK(hears(ownSamples));
    std::fstream pipe(server, std::ios::in | std::ios::out);
    CHECK(hears(cardSamples));
    pipe.close(); // from now on it refuses all sound
    CHECK(hears(ownSamples));
    std::filesystem::remove(server); // a file will take its place
    CHECK(hears(cardSamples));
    Audio::Record(nullptr);
}

// SDL 3 opens no files as microphones.
TEST_CASE("a sound card and a microphone that have stalled hold nothing up" *
          doctest::skip(AudioDevice::HasSdl3())) {
    TemporaryFolder folder;
    std::fstream pipes[2]; // nobody reads from the first, or writes to the second
    for (int i = 0; i < 2; ++i) {
        std::string path = folder / std::to_string(i);
        REQUIRE(mkfifo(path.c_str(), 0600) == 0);
        pipes[i].open(path, std::ios::in | std::ios::out);
    }
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", (folder / "0").c_str(), 1);
    auto peer = std::make_unique<Peer>(Peer::Options{.headless = false});
    auto scope = std::make_unique<Peer::Scope>(*peer);
    peer->Start();
    auto microphone = Microphone::Open(folder / "1", 16000);
    AwaitOpened(microphone);
    std::this_thread::sleep_for(std::chrono::milliseconds(500)); // the first is full now

    auto start = std::chrono::steady_clock::now();
    microphone.reset();
    std::ofstream(folder / "silence").close();
    AwaitOpened(Microphone::Open(folder / "silence", 16000));
    std::string stuck = folder / "stuck";
    REQUIRE(mkfifo(stuck.c_str(), 0600) == 0);
    CHECK(Microphone::Open(stuck, 16000)->IsOpening());
    CHECK(!Microphone::Find(stuck));
    scope.reset();
    peer.reset();
    CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(3));
    std::fstream(stuck, std::ios::in | std::ios::out).close(); // whoever waits for it can end
    pipes[0].ignore((1 << 16) + 1); // the last samples have arrived, so the thread can end
    signal(SIGPIPE, SIG_IGN);       // it might write some more when the pipe is closed
}
