#include "engine/audio/mix/Effects.h"

#include "engine/math/Scalar.h"

#include <algorithm>

float ToGain(float decibels) { return decibels <= -80 ? 0 : Pow(10, decibels / 20); }

void PassFilter::Set(Kind kind, float cutoff, float resonance) {
    if (kind == _kind && cutoff == _cutoff && resonance == _resonance) return;
    _kind = kind;
    _cutoff = cutoff;
    _resonance = resonance;

    float turn = 2 * Pi * Clamp(cutoff, 10.0f, SampleRate * 0.49f) / SampleRate;
    float cosine = Cos(turn), width = Sin(turn) / (2 * 0.70710678f * Max(resonance, 0.1f));
    float scale = 1 / (1 + width);
    _back1 = -2 * cosine * scale;
    _back2 = (1 - width) * scale;
    float first = 0, second = 1; // how loud the last two samples are beside the current one
    switch (kind) {
    case LowPass:
        _through = (1 - cosine) / 2 * scale;
        first = 2;
        break;
    case HighPass:
        _through = (1 + cosine) / 2 * scale;
        first = -2;
        break;
    case BandPass:
        _through = width * scale;
        second = -1;
        break;
    }
    _in1 = (first - _back1) * _through;
    _in2 = (second - _back2) * _through;
}

// Both states follow from the last ones. Waiting for the result, too, would take half as long again.
float PassFilter::Next(State& state, float sample) const {
    auto [a, b] = state;
    state = {_in1 * sample + b - _back1 * a, _in2 * sample - _back2 * a};
    return _through * sample + a;
}

void PassFilter::Process(float* samples, int frames, int channel) {
    const PassFilter filter = *this;
    State state = _state[size_t(channel)];
    for (int i = 0; i < frames; ++i) samples[i] = filter.Next(state, samples[i]);
    _state[size_t(channel)] = state;
}

void PassFilters::Set(float lowPass, float highPass, float lowPassResonance, float highPassResonance) {
    bool low = lowPass < 20000 || lowPassResonance > 1, high = highPass > 10 || highPassResonance > 1;
    _isOpen = !low && !high;
    if (low)
        _low.Set(PassFilter::LowPass, lowPass, lowPassResonance);
    else
        _low = {};
    if (high)
        _high.Set(PassFilter::HighPass, highPass, highPassResonance);
    else
        _high = {};
}

void PassFilters::Process(float* samples, int frames, int channel) {
    if (_isOpen) return;
    const PassFilter low = _low, high = _high;
    PassFilter::State lowState = low._state[size_t(channel)], highState = high._state[size_t(channel)];
    for (int i = 0; i < frames; ++i) samples[i] = high.Next(highState, low.Next(lowState, samples[i]));
    _low._state[size_t(channel)] = lowState;
    _high._state[size_t(channel)] = highState;
}

namespace {

// The value between two samples of a ring, `delay` samples before `at`. The ring's size is a power of two.
float Behind(const std::vector<float>& ring, size_t at, float delay) {
    int whole = int(delay);
    size_t mask = ring.size() - 1, index = at - size_t(whole);
    float part = delay - float(whole);
    float near = ring[index & mask], far = ring[(index - 1) & mask];
    return near + (far - near) * part;
}

void Reserve(std::vector<float>& ring, float delay) {
    size_t size = std::max<size_t>(ring.size(), 1024);
    while (float(size) < delay + 4) size *= 2;
    if (size != ring.size()) ring.assign(size, 0.0f);
}

void Silence(std::vector<float>& line) { std::fill(line.begin(), line.end(), 0.0f); }
}

Echo::Echo(float delay) {
    for (auto& line : _lines) Reserve(line, delay * (SampleRate / 1000.0f));
}

void Echo::Clear() {
    for (auto& line : _lines) Silence(line);
    _delay = 0;
}

void Echo::Process(const EchoSettings& settings, float* const* channels, int channelCount, int frames) {
    float target = Round(Clamp(settings.delay, 1.0f, 5000.0f) * (SampleRate / 1000.0f));
    if (_delay == 0) _delay = target;
    float step = (target - _delay) / float(frames);
    int steady = int(target);
    for (int c = 0; c < channelCount; ++c) {
        std::vector<float>& line = _lines[size_t(c)];
        Reserve(line, Max(target, _delay));
        float* samples = channels[c];
        size_t mask = line.size() - 1;
        for (int i = 0; i < frames; ++i) {
            size_t at = _at + size_t(i);
            float echo = step == 0 ? line[(at - size_t(steady)) & mask]
                                   : Behind(line, at, _delay + step * float(i + 1));
            line[at & mask] = samples[i] + echo * settings.decayRatio;
            samples[i] = samples[i] * settings.dryMix + echo * settings.wetMix;
        }
    }
    _at += size_t(frames);
    _delay = target;
}

Chorus::Chorus() {
    for (auto& line : _lines) Reserve(line, 2 * 100 * SampleRate / 1000.0f);
}

