// A layer played once, with the numbers drawn for it.
#pragma once

#include "engine/audio/SoundLayer.h"
#include "engine/math/Random.h"
#include "engine/math/Vector.h"

class SoundEvent {
public:
    // `note` is the tone, for a layer that plays notes.
    SoundEvent(const SoundLayer& layer, Random& random, float note);

    float pan, pitch;
    bool IsSteady() const { return _decay <= 0; }
    float Length() const { return _attack + _hold + _decay * 1.25f; } // by then it is 75 dB down

    void FitInto(float seconds); // for loops: a steady tone gets a whole number of cycles
    std::vector<float> Render(int64_t frames);

private:
    using Samples = std::vector<float>;

    // A value over time, once its numbers are drawn.
    struct Drawn {
        std::vector<Vector2> keys;
        float At(float time) const;
    };

    void RenderTone(Samples& out);
    float Shape(float phase, float step, float bend) const;
    void RenderNoise(Samples& out);
    void RenderRing(Samples& out);
    void RenderPluck(Samples& out);
    void RenderSamples(const Samples& source, float rate, Samples& out);
    void Colour(Samples& out);

    const SoundLayer& _layer;
    Random& _random;
    Drawn _tone, _detune, _fm, _fmRatio, _vibrato, _vibratoRate, _volume, _tremolo, _tremoloRate, _flutter;
    Drawn _lowPass, _highPass, _bandPass, _resonance, _drive;
    float _attack, _hold, _decay;
    float _copyBeat = 0;
    float _wander = 0.5f;
};
