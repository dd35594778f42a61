/*
 * Mixes the layers of a recipe into one list of samples per channel and turns them into 16-bit
 * clip data. Render calls Mix, which has AddLayer play each layer as SoundEvents and Add place
 * them in time; filters, reverb and Level then work on the whole, in that order. Random numbers
 * depend only on the variation and the layer's index, so the same call draws the same ones. A loop
 * is closed in two ways: events run past the end into the start, and the filters go round twice.
 */
#include "engine/audio/SoundRecipe.h"

#include "engine/audio/SoundEvent.h"
#include "engine/audio/mix/Voice.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Assets.h"

#include <algorithm>
#include <fmt/format.h>

// How far a steady layer of a loop runs past the end. AddLayer renders this much more and Add
// blends it in, so both must use the same number.
static constexpr float SeamSeconds = 0.4f;

SoundRecipe::SoundRecipe(const Json& json) {
    for (auto& [key, value] : json.GetMembers()) {
        if (key == "length")
            _frames = int64_t(value.AsReal() * SampleRate);
        else if (key == "loudness")
            _loudness = float(value.AsReal());
        else if (key == "loop")
            _loop = value.AsBool();
        else if (key == "stereo")
            _stereo = value.AsBool();
        else if (key == "lowPass")
            _lowPass = float(value.AsReal());
        else if (key == "highPass")
            _highPass = float(value.AsReal());
        else if (key == "reverb") {
            ReverbPreset preset;
            TypeOf<ReverbPreset>().ReadJson(value, &preset, {});
            _reverb = int(preset);
        } else if (key == "layers") {
            for (const Json& layer : value.Elements()) _layers.emplace_back(layer);
        } else
            value.Fail(fmt::format("a sound has no '{}'", key));
    }
    // Checked after all members, as they can come in any order. `_frames` starts at 0, so a
    // missing length fails here too. Later code relies on the lower bound: mix[0] is never empty
    // and the seam of a loop is never 0 frames long.
    if (_frames < 32 || _frames > int64_t(600) * SampleRate)
        json.Fail("a sound needs a length of up to 600 s");
}

std::shared_ptr<SoundRecipe> SoundRecipe::Load(const std::string& file) {
    // A sound that plays itself would never end.
    static thread_local int depth = 0;
    // A "sound" layer calls Load again while the outer recipe is still being built, so `depth` is
    // the nesting on this thread. The destructor counts down even when a recipe throws; otherwise
    // failed loads would add up until none was let through.
    struct Level {
        Level() { ++depth; }
        ~Level() { --depth; }
    } level;
    if (depth > 8) throw JsonError(file + ": this sound contains itself");

    return Assets::InFile(file, [&] { return std::make_shared<SoundRecipe>(Json::Load(file)); });
}

// The order of the draws is part of the sound: times, at and fade first, then each event's own and
// the gap after each repetition. Another draw in between changes all that follow in this layer.
void SoundRecipe::AddLayer(const SoundLayer& layer, Random& random, std::vector<Samples>& mix) const {
    auto draw = [&](const SoundLayer::Value& value, float missing) {
        // Only the first key counts here: a curve makes no sense for a number that is used once.
        return value.IsSet() ? random.Float(value.keys[0].low, value.keys[0].high) : missing;
    };
    // Without `times`, notes are played through once. With three notes and `times` 7, they go
    // round twice and the first sounds again.
    int times =
        Clamp(RoundToInt(draw(layer.times, layer.notes.empty() ? 1 : float(layer.notes.size()))), 0, 100000);
    float start = draw(layer.at, 0), fade = draw(layer.fade, 0);
    static const std::vector<float> noNote{0};

    // A negative gap counts as 0, so starts never go back, and the first one past the end can stop
    // the loop.
    for (int i = 0; i < times; ++i, start += Max(draw(layer.every, 0.1f), 0)) {
        int64_t first = int64_t(start * SampleRate);
        if (first >= _frames) break;
        const auto& chord = layer.notes.empty() ? noNote : layer.notes[size_t(i) % layer.notes.size()];
        for (float note : chord) {
            SoundEvent event(layer, random, note);
            bool isSteady = event.IsSteady();
            if (_loop && isSteady) event.FitInto(float(_frames) / SampleRate);
            // A steady event lasts to the end of the sound, plus the seam in a loop: from 0 in a 2
            // s loop it gets 2.4 s. A fading one keeps its full length in a loop, where Add wraps
            // it round, and is cut at the end otherwise.
            int64_t frames = isSteady ? _frames - first : int64_t(event.Length() * SampleRate);
            if (_loop && isSteady) frames += int64_t(SeamSeconds * SampleRate);
            if (!_loop) frames = std::min(frames, _frames - first);

            // Decibels to a factor: with a fade of -6, the third repetition has 10^(-12 / 20),
            // about 0.25.
            float gain = Pow(10, fade * float(i) / 20);
            bool isNoise = layer.origin == SoundLayer::Origin::Noise;
            bool isWide = isNoise ? !layer.pan.IsSet() : layer.detune.IsSet();
            Samples samples = event.Render(frames);
            for (size_t c = 0; c < mix.size(); ++c) {
                if (c == 1 && isWide) samples = event.Render(frames);
                // The squares of both sides add up to 2 wherever the sound is, so panning keeps
                // the power: 1 and 1 in the middle, 0 and 1.41 at pan 1.
                float side = mix.size() == 1 ? 1 : Sqrt(1 + event.pan * (c ? 1 : -1));
                Add(samples, first, gain * side, isSteady, isNoise, mix[c]);
            }
        }
    }
}

