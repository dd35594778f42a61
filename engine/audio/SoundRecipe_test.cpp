/*
 * Renders short recipes from JSON text and measures the samples, by counting waves for pitch and
 * adding squares for level, so the tests hold for any rendering that sounds right. Others check
 * that a variation repeats exactly and that mistakes are reported with their line. The last goes
 * through the sounds found under "Sounds" and applies the same limits to each.
 */
#include "engine/audio/SoundRecipe.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/mix/Voice.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

#include <doctest/doctest.h>

namespace {

// Samples of several channels would be interleaved. The recipes here are mono, so the helpers
// below can turn seconds straight into an index.
std::vector<int16_t> Render(const char* text, uint32_t variation = 0) {
    ClipData data;
    SoundRecipe(Json::Parse(text)).Render(variation, data);
    return data.samples;
}

// How often the samples rise through zero in a stretch, in hertz.
int Pitch(const std::vector<int16_t>& samples, float from, float to) {
    // 88 rises in 0.2 s make 440 Hz. This suits waves that rise through zero once in a cycle;
    // noise or a rich sound would count too high.
    int rises = 0;
    for (size_t i = size_t(from * SampleRate) + 1; i < size_t(to * SampleRate); ++i)
        rises += samples[i - 1] < 0 && samples[i] >= 0;
    return int(Round(float(rises) / (to - from)));
}

// A sum and not an average, so only stretches of equal length can be compared.
double Power(const std::vector<int16_t>& samples, float from, float to) {
    double power = 0;
    for (size_t i = size_t(from * SampleRate); i < size_t(to * SampleRate); ++i)
        power += double(samples[i]) * samples[i];
    return power;
}
}

TEST_CASE("a tone follows its notes, its curve and its envelope") {
    // The three steps begin at 0, 0.3 and 0.6 s. The stretches measured keep clear of the borders,
    // and the one in the middle lies in the rest, where not a single sample may differ from 0.
    auto notes = Render(
        R"({"length": 1, "layers": [{"tone": "A4 - A5", "every": 0.3, "hold": 0.25, "decay": 0.02}]})");
    CHECK(Pitch(notes, 0.05f, 0.25f) == doctest::Approx(440).epsilon(0.015)); // give or take a rise
    CHECK(Power(notes, 0.35f, 0.55f) == 0);
    CHECK(Pitch(notes, 0.65f, 0.85f) == doctest::Approx(880).epsilon(0.015));

    auto falling = Render(R"({"length": 1, "layers": [{"tone": {"0": 800, "1": 200}, "decay": 1}]})");
    CHECK(Pitch(falling, 0, 0.1f) > 700);
    // Pitch moves by ratio: halfway from 800 to 200 is √(800 * 200) = 400, where a straight line
    // would give 500.
    CHECK(Pitch(falling, 0.45f, 0.55f) == doctest::Approx(400).epsilon(0.06)); // halfway by ear
    // 60 dB over the second: 12 dB in a fifth of it.
    double sunk = 10 * std::log10(Power(falling, 0.2f, 0.3f) / Power(falling, 0.4f, 0.5f));
    CHECK(sunk == doctest::Approx(12).epsilon(0.05));
}

TEST_CASE("variations differ, and each is the same every time") {
    const char* text =
        R"({"length": 0.2, "layers": [{"noise": "pink", "bandPass": [500, 2000], "decay": 0.1}]})";
    // The lists are compared sample by sample, so even a difference in rounding fails.
    CHECK(Render(text, 1) == Render(text, 1));
    CHECK(Render(text, 1) != Render(text, 2));
}

TEST_CASE("a mistake in a sound names its line") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    struct {
        const char *text, *reason;
    } cases[] = {{"{\"length\": 1,\n\"layers\": [{\"tune\": 440}]}", "line 2: a layer has no 'tune'"},
                 {"{\"length\": 1,\n\"layers\": [{\"tone\": \"H4\"}]}", "line 2: 'H4' is not a note"},
                 {"{\"length\": 1, \"layers\": [\n{\"noise\": \"grey\"}]}",
                  "line 2: 'grey' is not one of white, pink, brown"},
                 {"{\"length\": 1, \"layers\": [\n{\"volume\": 1}]}", "line 2: a layer needs"},
                 {"{\"layers\": []}", "line 1: a sound needs a length"}};
    // If nothing is thrown, `reason` stays empty and the check fails, so a mistake that is let
    // through is noticed too. Only the beginning is compared, which leaves the rest of a message
    // free to change.
    for (auto& c : cases) {
        CAPTURE(c.text);
        std::string reason;
        try {
            Render(c.text);
        } catch (const JsonError& error) {
            reason = error.what();
        }
        CHECK(reason.starts_with(c.reason));
    }
    // A sound that isn't there gives an empty result here, not an exception.
    CHECK(!LoadAsset(Json("Sounds/Nothing"), static_cast<const AudioClip*>(nullptr)));
}

TEST_CASE("every sound of the game can be heard, is not too loud, and loops without a click") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    for (const std::string& path : Assets::List("Sounds")) {
        CAPTURE(path);
        auto clip = LoadAsset(Json(path), static_cast<const AudioClip*>(nullptr));
        auto data = clip->MakeData();
        // REQUIRE ends the test if the size is wrong, as the indices below count on it.
        REQUIRE(int64_t(data->samples.size()) == clip->samples * clip->channels);
        // `step` is the largest jump between neighbours in one channel, hence the look back by
        // `channels`. It is the measure for the jump from the end to the start, so a harsh sound
        // is allowed a larger one than a soft one.
        int peak = 0, step = 0;
        size_t channels = size_t(clip->channels);
        for (size_t i = 0; i < data->samples.size(); ++i) {
            peak = std::max(peak, std::abs(int(data->samples[i])));
            if (i >= channels)
                step = std::max(step, std::abs(data->samples[i] - data->samples[i - channels]));
        }
        CHECK(peak > 500);
        // Level holds the peak at 0.9 of full scale, which is 29490.
        CHECK(peak < 30000);
        // Whether it loops or not, its end meets its start as smoothly as its samples meet each other.
        CHECK(std::abs(data->samples[data->samples.size() - channels] - data->samples[0]) <= step);
    }
}
