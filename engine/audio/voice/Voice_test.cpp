// A voice from the microphone to other players' ears.
#include "engine/audio/voice/VoicePlayer.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Microphone.h"
#include "engine/audio/mix/Effects.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/testing/TemporaryFolder.h"

#include <SDL2/SDL.h>
#include <doctest/doctest.h>
#include <fstream>
#include <sys/stat.h>
#include <thread>

namespace {
// Three words with pauses, and a room that hums.
constexpr const char* Talk = R"({"length": 4, "loudness": -20, "layers": [
    {"tone": 300, "wave": "saw", "lowPass": 2000, "at": 0.5, "hold": 0.6, "decay": 0.1},
    {"tone": 200, "wave": "saw", "lowPass": 2000, "at": 2.2, "hold": 0.6, "decay": 0.1},
    {"tone": 120, "volume": -50}]})";

struct Heard {
    std::vector<float> left;
    int packets = 0, largest = 0;

    // How loud it was in a part of the time.
    float Level(double from, double to) const {
        double power = 0;
        size_t first = size_t(from * SampleRate), last = size_t(to * SampleRate);
        for (size_t i = first; i < last; ++i) power += double(left[i] * left[i]);
        return float(std::sqrt(power / double(last - first)));
    }
};

Heard Talk4Seconds(float loss, VoiceActivation activation = VoiceActivation::ByLevel) {
    Peer peer{{}};
    Peer::Scope scope{peer};
    peer.Start();
    Heard heard;
    GameObject::Create("ears").Add<AudioListener>();
    Audio::Record([&](const float* stereo, int frames) {
        for (int i = 0; i < frames; ++i) heard.left.push_back(stereo[2 * i]);
    });
    auto& player = GameObject::Create("mouth").Add<VoicePlayer>();
    Microphone::StandIn(LoadAsset(Json::Parse(Talk), static_cast<const AudioClip*>(nullptr)));
    VoiceRecorder recorder("");
    Random random(5);
    std::vector<VoicePacket> late; // every tenth arrives after the next one
    for (int frame = 0; frame < 240; ++frame) {
        for (VoicePacket& packet : recorder.Take(activation, 1)) {
            ++heard.packets;
            heard.largest = std::max(heard.largest, int(packet.sound.size()));
            if (random.Value() < loss) continue;
            if (heard.packets % 10 == 0) {
                late.push_back(packet);
                continue;
            }
            player.Receive(packet);
            for (VoicePacket& each : late) player.Receive(each);
            late.clear();
        }
        peer.Frame(1 / 60.0);
    }
    CHECK(!player.IsSpeaking());
    return heard;
}
}

TEST_CASE("a voice is heard as it was spoken, even when packets are lost") {
    Heard whole = Talk4Seconds(0), lossy = Talk4Seconds(0.1f);
    CHECK(whole.packets < 110); // of 200: nothing is sent in the pauses
    CHECK(whole.largest < 120);
    for (const Heard* heard : {&whole, &lossy}) {
        CHECK(heard->Level(0.1, 0.5) < 0.001f);
        CHECK(heard->Level(1.8, 2.2) < 0.001f);
        // No part of a word is missing.
        for (double time : {0.75, 0.85, 0.95, 1.05, 2.45, 2.55, 2.65, 2.75})
            CHECK(heard->Level(time, time + 0.1) > whole.Level(0.8, 1.1) * 0.5f);
    }
    CHECK(Talk4Seconds(0, VoiceActivation::Off).packets == 0);
}

TEST_CASE("a microphone is followed when it is plugged in and out") {
    Peer peer{{}};
    Peer::Scope scope{peer};
    peer.Start();
    VoiceRecorder recorder("headset");
    auto packetsIn2Seconds = [&] {
        size_t packets = 0;
        for (int frame = 0; frame < 120; ++frame) {
            packets += recorder.Take(VoiceActivation::Open, 1).size();
            peer.Frame(1 / 60.0);
        }
        return packets;
    };
    auto clip = LoadAsset(Json::Parse(Talk), static_cast<const AudioClip*>(nullptr));
    CHECK(packetsIn2Seconds() == 0);
    for (int i = 0; i < 2; ++i) {
        Microphone::StandIn(clip);
        CHECK(packetsIn2Seconds() > 40);
        Microphone::StandIn(nullptr);
        packetsIn2Seconds();
        CHECK(packetsIn2Seconds() == 0);
        CHECK(recorder.Loudness() == 0);
    }
}

