// What a player hears in the rooms. With EGGSHIFT_PICTURES=FOLDER it stays there as WAV files of 16 bits.
#include "engine/audio/Audio.h"
#include "engine/audio/mix/Voice.h"
#include "engine/base/Log.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

#include <cmath>
#include <fstream>

namespace {
struct Heard {
    std::vector<float> samples; // left and right by turns

    float Peak() const {
        float peak = 0;
        for (float sample : samples) peak = Max(peak, Abs(sample));
        return peak;
    }
    float Decibels() const {
        double power = 0;
        for (float sample : samples) power += double(sample * sample);
        return float(10 * std::log10(power / double(samples.size()) + 1e-12));
    }
    void Keep(const std::string& name) const {
        const char* folder = getenv("EGGSHIFT_PICTURES");
        if (!folder) return;
        std::ofstream file(std::string(folder) + "/" + name + ".wav", std::ios::binary);
        auto put = [&](uint32_t value, int bytes) {
            for (int i = 0; i < bytes; ++i) file.put(char(value >> (8 * i)));
        };
        auto size = uint32_t(samples.size() * 2);
        file << "RIFF", put(36 + size, 4), file << "WAVEfmt ", put(16, 4), put(1, 2), put(2, 2);
        put(SampleRate, 4), put(SampleRate * 4, 4), put(4, 2), put(16, 2), file << "data", put(size, 4);
        for (float sample : samples) put(uint16_t(int16_t(Clamp(sample, -1.0f, 1.0f) * 32767)), 2);
    }
};
}

TEST_CASE("every room has its air, and none is too loud" * doctest::test_suite("heard")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    Heard heard;
    bool listens = false;
    host.Do([&] { // from the beginning: sounds are only made for somebody
        Audio::Record([&](const float* stereo, int frames) {
            if (listens) heard.samples.insert(heard.samples.end(), stereo, stereo + 2 * frames);
        });
    });
    host.BeginShift();
    crew.Run(2);
    const char* seconds = getenv("EGGSHIFT_PICTURES") ? "8" : "2";
    struct {
        const char* name;
        Vector3 place;
    } rooms[] = {{"hall", {8, 0, -14}},     {"quarters", {0, 0, -21}},      {"break-room", {25, 0, -9}},
                 {"office", {24, 0, 8}},    {"garage", {-26, 0, 2}},        {"depot", {-12.7f, 0, 22}},
                 {"archive", {14, 0, -22}}, {"plant-room", {12.7f, 0, 22}}, {"lab", {0, 0, 28}},
                 {"tunnel", {-24, 0, 12}}};
    for (auto& room : rooms) {
        host.Stand(room.place, room.place + Vector3(0, 1.6f, 3));
        crew.Run(2.5); // one room's air fades into the next
        heard.samples.clear();
        listens = true;
        crew.Run(std::atof(seconds));
        listens = false;
        CAPTURE(std::string(room.name));
        LogInfo("{:12} mean {:6.1f} dB, peak {:6.1f} dB", room.name, heard.Decibels(),
                20 * std::log10(heard.Peak()));
        CHECK(heard.Decibels() > -62);
        CHECK(heard.Decibels() < -20);
        CHECK(heard.Peak() < 0.9f);
        heard.Keep(room.name);
    }
    host.Do([] { Audio::Record(nullptr); });
}
