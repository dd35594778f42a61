// Players who talk, and what others hear.
#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/Microphone.h"
#include "engine/objects/GameObject.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/daycycle/BreakManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/body/PlayerMask.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/player/voice/PlayerVoiceChat.h"
#include "game/settings/Settings.h"

#include <algorithm>
#include <doctest/doctest.h>
#include <unordered_set>

namespace {
constexpr Vector3 Ears{-30, 0, 5};

struct Level {
    float left = 0, right = 0;
    float Both() const { return Sqrt(left * left + right * right); }
};

void BeginToTalk(PlayingMember& member) {
    member.Do([] {
        Microphone::StandIn(LoadAsset(Json::Parse(R"({"length": 60, "loudness": -20, "layers": [
            {"tone": [150, 300], "wave": "saw", "hold": 0.2, "decay": 0.1, "times": 300, "every": 0.2}]})"),
                                      static_cast<const AudioClip*>(nullptr)));
    });
}

// The host hears what a member says over a bad connection.
struct Conversation {
    PlayerCrew crew{1};
    PlayingMember &listener = crew.Host(), &speaker = crew.Join({.delay = 0.08, .jitter = 0.01, .loss = 0.1});

    Conversation() {
        BeginToTalk(speaker);
        crew.RunUntil([&] { return speaker.InWorld(); }, 30);
        listener.Stand(Ears, Ears + Vector3{0, 1.6f, 5});
        crew.Run(1);
    }
    Level Hear(Vector3 from) {
        speaker.Stand(Ears + from, Ears);
        crew.Run(0.6);
        return Hear();
    }
    Level Hear() {
        Level power;
        size_t count = 0;
        listener.Do([&] {
            Audio::Record([&](const float* stereo, int frames) {
                for (int i = 0; i < frames; ++i, ++count)
                    power.left += stereo[2 * i] * stereo[2 * i],
                        power.right += stereo[2 * i + 1] * stereo[2 * i + 1];
            });
        });
        crew.Run(0.6);
        listener.Do([] { Audio::Record(nullptr); });
        return {Sqrt(power.left / float(count)), Sqrt(power.right / float(count))};
    }
    float Loudness(PlayingMember& by) {
        return by.Do([&] { return by.Body(1)->GetVoiceChat()->VoiceAmplitude(); });
    }
};
}

TEST_CASE("a voice comes from where its player is, and is louder the nearer it is") {
    Conversation talk;
    Level right = talk.Hear({2, 0, 0}), left = talk.Hear({-2, 0, 0}), far = talk.Hear({8, 0, 0});
    CHECK(right.right > 2 * right.left);
    CHECK(left.left > 2 * left.right);
    CHECK(right.Both() > 0.01f);
    CHECK(far.Both() < right.Both() * 0.5f);
    CHECK(far.Both() > right.Both() * 0.1f);
    for (PlayingMember* each : {&talk.listener, &talk.speaker}) CHECK(talk.Loudness(*each) > 0.05f);
    talk.listener.Do([&] {
        const auto* mask = talk.listener.Body(1)->gameObject.GetInChildren<PlayerMask>();
        CHECK(mask->rend->Shape(0) > mask->breathAmount);
    });

    talk.listener.Do(
        [&] { SettingsManager::Instance()->SetPlayerVoiceVolume(talk.speaker.Player()->steamId, 0.1f); });
    CHECK(talk.Hear({2, 0, 0}).Both() < right.Both() * 0.3f);

    talk.speaker.Do([] { SettingsManager::Instance()->GetSettings().pushToTalk = 1; });
    talk.crew.Run(0.5);
    CHECK(talk.Loudness(talk.listener) == 0);
    talk.speaker.Hold(Key::V);
    talk.crew.Run(0.5);
    CHECK(talk.Loudness(talk.listener) > 0.05f);

    talk.listener.Do([&] { talk.listener.Body(1)->ServerKnockOut(5); });
    talk.crew.Run(1);
    for (PlayingMember* each : {&talk.listener, &talk.speaker}) CHECK(talk.Loudness(*each) == 0);
}

