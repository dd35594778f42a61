// One layer of a SoundRecipe, as written.
#pragma once

#include "engine/data/Json.h"

#include <memory>
#include <vector>

class SoundRecipe;

struct SoundLayer {
    enum class Origin { None, Tone, Noise, Ring, Pluck, Sound, Speech };
    enum class Wave { Sine, Triangle, Square, Saw };
    enum class Noise { White, Pink, Brown };

    // A number, a range or a curve over time.
    struct Value {
        struct Key {
            float time, low, high;
        };
        std::vector<Key> keys;
        bool IsSet() const { return !keys.empty(); }
    };

    explicit SoundLayer(const Json& json); // throws JsonError

    Origin origin = Origin::None;
    Value tone;
    std::vector<std::vector<float>> notes; // the chords to play, in hertz
    Noise noise = Noise::White;
    std::vector<float> ring;
    std::shared_ptr<const SoundRecipe> sound;
    std::string speech;

    Wave wave = Wave::Sine;
    Value detune, fm, fmRatio, vibrato, vibratoRate, pitch;
    Value at, attack, hold, decay, volume, tremolo, tremoloRate, flutter;
    Value lowPass, highPass, bandPass, resonance, drive, pan;
    Value times, every, fade;
};
