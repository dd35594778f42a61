#include "engine/audio/SoundEvent.h"

#include "engine/audio/SoundRecipe.h"
#include "engine/audio/Speech.h"
#include "engine/audio/mix/Voice.h"
#include "engine/math/Scalar.h"

#include <algorithm>
#include <numeric>

using Noise = SoundLayer::Noise;
using Origin = SoundLayer::Origin;
using Wave = SoundLayer::Wave;

namespace {

constexpr int Step = 32; // frames between updates of values that change

// Calls render(first, count, time) for each stretch in which values stay constant.
template <class Function>
void InSteps(const std::vector<float>& samples, Function render) {
    for (size_t i = 0; i < samples.size(); i += Step)
        render(i, std::min<size_t>(Step, samples.size() - i), float(double(i) / SampleRate));
}
}

SoundEvent::SoundEvent(const SoundLayer& layer, Random& random, float note) : _layer(layer), _random(random) {
    auto draw = [&](const SoundLayer::Value& value, float missing) {
        Drawn drawn;
        for (auto& key : value.keys) drawn.keys.push_back({key.time, random.Float(key.low, key.high)});
        if (drawn.keys.empty()) drawn.keys.push_back({0, missing});
        return drawn;
    };
    _tone = draw(layer.tone, note);
    _detune = draw(layer.detune, 0), _fm = draw(layer.fm, 0), _fmRatio = draw(layer.fmRatio, 1);
    _vibrato = draw(layer.vibrato, 0), _vibratoRate = draw(layer.vibratoRate, 5);
    _volume = draw(layer.volume, 0);
    _tremolo = draw(layer.tremolo, 0), _tremoloRate = draw(layer.tremoloRate, 5);
    _flutter = draw(layer.flutter, 0);
    _lowPass = draw(layer.lowPass, 0), _highPass = draw(layer.highPass, 0),
    _bandPass = draw(layer.bandPass, 0);
    _resonance = draw(layer.resonance, 1), _drive = draw(layer.drive, 0);
    pan = draw(layer.pan, 0).At(0);
    pitch = draw(layer.pitch, 1).At(0);
    _attack = Max(draw(layer.attack, 0.001f).At(0), 0.0005f);
    _hold = draw(layer.hold, 0).At(0);
    _decay = draw(layer.decay, 0).At(0);
}

void SoundEvent::FitInto(float seconds) {
    auto fit = [seconds](Drawn& value) {
        if (value.keys.size() == 1) value.keys[0].y = Max(Round(value.keys[0].y * seconds), 1) / seconds;
    };
    fit(_tone), fit(_vibratoRate), fit(_tremoloRate);
    _copyBeat = 1 / seconds;
}

float SoundEvent::Drawn::At(float time) const {
    size_t next = 0;
    while (next < keys.size() && keys[next].x <= time) ++next;
    if (next == 0 || next == keys.size()) return keys[next ? next - 1 : 0].y;
    Vector2 a = keys[next - 1], b = keys[next];
    float t = (time - a.x) / (b.x - a.x);
    // Positive numbers change by equal factors, as pitch is heard; others linearly.
    return a.y > 0 && b.y > 0 ? a.y * Pow(b.y / a.y, t) : Lerp(a.y, b.y, t);
}

std::vector<float> SoundEvent::Render(int64_t frames) {
    Samples out(static_cast<size_t>(frames));
    switch (_layer.origin) {
    case Origin::Tone: RenderTone(out); break;
    case Origin::Noise: RenderNoise(out); break;
    case Origin::Ring: RenderRing(out); break;
    case Origin::Pluck: RenderPluck(out); break;
    case Origin::Speech: RenderSamples(Speak(_layer.speech), SpeechRate, out); break;
    default: RenderSamples(_layer.sound->Mix(_random.Bits())[0], SampleRate, out); break;
    }
    Colour(out);
    return out;
}

void SoundEvent::RenderTone(Samples& out) {
    float detune = _detune.At(0);
    int copies = detune > 0 ? 3 : 1;
    const bool isModulated = _layer.fm.IsSet();
    for (int copy = 0; copy < copies; ++copy) {
        float factor = Pow(2, detune * float(copy - 1) / 1200);
        double phase = copies > 1 ? _random.Next() : 0, modulator = 0;
        InSteps(out, [&](size_t first, size_t count, float time) {
            float hertz = _tone.At(time);
            if (copies > 1) {
                hertz *= factor;
                if (_copyBeat > 0 && copy != 1) hertz = Round(hertz / _copyBeat) * _copyBeat;
            }
            float vibrato = _vibrato.At(time);
            if (vibrato != 0) hertz *= Pow(2, vibrato * Sin(2 * Pi * _vibratoRate.At(0) * time) / 12);
            double step = hertz / SampleRate, modulatorStep = step * _fmRatio.At(0);
            float fm = _fm.At(time);
            for (size_t i = first; i < first + count; ++i) {
                float bend = 0;
                if (isModulated) {
                    if (fm != 0) bend = fm * Sin(float(modulator * 2 * Pi));
                    modulator += modulatorStep;
                    if (modulator >= 1) modulator -= double(int64_t(modulator));
                }
                out[i] += Shape(float(phase), float(step), bend) / float(copies);
                phase += step;
                if (phase >= 1) phase -= 1;
            }
        });
    }
}

