// The building blocks that change a stream of samples: plain signal processing that knows nothing about
// sources or scenes. Each works on blocks of up to BlockFrames samples and keeps what it needs in between.
#pragma once

#include "engine/audio/Reverb.h"

#include <array>
#include <vector>

constexpr int SampleRate = 48000;
constexpr int BlockFrames = 256;

float ToGain(float decibels); // silence from -80 dB down

// Adds samples at a level that changes linearly.
void AddGliding(float* to, const float* samples, int frames, float from, float target);

// A second-order low-pass, high-pass or band-pass. Resonance 1 is flat up to the cutoff.
class PassFilter {
public:
    enum Kind { LowPass, HighPass, BandPass };
    void Set(Kind kind, float cutoff, float resonance);
    void Process(float* samples, int frames, int channel = 0);

private:
    friend class PassFilters;
    using State = std::array<float, 2>;
    float Next(State& state, float sample) const;

    float _cutoff = 0, _resonance = 0;
    Kind _kind = LowPass;
    float _through = 1, _in1 = 0, _back1 = 0, _in2 = 0, _back2 = 0; // at first, everything goes through
    std::array<State, 2> _state{};
};

// A low-pass followed by a high-pass. Both at once take hardly longer than one.
class PassFilters {
public:
    void Set(float lowPass, float highPass, float lowPassResonance = 1, float highPassResonance = 1);
    void Process(float* samples, int frames, int channel);
    void Reset() { _low = _high = {}; }

private:
    PassFilter _low, _high;
    bool _isOpen = true; // changes nothing
};

// Remembers the latest samples of a stream.
class DelayLine {
public:
    void Reserve(float longest); // delay, in samples. Forgets everything if it has to allocate memory
    void Clear();

    void Write(const float* samples, int frames); // the next ones
    void Advance(int frames) { _at += size_t(frames); }

    // What came `delay` samples before the next ones: a whole block, where each sample can be delayed by `step`
    // more than the last.
    const float* Ago(int delay) const { return &_ring[(_at - size_t(delay)) & _mask]; }
    void Read(float* samples, int frames, float delay, float step) const;

private:
    std::vector<float> _ring; // repeats its first block at its end, so that each block is in one piece
    size_t _mask = 0, _at = 0;
};

struct EchoSettings {
    float delay = 500; // milliseconds
    float decayRatio = 0.5f;
    float wetMix = 1, dryMix = 1;
};

class Echo {
public:
    explicit Echo(float delay); // the longest one expected; longer ones allocate memory
    void Clear();
    void Process(const EchoSettings& settings, float* const* channels, int channelCount, int frames);

private:
    std::array<DelayLine, 2> _lines;
    float _delay = 0; // samples; glides, so that a change bends the tone instead of clicking
};

struct ChorusSettings {
    float dryMix = 0.5f;
    float wetMix1 = 0.5f, wetMix2 = 0.5f, wetMix3 = 0.5f;
    float delay = 40;  // milliseconds
    float rate = 0.8f; // hertz
    float depth = 0.03f;
};

class Chorus {
public:
    Chorus();
    void Clear();
    void Process(const ChorusSettings& settings, float* const* channels, int channelCount, int frames);

private:
    std::array<DelayLine, 2> _lines;
    float _phase = 0;
    std::array<float, 3> _delays{};
};

void Distort(float level, float* samples, int frames); // level 0..1

// Adds a room's sound: early reflections from a few taps, then eight delay lines that feed into each other.
class RoomReverb {
public:
    RoomReverb();
    void Clear();
    // `right` can be null.
    void Process(const ReverbSettings& settings, const float* in, float* left, float* right, int frames);

private:
    static constexpr int Lines = 8;
    static constexpr float PreDelay = 32000; // samples

    struct AllPass {
        std::vector<float> line;
        size_t at = 0;
        void Process(float* samples, int frames, float amount);
    };
    void Apply(const ReverbSettings& settings);
    void Damp(float* const* line, size_t frames);

    ReverbSettings _settings;
    float _inputDamping = 0, _input = 0;
    float _early = 0, _late = 0; // levels that glide to these:
    float _earlyTarget = 0, _lateTarget = 0;
    std::array<float, Lines> _feedback{}, _damping{}, _damped{};

    DelayLine _preDelay;
    std::array<AllPass, 4> _diffusers;
    std::array<std::vector<float>, Lines> _lines;
    std::array<size_t, Lines> _at{};
};