TEST_CASE("the microphone is only open while somebody else is there, and its player wants to be heard") {
    PlayerCrew crew{1};
    PlayingMember& host = crew.Host();
    // It hears one second of talk, from when it is opened.
    host.Do([] {
        Microphone::StandIn(LoadAsset(
            Json::Parse(R"({"length": 1, "loudness": -20, "layers": [{"tone": 220, "wave": "saw"}]})"),
            static_cast<const AudioClip*>(nullptr)));
    });
    auto wasOpened = [&](double seconds) {
        bool isHeard = false;
        for (double end = crew.Now() + seconds; crew.Now() < end; crew.Frame())
            isHeard |= host.Do([&] { return host.Body()->GetVoiceChat()->VoiceAmplitude() > 0; });
        return isHeard;
    };
    auto setVolume = [&](float volume) {
        host.Do([&] { SettingsManager::Instance()->GetSettings().micVolume = volume; });
    };
    CHECK(!wasOpened(2));
    PlayingMember& guest = crew.Join();
    CHECK(wasOpened(10));
    setVolume(0);
    CHECK(!wasOpened(5));
    setVolume(1);
    CHECK(!wasOpened(5)); // it had stayed open
    setVolume(0);
    CHECK(!wasOpened(30));
    setVolume(1);
    CHECK(wasOpened(2));
    crew.Leave(guest);
    CHECK(!wasOpened(30));
    crew.Join();
    CHECK(wasOpened(10));
}

TEST_CASE("an eavesdropper learns neither a guest's name nor id, nor what they write or say") {
    constexpr size_t Few = 12; // bytes that don't repeat by chance
    PlayerCrew crew{1};
    MemoryTransport& host = crew.Host().transport;
    std::vector<std::string> said;
    host.onServerData = [&, hear = host.onServerData](int id, Transport::Bytes message, int channel) {
        said.emplace_back(AsText(message));
        hear(id, message, channel);
    };
    std::string sent;
    PlayingMember& guest = crew.Join({.tap = &sent});
    BeginToTalk(guest);
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    guest.Do([&] { guest.Player()->Send<&PlayerController::CmdSetPlayerName>("Rosalind Eggshell"); });
    crew.Run(2);
    CHECK(crew.Host().Do([&] { return crew.Host().Body(1)->GetVoiceChat()->VoiceAmplitude(); }) > 0.05f);

    auto heard = [&](std::string_view text) {
        return std::ranges::any_of(said, [&](auto& message) { return message.find(text) != message.npos; });
    };
    uint64_t id = guest.Player()->steamId;
    CHECK(heard("Rosalind Eggshell"));
    CHECK(heard({reinterpret_cast<const char*>(&id), sizeof id}));

    std::unordered_set<std::string_view> onTheLine;
    for (size_t i = 0; i + Few <= sent.size(); ++i) onTheLine.insert(std::string_view(sent).substr(i, Few));
    onTheLine.erase(std::string(Few, 0)); // each handshake begins with these
    size_t learned = 0;
    for (std::string_view text : said)
        for (size_t i = 0; i + Few <= text.size(); ++i) learned += onTheLine.contains(text.substr(i, Few));
    CHECK(learned == 0);
}

TEST_CASE("sleepers hear each other from nowhere, however far apart they are") {
    Conversation talk;
    talk.listener.BeginShift();
    Level awake = talk.Hear({20, 0, 0});
    talk.listener.Do([] { BreakManager::Instance()->ServerForceSleep(0, false); });
    talk.crew.RunUntil(
        [&] { return talk.listener.Body()->IsAsleep() && talk.listener.Body(1)->IsAsleep(); }, 60);
    talk.crew.Run(1);
    Level dream = talk.Hear();
    CHECK(dream.Both() > 0.02f);
    CHECK(dream.Both() > awake.Both() * 5);
    CHECK(dream.left == doctest::Approx(dream.right).epsilon(0.1));
}