float SoundEvent::Shape(float phase, float step, float bend) const {
    // Rounds off the jump at phase 0, so that it has no frequencies above half the sample rate.
    auto corner = [step](float at) {
        if (at < step) return at / step * (2 - at / step) - 1;
        if (at > 1 - step) return 1 + (at - 1) / step * (2 + (at - 1) / step);
        return 0.0f;
    };
    switch (_layer.wave) {
    case Wave::Triangle: return 1 - 4 * Abs(Repeat(phase + 0.25f, 1) - 0.5f);
    case Wave::Saw: return 0.6f * (2 * phase - 1 - corner(phase));
    case Wave::Square:
        return 0.6f * ((phase < 0.5f ? 1.0f : -1.0f) + corner(phase) - corner(Repeat(phase + 0.5f, 1)));
    default: return Sin(phase * 2 * Pi + bend);
    }
}

void SoundEvent::RenderNoise(Samples& out) {
    float slow[3] = {};
    for (float& sample : out) {
        float white = float(_random.Next() * 2 - 1);
        switch (_layer.noise) {
        case Noise::White: sample = 0.7f * white; break;
        case Noise::Pink: // three slow parts on top of the white one fall by about 3 dB per octave
            slow[0] = 0.99765f * slow[0] + white * 0.0990460f;
            slow[1] = 0.96300f * slow[1] + white * 0.2965164f;
            slow[2] = 0.57000f * slow[2] + white * 1.0526913f;
            sample = 0.2f * (slow[0] + slow[1] + slow[2] + white * 0.1848f);
            break;
        case Noise::Brown:
            slow[0] = 0.995f * slow[0] + white * 0.1f;
            sample = 0.9f * slow[0];
            break;
        }
    }
}

void SoundEvent::RenderRing(Samples& out) {
    float lowest = *std::min_element(_layer.ring.begin(), _layer.ring.end());
    for (float partial : _layer.ring) {
        // No two strikes hit the same spot.
        float hertz = partial * _random.Float(0.99f, 1.01f);
        float gain = _random.Float(0.4f, 1) * Sqrt(lowest / partial) / Sqrt(float(_layer.ring.size()));
        if (hertz > SampleRate * 0.45f) continue;
        float decay = Max(_decay, 0.001f) * Sqrt(lowest / partial);
        // Each sample follows from the last two.
        double shrink = Pow(10, -3 / (decay * SampleRate));
        double turn = 2 * double(Cos(2 * Pi * hertz / SampleRate)) * shrink;
        double before = 0, now = gain * Sin(2 * Pi * hertz / SampleRate);
        for (float& sample : out) {
            sample += float(now);
            double next = turn * now - shrink * shrink * before;
            before = now, now = next;
        }
    }
}

void SoundEvent::RenderPluck(Samples& out) {
    // Noise circles in a delay line as long as the string, and loses its high frequencies on the way.
    float hertz = Max(_tone.At(0), 20), length = SampleRate / hertz - 0.5f;
    Samples line(static_cast<size_t>(length) + 1);
    float smooth = 0;
    for (float& sample : line) sample = smooth += 0.5f * (float(_random.Next() * 2 - 1) - smooth);
    float mean = std::accumulate(line.begin(), line.end(), 0.0f) / float(line.size());
    for (float& sample : line) sample -= mean;
    float part = length - float(size_t(length)), last = 0;
    float keep = Pow(10, -3 / (hertz * Max(_decay, 0.05f)));
    for (size_t i = 0, at = 0; i < out.size(); ++i) {
        size_t next = (at + 1) % line.size();
        float sample = line[at] * part + line[next] * (1 - part);
        out[i] = 4 * sample;
        line[at] = keep * 0.5f * (sample + last);
        last = sample;
        at = next;
    }
}

void SoundEvent::RenderSamples(const Samples& source, float rate, Samples& out) {
    for (size_t i = 0; i < out.size(); ++i) {
        double at = double(i) * double(pitch * rate / SampleRate);
        size_t index = size_t(at);
        if (index + 1 >= source.size()) break;
        out[i] = Lerp(source[index], source[index + 1], float(at - double(index)));
    }
}

void SoundEvent::Colour(Samples& out) {
    // A ringing body and a string fade by themselves.
    bool fades = _layer.origin != Origin::Ring && _layer.origin != Origin::Pluck;
    auto level = [&](float time) {
        float gain = time < _attack ? time / _attack : 1;
        if (fades && _decay > 0) gain *= Pow(10, -3 * Max(time - _attack - _hold, 0) / _decay);
        float tremolo = _tremolo.At(time), flutter = _flutter.At(time);
        if (tremolo > 0) gain *= 1 - tremolo * (0.5f + 0.5f * Cos(2 * Pi * _tremoloRate.At(0) * time));
        if (flutter > 0) gain *= 1 - flutter * _wander;
        return gain * Pow(10, _volume.At(time) / 20);
    };
    PassFilter lowPass, highPass, bandPass;
    float from = level(0);
    InSteps(out, [&](size_t first, size_t count, float time) {
        float* samples = out.data() + first;
        float resonance = _resonance.At(time);
        auto filter = [&](PassFilter& pass, PassFilter::Kind kind, const Drawn& cutoff) {
            if (cutoff.At(time) <= 0) return;
            pass.Set(kind, cutoff.At(time), resonance);
            pass.Process(samples, int(count));
        };
        float drive = _drive.At(time);
        if (drive > 0) Distort(drive, samples, int(count));
        filter(bandPass, PassFilter::BandPass, _bandPass);
        filter(lowPass, PassFilter::LowPass, _lowPass);
        filter(highPass, PassFilter::HighPass, _highPass);

        _wander = Lerp(_wander, _random.Float(0, 1), 0.05f);
        float to = level(time + float(count) / SampleRate), step = (to - from) / float(count);
        for (size_t i = 0; i < count; ++i) samples[i] *= from + step * float(i);
        from = to;
    });
}
