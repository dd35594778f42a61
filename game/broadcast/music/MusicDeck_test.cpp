/*
 * Hands music from one deck to another while recording the output, then measures the recording for
 * dips and jumps and checks when each deck stops.
 */
#include "game/broadcast/music/MusicDeck.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioListener.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <doctest/doctest.h>

TEST_CASE("music passes from one deck to the next without a gap or a jump, and ends when it should") {
    TestContent content{
        {"Low", R"({"length": 1, "loop": true, "stereo": true, "layers": [{"tone": 110}]})"},
        {"High", R"({"length": 1, "loop": true, "stereo": true, "layers": [{"tone": 220}]})"}};
    Peer peer{{.contentFolder = content.path}};
    Peer::Scope scope(peer);
    GameObject& stage = GameObject::Create("stage");
    stage.Add<AudioListener>();
    MusicDeck first(stage.transform, nullptr, "first"), second(stage.transform, nullptr, "second");
    auto track = [](const char* clip) {
        auto made = std::make_shared<MusicTrack>();
        made->background = Assets::Load<AudioClip>(clip);
        return made;
    };
    std::vector<float> heard;
    Audio::Record([&](const float* stereo, int frames) {
        for (int i = 0; i < frames; ++i) heard.push_back(stereo[2 * i]);
    });
    auto run = [&](float seconds) {
        // Adding a half rounds to the nearest frame, so 0.2 s gives 10 frames even if the product
        // falls just short of 10.
        for (int i = 0; i < int(seconds * 50 + 0.5f); ++i) {
            first.Tick(0.02f, 1), second.Tick(0.02f, 1);
            peer.Frame(0.02);
        }
    };
    first.Play(track("Low"), {});
    run(1.5f);
    // Drops the silence before the first track sounds, which would count as a gap.
    heard.clear();
    run(1);
    second.Play(track("High"), {.loops = 3, .fadeIn = 1, .outroFade = 0.5f});
    run(0.2f);
    first.FadeOut(1);
    run(1.5f);
    CHECK(!first.IsPlaying());
    run(0.5f);
    Audio::Record(nullptr);

    float jump = 0, quietest = 1, loudest = 0;
    for (size_t i = 1; i < heard.size(); ++i) jump = std::max(jump, std::abs(heard[i] - heard[i - 1]));
    // Windows of 4800 frames, 0.1 s at 48000 a second, each overlapping the last by half, so a
    // short dip can't hide between two of them.
    for (size_t from = 0; from + 4800 <= heard.size(); from += 2400) {
        float peak = 0;
        for (size_t i = from; i < from + 4800; ++i) peak = std::max(peak, std::abs(heard[i]));
        quietest = std::min(quietest, peak), loudest = std::max(loudest, peak);
    }
    CHECK(heard.size() > 48000 * 3);
    CHECK(quietest > loudest * 0.4f);
    // A 220 Hz sine moves at most about 0.029 of its amplitude per frame at this rate.
    CHECK(jump < loudest * 0.05f); // no steeper than the tones themselves
    // Its three passes of 1 s began some 2.2 s ago, after the 0.2 s of lead: 3.2 - 2.2 leaves 1.
    CHECK(second.Remaining() == doctest::Approx(1).epsilon(0.1));
    run(1.2f);
    CHECK(!second.IsPlaying());
}