void Chorus::Clear() {
    for (auto& line : _lines) Silence(line);
}

void Chorus::Process(const ChorusSettings& settings, float* const* channels, int channelCount, int frames) {
    // Three voices, a quarter turn apart, whose delays sway; within a block they move linearly.
    float center = Clamp(settings.delay, 0.1f, 100.0f) * (SampleRate / 1000.0f);
    _phase = Repeat(_phase + settings.rate * float(frames) / SampleRate, 1);
    std::array<float, 3> from = _delays, step;
    for (size_t voice = 0; voice < 3; ++voice) {
        float sway = Sin(2 * Pi * (_phase + 0.25f * float(voice)));
        _delays[voice] = 1 + center * (1 + Clamp01(settings.depth) * sway);
        if (from[voice] == 0) from[voice] = _delays[voice];
        step[voice] = (_delays[voice] - from[voice]) / float(frames);
    }
    for (int c = 0; c < channelCount; ++c) {
        std::vector<float>& line = _lines[size_t(c)];
        float* samples = channels[c];
        size_t mask = line.size() - 1;
        for (int i = 0; i < frames; ++i) {
            size_t at = _at + size_t(i);
            line[at & mask] = samples[i];
            samples[i] = samples[i] * settings.dryMix +
                         Behind(line, at, from[0] + step[0] * float(i)) * settings.wetMix1 +
                         Behind(line, at, from[1] + step[1] * float(i)) * settings.wetMix2 +
                         Behind(line, at, from[2] + step[2] * float(i)) * settings.wetMix3;
        }
    }
    _at += size_t(frames);
}

void Distort(float level, float* samples, int frames) {
    float drive = 2 * Clamp(level, 0.0f, 0.98f) / (1 - Clamp(level, 0.0f, 0.98f));
    for (int i = 0; i < frames; ++i) samples[i] = samples[i] * (1 + drive) / (1 + drive * Abs(samples[i]));
}

// Room reverb

namespace {
// Lengths without a common factor, in samples: 18 to 45 ms.
constexpr size_t LineLengths[] = {887, 1021, 1181, 1321, 1487, 1693, 1907, 2153};
constexpr size_t DiffuserLengths[] = {113, 167, 241, 353};

float FromMillibels(int level) { return level <= -10000 ? 0 : Pow(10, float(level) / 2000); }

// For a filter y += (1 - a) (x - y): the `a` that lets `gain` of a frequency through.
float Damping(float gain, float frequency) {
    if (gain >= 0.999f) return 0;
    float power = Max(gain * gain, 1e-6f);
    float cosine = Cos(2 * Pi * Min(frequency, SampleRate * 0.45f) / SampleRate);
    float half = 1 - power * cosine, rest = 1 - power;
    return Clamp((half - Sqrt(half * half - rest * rest)) / rest, 0.0f, 0.98f);
}
}

RoomReverb::RoomReverb() : _preDelay(PreDelay) {
    for (size_t i = 0; i < _diffusers.size(); ++i) _diffusers[i].line.resize(DiffuserLengths[i]);
    for (size_t i = 0; i < Lines; ++i) _lines[i].resize(LineLengths[i]);
    Apply(_settings);
}

void RoomReverb::Clear() {
    _early = _earlyTarget, _late = _lateTarget;
    Silence(_preDelay);
    for (AllPass& diffuser : _diffusers) Silence(diffuser.line);
    for (auto& line : _lines) Silence(line);
    _damped = {};
    _input = 0;
}

void RoomReverb::Apply(const ReverbSettings& s) {
    _settings = s;
    _inputDamping = Damping(FromMillibels(s.roomHF), s.hfReference);
    float room = FromMillibels(s.room);
    _earlyTarget = room * FromMillibels(s.reflections);
    float decay = Clamp(s.decayTime, 0.1f, 20.0f), highDecay = Clamp(decay * s.decayHFRatio, 0.02f, 20.0f);
    float energy = 0;
    for (size_t i = 0; i < Lines; ++i) {
        // Each round trip takes its share of the 60 dB.
        float seconds = float(LineLengths[i]) / SampleRate;
        _feedback[i] = Pow(10, -3 * seconds / decay);
        _damping[i] = Damping(Pow(10, -3 * seconds * (1 / highDecay - 1 / decay)), s.hfReference);
        energy += _feedback[i] * _feedback[i] / Lines;
    }
    // A long decay must not be louder overall than a short one.
    _lateTarget = room * FromMillibels(s.reverb) * Sqrt(1 - energy);
}

void RoomReverb::AllPass::Process(float* samples, int frames, float amount) {
    // Each place in the ring is read before it is written, so order doesn't matter within a run up to its end.
    for (int done = 0; done < frames;) {
        int run = std::min(frames - done, int(line.size() - at));
        float *delayed = line.data() + at, *x = samples + done;
        for (int i = 0; i < run; ++i) {
            float out = delayed[i] - amount * x[i];
            delayed[i] = x[i] + amount * out;
            x[i] = out;
        }
        at = (at + size_t(run)) % line.size();
        done += run;
    }
}

