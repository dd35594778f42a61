// What a player hears in the rooms. EGGSHIFT_PICTURES=FOLDER keeps it there as 16-bit WAV files.
#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioMixer.h"
#include "engine/audio/Loudness.h"
#include "engine/audio/Microphone.h"
#include "engine/audio/WavWriter.h"
#include "engine/base/Log.h"
#include "game/broadcast/PADirector.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

#include <cmath>

namespace {
struct Heard {
    PlayingMember& listener;
    std::vector<float> samples; // left and right in turn
    bool listens = false;

    Heard(PlayingMember& member) : listener(member) {
        listener.Do([&] { // from the beginning, because sounds are only made for somebody
            Audio::Record([&](const float* stereo, int frames) {
                if (listens) samples.insert(samples.end(), stereo, stereo + 2 * frames);
            });
        });
    }
    ~Heard() {
        listener.Do([] { Audio::Record(nullptr); });
    }
    Heard& Listen(PlayerCrew& crew, double seconds) {
        samples.clear();
        listens = true;
        crew.Run(seconds);
        listens = false;
        return *this;
    }
    float Peak() const {
        float peak = 0;
        for (float sample : samples) peak = Max(peak, Abs(sample));
        return peak;
    }
    float Lufs() const {
        Loudness loudness;
        loudness.Add(samples.data(), int(samples.size() / 2));
        return loudness.Integrated();
    }
    void Keep(const std::string& name) const {
        const char* folder = getenv("EGGSHIFT_PICTURES");
        if (!folder) return;
        WavWriter(fmt::format("{}/{}.wav", folder, name)).Add(samples.data(), int(samples.size() / 2));
    }
};
}

TEST_CASE("every room has its ambience, and none is too loud" * doctest::test_suite("heard")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    Heard heard(host);
    host.BeginShift();
    host.Do([] {
        PADirector::DebugMute("on"); // its speech would lower the rooms' volume
        for (const char* other : {"MusicVolume", "UISfxVolume"}) AudioMixer::Main().Set(other, -80);
    });
    crew.Run(2);
    const char* seconds = getenv("EGGSHIFT_PICTURES") ? "8" : "2";
    struct {
        const char* name;
        Vector3 place;
    } rooms[] = {{"hall", {8, 0, -14}},     {"quarters", {0, 0, -21}},      {"break-room", {25, 0, -9}},
                 {"office", {24, 0, 8}},    {"garage", {-26, 0, 2}},        {"depot", {-12.7f, 0, 22}},
                 {"archive", {14, 0, -22}}, {"plant-room", {12.7f, 0, 22}}, {"lab", {0, 0, 28}},
                 {"tunnel", {-24, 0, 12}},  {"shop", {-14.3f, 0, -22}}};
    for (auto& room : rooms) {
        host.Stand(room.place, room.place + Vector3(0, 1.6f, 3));
        crew.Run(2.5); // one room's ambience fades into the next
        heard.Listen(crew, std::atof(seconds));
        CAPTURE(std::string(room.name));
        LogInfo("{:12} {:6.1f} LUFS, peak {:6.1f} dB", room.name, heard.Lufs(),
                20 * std::log10(heard.Peak()));
        CHECK(heard.Lufs() > -45);
        CHECK(heard.Lufs() < -28); // even with some single sound at that moment
        CHECK(heard.Peak() < 0.9f);
        heard.Keep(room.name);
    }
}

TEST_CASE("friends 8 m away are understood in the hall" * doctest::test_suite("heard")) {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Heard heard(host);
    host.Do([] {
        for (const char* other : {"MusicVolume", "UISfxVolume", "UIVoiceVolume"})
            AudioMixer::Main().Set(other, -80);
    });
    host.Stand({8, 0, -14}, {0, 1.6f, -14});
    guest.Stand({0, 0, -14}, {8, 1.6f, -14});
    crew.Run(3);
    float air = heard.Listen(crew, 2).Lufs();
    guest.Do([] {
        Microphone::StandIn(LoadAsset(
            Json::Parse(
                R"({"length": 6, "loudness": -20, "layers": [{"speech": "I am standing on the other side of the egg"}]})"),
            static_cast<const AudioClip*>(nullptr)));
    });
    crew.Run(0.5);
    CHECK(heard.Listen(crew, 3).Lufs() > air + 3);
}