TEST_CASE("a microphone that takes long to open is heard in the end, and holds up no frame") {
    TemporaryFolder folder;
    std::string headset = folder / "headset";
    REQUIRE(mkfifo(headset.c_str(), 0600) == 0); // opens once somebody writes to it
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", (folder / "speakers").c_str(), 1);
    setenv("SDL_DISKAUDIOFILEIN", headset.c_str(), 1);
    Peer peer({.headless = false});
    Peer::Scope scope(peer);
    peer.Start();
    VoiceRecorder recorder("");
    int longFrames = 0;
    size_t packets = 0;
    auto record = [&](int frames) {
        for (int frame = 0; frame < frames && packets == 0; ++frame) {
            auto start = std::chrono::steady_clock::now();
            packets += recorder.Take(VoiceActivation::Open, 1).size();
            SDL_Event event;
            while (SDL_PollEvent(&event)) continue; // as windows do
            longFrames += std::chrono::steady_clock::now() - start > std::chrono::milliseconds(300);
            peer.Frame(0.05);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
    };
    record(60);
    CHECK(packets == 0);
    std::ofstream(headset).close();
    record(500);
    CHECK(packets > 0);
    CHECK(longFrames == 0);
}

TEST_CASE("packets that hold no sound, or too much of it, are not played") {
    Random random(1);
    int played = 0;
    for (int i = 0; i < 2000; ++i) {
        std::vector<uint8_t> noise(size_t(random.Int(0, 250)));
        for (uint8_t& byte : noise) byte = uint8_t(random.Int(0, 256));
        if (!VoicePlayer::IsSound(noise)) continue;
        ++played;
        CHECK(noise.size() <= VoicePacket::MaxBytes);
    }
    CHECK(played > 0); // noise of the right length is harmless
    CHECK(!VoicePlayer::IsSound({}));
}

TEST_CASE("a fan is not sent for long, and cuts no words off") {
    Peer peer{{}};
    Peer::Scope scope{peer};
    peer.Start();
    Microphone::StandIn(LoadAsset(Json::Parse(R"({"length": 12, "loudness": -20, "layers": [
        {"noise": "pink", "lowPass": 3000, "at": 1, "volume": -15},
        {"speech": "Put the bucket on the belt", "at": 10}]})"),
                                  static_cast<const AudioClip*>(nullptr)));
    VoiceRecorder recorder("");
    size_t fan = 0;
    std::optional<double> heardAt;
    for (int frame = 0; frame < 11 * 60; ++frame) {
        size_t packets = recorder.Take(VoiceActivation::ByLevel, 1).size();
        if (Time::Unscaled() < 9.9) fan += packets;
        if (Time::Unscaled() > 10 && packets > 0 && !heardAt) heardAt = Time::Unscaled();
        peer.Frame(1 / 60.0);
    }
    CHECK(fan < 100); // of 445
    REQUIRE(heardAt);
    CHECK(*heardAt < 10.15);
}

TEST_CASE("players are equally loud on quiet and loud microphones, and can still shout") {
    struct Said {
        float talk = 0, shout = 0;
    };
    auto listen = [](int decibels) {
        Peer peer{{}};
        Peer::Scope scope{peer};
        peer.Start();
        std::string words = R"(, "length": 30, "layers": [
            {"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 28, "every": 1},
            {"tone": 200, "wave": "saw", "at": 28, "hold": 0.6, "decay": 0.1, "volume": 12}]})";
        Microphone::StandIn(LoadAsset(Json::Parse(fmt::format(R"({{"loudness": {}{})", decibels, words)),
                                      static_cast<const AudioClip*>(nullptr)));
        VoiceRecorder recorder("");
        Said said;
        for (int frame = 0; frame < 30 * 60; ++frame) {
            recorder.Take(VoiceActivation::ByLevel, 1);
            float& loudest = frame < 28 * 60 ? said.talk : said.shout;
            if (frame > 20 * 60) loudest = std::max(loudest, recorder.Loudness());
            peer.Frame(1 / 60.0);
        }
        return said;
    };
    Said usual = listen(-20);
    CHECK(usual.shout > 2 * usual.talk);
    CHECK(usual.shout < 0.95f); // it doesn't crackle
    for (int decibels : {-30, -10}) {
        Said said = listen(decibels);
        CHECK(Abs(said.talk / usual.talk - 1) < 0.3f);
        CHECK(Abs(said.shout / usual.shout - 1) < 0.3f);
    }
}