void RoomReverb::Tap(float delay, float gain, float target, float* to, int frames) const {
    float step = (target - gain) / float(frames);
    size_t from = (_preAt - size_t(Min(delay * SampleRate, PreDelay - BlockFrames - 1))) & (PreDelay - 1);
    for (int done = 0; done < frames; from = 0) {
        int end = std::min(frames, done + int(PreDelay - from)); // of the ring, or of the block
        const float* samples = _preDelay.data() + from - done;
        for (int i = done; i < end; ++i) to[i] += (gain + step * float(i)) * samples[i];
        done = end;
    }
}

// Four lines at once, so that their sums don't wait for each other.
void RoomReverb::Damp(float* const* line, size_t frames, size_t first) {
    float *a = line[0], *b = line[1], *c = line[2], *d = line[3];
    const float* damping = &_damping[first];
    float da = damping[0], db = damping[1], dc = damping[2], dd = damping[3];
    float fa = _feedback[first] * (1 - da), fb = _feedback[first + 1] * (1 - db);
    float fc = _feedback[first + 2] * (1 - dc), fd = _feedback[first + 3] * (1 - dd);
    float ya = _damped[first], yb = _damped[first + 1], yc = _damped[first + 2], yd = _damped[first + 3];
    for (size_t i = 0; i < frames; ++i) {
        a[i] = ya = fa * a[i] + da * ya;
        b[i] = yb = fb * b[i] + db * yb;
        c[i] = yc = fc * c[i] + dc * yc;
        d[i] = yd = fd * d[i] + dd * yd;
    }
    _damped[first] = ya, _damped[first + 1] = yb, _damped[first + 2] = yc, _damped[first + 3] = yd;
}

void RoomReverb::Process(const ReverbSettings& settings, const float* in, float* left, float* right,
                         int frames) {
    if (settings != _settings) Apply(settings);

    float input = _input, damping = _inputDamping;
    for (int i = 0; i < frames; ++i) {
        input = (1 - damping) * in[i] + damping * input;
        _preDelay[(_preAt + size_t(i)) & (PreDelay - 1)] = input;
    }
    _input = input;

    // Early reflections from the nearest walls, each louder in one ear than in the other.
    if (_early > 0 || _earlyTarget > 0) {
        static constexpr float delays[] = {0, 0.0071f, 0.0127f, 0.0211f};
        static constexpr float gains[] = {0.7f, -0.5f, 0.4f, -0.3f};
        for (int i = 0; i < 4; ++i)
            Tap(settings.reflectionsDelay + delays[i], gains[i] * _early, gains[i] * _earlyTarget,
                i % 2 && right ? right : left, frames);
        _early = _earlyTarget;
    }

    // Late reverb: smeared by the diffusers, then round and round through the lines.
    float smeared[BlockFrames] = {};
    Tap(settings.reflectionsDelay + settings.reverbDelay, 1, 1, smeared, frames);
    for (size_t i = 0; i < _diffusers.size(); ++i)
        _diffusers[i].Process(smeared, frames, 0.0065f * (i < 2 ? settings.diffusion : settings.density));

    float level = _late, step = (_lateTarget - _late) / float(frames);
    _late = _lateTarget;
    for (int done = 0; done < frames;) {
        // Up to where the first line reaches its end.
        size_t run = size_t(frames - done);
        for (size_t l = 0; l < Lines; ++l) run = std::min(run, _lines[l].size() - _at[l]);
        float* line[Lines];
        for (size_t l = 0; l < Lines; ++l) line[l] = _lines[l].data() + _at[l];

        for (size_t l = 0; l < Lines; l += 4) Damp(line + l, run, l);

        // All lines are mixed into each other without loss: a quarter of their sum is taken from each.
        const float* fresh = smeared + done;
        float even[BlockFrames], odd[BlockFrames];
#pragma clang loop vectorize(assume_safety)
        for (size_t i = 0; i < run; ++i) {
            even[i] = line[0][i] + line[2][i] + line[4][i] + line[6][i];
            odd[i] = line[1][i] + line[3][i] + line[5][i] + line[7][i];
        }
        for (float* samples : line)
            for (size_t i = 0; i < run; ++i)
                samples[i] += fresh[i] * 0.35355339f - (even[i] + odd[i]) * 0.25f;
        for (size_t i = 0; i < run; ++i) {
            float now = level + step * float(done + int(i));
            left[done + int(i)] += now * (right ? even[i] : (even[i] + odd[i]) * 0.70710678f);
            if (right) right[done + int(i)] += now * odd[i];
        }
        for (size_t l = 0; l < Lines; ++l) _at[l] = (_at[l] + run) % _lines[l].size();
        done += int(run);
    }
    _preAt += size_t(frames);
}