void SoundRecipe::Add(const Samples& event, int64_t start, float gain, bool isSteady, bool isNoise,
                      Samples& mix) const {
    // At most half the loop, so that a short one still has room for the blend; what was rendered
    // beyond it is dropped below.
    size_t length = mix.size(), seam = std::min(size_t(SeamSeconds * SampleRate), length / 2);
    for (size_t i = 0; i < event.size(); ++i) {
        size_t at = size_t(start) + i;
        float share = 1;
        if (_loop && isSteady) {
            // Whatever lasts to the end runs on past it for a moment and is blended into the start.
            if (at >= length + seam) break;
            float t = at < seam     ? float(at) / float(seam)
                      : at < length ? 1
                                    : 1 - float(at - length) / float(seam);
            // A quarter into the seam, the start has a share of 0.25 and the tail 0.75. For a
            // tone, whose cycles fit the loop, these add up to 1. Two stretches of noise are
            // unrelated, so their powers must add up instead: 0.38² + 0.92² = 1.
            share = isNoise ? Sin(t * Pi / 2) : t;
        }
        mix[_loop ? at % length : at] +=
            event[i] * gain * share; // whatever fades away rings on into the next cycle
    }
}

std::vector<SoundRecipe::Samples> SoundRecipe::Mix(uint32_t variation) const {
    std::vector<Samples> mix(size_t(Channels()), Samples(size_t(_frames), 0.0f));
    for (size_t i = 0; i < _layers.size(); ++i) {
        // Each layer has its own generator, so that a change in one leaves the draws of the others
        // alone.
        Random random(variation * 1000003u + uint32_t(i) * 7919u + 1);
        AddLayer(_layers[i], random, mix);
    }

    // Filters and rooms keep ringing, so a loop runs through them twice and the second pass is kept.
    PassFilter lowPass, highPass;
    // The room and the filters stay outside the rounds, as the second pass needs what still rings
    // from the first.
    RoomReverb room;
    lowPass.Set(PassFilter::LowPass, _lowPass, 1);
    highPass.Set(PassFilter::HighPass, _highPass, 1);
    ReverbSettings reverb = SettingsOf(ReverbPreset(_reverb));
    std::vector<Samples> dry = mix;
    for (int round = 0; round < (_loop ? 2 : 1); ++round) {
        // Each round starts from the dry mix, or the second would filter what is already filtered.
        mix = dry;
        for (size_t first = 0; first < mix[0].size(); first += BlockFrames) {
            int count = int(std::min<size_t>(BlockFrames, mix[0].size() - first));
            for (size_t c = 0; c < mix.size(); ++c) {
                if (_lowPass < 20000) lowPass.Process(mix[c].data() + first, count, int(c));
                if (_highPass > 10) highPass.Process(mix[c].data() + first, count, int(c));
            }
            if (_reverb == 0) continue;
            // The room hears one channel, the average of both; in mono, front and back are the
            // same list and the average is the sample itself.
            float both[BlockFrames];
            for (int i = 0; i < count; ++i)
                both[i] = 0.5f * (mix[0][first + size_t(i)] + mix.back()[first + size_t(i)]);
            room.Process(reverb, both, mix[0].data() + first,
                         mix.size() > 1 ? mix[1].data() + first : nullptr, count);
        }
    }
    Level(mix);
    return mix;
}

// Brings the loudest 50 ms to the level asked for. Low rumble is hardly heard and counts little.
void SoundRecipe::Level(std::vector<Samples>& mix) const {
    float loudest = 0, peak = 0;
    for (Samples& samples : mix) {
        for (float sample : samples) peak = Max(peak, Abs(sample));
        // Only this copy is filtered, for measuring. The gain goes to the samples as they are.
        Samples heard = samples;
        PassFilter ear;
        ear.Set(PassFilter::HighPass, 100, 1);
        ear.Process(heard.data(), int(heard.size()));
        constexpr size_t window = SampleRate / 20;
        // Windows overlap by half, so that a burst on the border of two isn't split. A shorter one
        // at the end is still divided by the full window.
        for (size_t first = 0; first < heard.size(); first += window / 2) {
            double power = 0;
            for (size_t i = first; i < std::min(first + window, heard.size()); ++i)
                power += heard[i] * heard[i];
            loudest = Max(loudest, float(power / window));
        }
    }
    // Silence stays silent; the gain would divide by zero.
    if (peak <= 0 || loudest <= 0) return;
    // At -24 dB the target is 0.063: a loudest window of 0.1 gives a gain of 0.63. If the peak is
    // 2, the second limit wins with 0.45. All channels share the gain, which keeps their balance.
    float gain = Min(Pow(10, _loudness / 20) / Sqrt(loudest), 0.9f / peak);
    constexpr size_t ending = SampleRate / 200;
    for (Samples& samples : mix)
        for (size_t i = 0; i < samples.size(); ++i) {
            // Without a loop, the last 5 ms sink to nearly nothing, so that a layer cut at the end
            // doesn't click.
            size_t left = samples.size() - i;
            samples[i] *= !_loop && left < ending ? gain * float(left) / ending : gain;
        }
}

void SoundRecipe::Render(uint32_t variation, ClipData& data) const {
    std::vector<Samples> mix = Mix(variation);
    data.samples.resize(mix.size() * mix[0].size());
    for (size_t c = 0; c < mix.size(); ++c)
        for (size_t i = 0; i < mix[c].size(); ++i)
            data.samples[i * mix.size() + c] = int16_t(RoundToInt(mix[c][i] * 32767));
    // Stored after all the samples, with release order: a thread that reads the count with acquire
    // order also sees the samples written.
    data.ready.store(data.frames, std::memory_order_release);
}
