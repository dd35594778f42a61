// Sounds written by hand. A file lists layers to be mixed; the engine renders them once, identically on every
// machine:
//
//     // A boot on concrete: a dull thump and a little grit.
//     {
//         "length": 0.4,
//         "loudness": -26,
//         "layers": [
//             {"noise": "brown", "lowPass": 300, "decay": 0.12},
//             {"noise": "white", "bandPass": 3000, "decay": 0.04, "volume": -9, "times": 3, "every": [0.01, 0.03]}
//         ]
//     }
//
// The sound
//   length     seconds
//   loudness   decibels, -24 if not given: the whole sound is brought to this level, so that layers only need
//              balancing against each other and all sounds of the game fit together
//   loop       true: the end runs into the start without a seam
//   stereo     true: two channels, for sounds without a place; noise and detuned tones differ between them
//   reverb     a preset's name, such as "Room"
//   lowPass, highPass   for the whole sound, in hertz
//
// A layer has one source
//   tone       hertz, or notes: "A3 C4+E4 - G4", one each time, "+" together, "-" a rest
//   noise      "white", "pink" or "brown": each duller than the last
//   ring       [hertz, ...]: the tones of a struck body; higher ones are softer and fade sooner
//   pluck      hertz or notes: a string
//   sound      the path of another sound; `pitch` changes its speed
//   speech     English text that a voice reads; `pitch` changes its speed
// for tones: wave ("sine", "triangle", "square", "saw"), detune (cents between three copies), fm (how far
//   a second tone at fmRatio times the first bends it), vibrato (half tones) and vibratoRate (hertz)
// its envelope: at (seconds), attack, hold, decay (until 60 dB down; without it, the layer lasts to the end),
//   volume (decibels), tremolo (0..1) and tremoloRate, flutter (0..1: irregular)
// its colour: lowPass, highPass, bandPass (hertz), resonance, drive (0..1), pan (-1..1)
// and its repetition: times, every (seconds), fade (decibels each time)
//
// Each number can be a range, [low, high]: every variation and repetition draws its own. Or it can change
// over time: {"0": 880, "0.2": [430, 450]}, in seconds since the layer began.
#pragma once

#include "engine/audio/SoundLayer.h"

#include <memory>
#include <string>
#include <vector>

class Random;
struct ClipData;

class SoundRecipe {
public:
    explicit SoundRecipe(const Json& json); // throws JsonError
    static std::shared_ptr<SoundRecipe> Load(const std::string& file);

    using Samples = std::vector<float>;
    std::vector<Samples> Mix(uint32_t variation) const; // one list per channel

    int64_t Frames() const { return _frames; }
    int Channels() const { return _stereo ? 2 : 1; }
    void Render(uint32_t variation, ClipData& data) const;

private:
    void AddLayer(const SoundLayer& layer, Random& random, std::vector<Samples>& mix) const;
    void Add(const Samples& event, int64_t start, float gain, bool isSteady, bool isNoise,
             Samples& mix) const;
    void Level(std::vector<Samples>& mix) const;

    int64_t _frames = 0;
    float _loudness = -24;
    bool _loop = false, _stereo = false;
    int _reverb = 0;
    float _lowPass = 22000, _highPass = 10;
    std::vector<SoundLayer> _layers;
};