TEST_CASE("typing doesn't make a voice louder, nor does what is said while the microphone is off") {
    constexpr const char* Keys = R"({"loudness": -35, "length": 30, "layers": [
        {"noise": "white", "decay": 0.03, "times": 150, "every": 0.2}]})";
    constexpr const char* Whispers = R"({"loudness": -35, "length": 30, "layers": [
        {"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 30, "every": 1}]})";
    constexpr const char* Words = R"({"loudness": -20, "length": 2, "layers": [
        {"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 2, "every": 1}]})";
    Peer peer{{}};
    Peer::Scope scope{peer};
    peer.Start();
    VoiceRecorder recorder("");
    auto loudest = [&](const char* sound, VoiceActivation activation) {
        Microphone::StandIn(LoadAsset(Json::Parse(sound), static_cast<const AudioClip*>(nullptr)));
        float loudest = 0;
        for (int frame = 0; frame < 30 * 60; ++frame) {
            recorder.Take(activation, 1);
            loudest = std::max(loudest, recorder.Loudness());
            peer.Frame(1 / 60.0);
        }
        recorder.Rest();
        return loudest;
    };
    float usual = loudest(Words, VoiceActivation::ByLevel);
    CHECK(loudest(Keys, VoiceActivation::ByLevel) > 0);
    CHECK(loudest(Words, VoiceActivation::ByLevel) < 1.3f * usual);
    loudest(Whispers, VoiceActivation::Off);
    CHECK(loudest(Words, VoiceActivation::ByLevel) < 1.3f * usual);
}

static float LoudestWithin(int seconds, VoiceRecorder& recorder, Peer& peer) {
    float loudest = 0;
    for (int frame = 0; frame < seconds * 60; ++frame) {
        recorder.Take(VoiceActivation::ByLevel, 1);
        loudest = std::max(loudest, recorder.Loudness());
        peer.Frame(1 / 60.0);
    }
    return loudest;
}

TEST_CASE("music in the room is not raised to the loudness of a voice, and makes no voice louder") {
    Peer peer{{}};
    Peer::Scope scope{peer};
    peer.Start();
    Microphone::StandIn(LoadAsset(Json::Parse(R"({"loudness": -20, "length": 200, "layers": [
        {"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 20, "every": 1},
        {"tone": 300, "wave": "saw", "hold": 0.3, "decay": 0.1, "times": 60, "every": 0.5, "at": 20, "volume": -20},
        {"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 5, "every": 1, "at": 50},
        {"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 145, "every": 1, "at": 55, "volume": -18}]})"),
                                  static_cast<const AudioClip*>(nullptr)));
    VoiceRecorder recorder("");
    auto loudest = [&](int seconds) { return LoudestWithin(seconds, recorder, peer); };
    loudest(15);
    float voice = loudest(5);
    loudest(25); // music alone
    CHECK(loudest(5) < 0.2f * voice);
    CHECK(loudest(5) < 1.3f * voice);
    loudest(135); // since then, the microphone has been turned down
    CHECK(loudest(5) > 0.5f * voice);
}

TEST_CASE("a speaker is as loud as before when the microphone has been closed for a while") {
    Peer peer{{}};
    Peer::Scope scope{peer};
    peer.Start();
    Microphone::StandIn(LoadAsset(Json::Parse(R"({"loudness": -35, "length": 20, "layers": [
        {"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 20, "every": 1}]})"),
                                  static_cast<const AudioClip*>(nullptr)));
    VoiceRecorder recorder("");
    auto loudest = [&](int seconds) { return LoudestWithin(seconds, recorder, peer); };
    float stranger = loudest(1);
    loudest(14);
    float known = loudest(4);
    CHECK(known > 2 * stranger);
    recorder.Rest();
    CHECK(recorder.Loudness() == 0);
    CHECK(Abs(loudest(2) / known - 1) < 0.2f);
}

TEST_CASE("a quiet voice is raised while others talk far away, but not while it may be their echo") {
    auto sound = [](int decibels) {
        return LoadAsset(Json::Parse(fmt::format(R"({{"loudness": {}, "length": 20, "layers": [
            {{"tone": 200, "wave": "saw", "hold": 0.6, "decay": 0.1, "times": 20, "every": 1}}]}})",
                                                 decibels)),
                         static_cast<const AudioClip*>(nullptr));
    };
    auto loudestBeside = [&](float distance, float spatialBlend = 1) {
        Peer peer{{}};
        Peer::Scope scope{peer};
        peer.Start();
        GameObject::Create("ears").Add<AudioListener>();
        auto& other = GameObject::Create("other").Add<VoicePlayer>();
        other.transform.SetPosition({distance, 0, 0});
        other.gameObject.Get<AudioSource>()->spatialBlend = spatialBlend;
        Microphone::StandIn(sound(-20));
        std::vector<VoicePacket> words;
        for (VoiceRecorder friendly(""); words.size() < 20; peer.Frame(1 / 50.0))
            for (VoicePacket& packet : friendly.Take(VoiceActivation::Open, 1)) words.push_back(packet);

        Microphone::StandIn(sound(-35));
        VoiceRecorder recorder("");
        float loudest = 0;
        for (int frame = 0; frame < 18 * 50; ++frame) {
            VoicePacket packet = words[size_t(frame) % words.size()];
            packet.number = uint16_t(frame);
            other.Receive(std::move(packet));
            recorder.Take(VoiceActivation::ByLevel, 1);
            loudest = std::max(loudest, recorder.Loudness());
            peer.Frame(1 / 50.0);
        }
        return loudest;
    };
    CHECK(loudestBeside(30) > 2 * loudestBeside(1));
    CHECK(loudestBeside(30) > 2 * loudestBeside(30, 0)); // as in dreams, where everybody is near
}
