/*
 * Changes blocks of samples with filters, distortion, echo, chorus and room reverb, whose objects
 * keep in their members what the next block needs. Echo, Chorus and RoomReverb take past sound
 * from DelayLine: a block is stored with Write, found again with Ago or Read, and Advance then
 * moves on. Levels and delays glide from where the last block left them, so that a change makes no
 * click.
 */
#include "engine/audio/mix/Effects.h"

#include "engine/math/Scalar.h"

#include <algorithm>

float ToGain(float decibels) { return decibels <= -80 ? 0 : Pow(10, decibels / 20); }

// The last sample is still one step short of `target`, where the next block should begin: from 0
// to 1 over 256 frames, it gets 255/256.
void AddGliding(float* to, const float* samples, int frames, float from, float target) {
    if (from == 0 && target == 0) return;
    float step = (target - from) / float(frames);
    for (int i = 0; i < frames; ++i) to[i] += samples[i] * (from + step * float(i));
}

void PassFilter::Set(Kind kind, float cutoff, float resonance) {
    // The coefficients cost a sine, a cosine and a division, so unchanged settings keep them. The
    // state stays even when they change, so that a moving cutoff doesn't interrupt the sound.
    if (kind == _kind && cutoff == _cutoff && resonance == _resonance) return;
    _kind = kind;
    _cutoff = cutoff;
    _resonance = resonance;

    // The cutoff stays below half the sample rate, at most 23520 Hz, because the sine falls to
    // zero there and would turn negative beyond.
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
    // These already contain the output's share in the feedback. Putting `_through * sample + a` in
    // place of the output in the usual update gives `(first - _back1) * _through` for the sample,
    // so Next can work out both states without it.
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
    // A local copy, since a write to `samples` might otherwise change the members as far as the
    // compiler knows, and it would have to load them again for each sample.
    const PassFilter filter = *this;
    State state = _state[size_t(channel)];
    for (int i = 0; i < frames; ++i) samples[i] = filter.Next(state, samples[i]);
    _state[size_t(channel)] = state;
}

void PassFilters::Set(float lowPass, float highPass, float lowPassResonance, float highPassResonance) {
    // From 20000 Hz up the low-pass counts as off, and so does the high-pass up to 10 Hz, unless a
    // resonance above 1 would still be heard. A filter that is off becomes a new one: it lets
    // everything through and starts without remains when it is needed again.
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

void DelayLine::Reserve(float longest) {
    // A power of two, so that `& _mask` wraps any position. The ring must hold the longest delay
    // and the block being written: 24000 samples and 256 more take 32768.
    size_t size = 1024;
    while (float(size) <= longest + BlockFrames) size *= 2;
    // `_at` can stay where it is, as a new ring is silent everywhere.
    if (size <= _mask + 1) return;
    _ring.assign(size + BlockFrames + 1, 0.0f);
    _mask = size - 1;
}

void DelayLine::Clear() { std::fill(_ring.begin(), _ring.end(), 0.0f); }

void DelayLine::Write(const float* samples, int frames) {
    // What doesn't fit before the ring's end goes on at its start. With 1024 places, 256 samples
    // from place 900 are split into 124 and 132.
    size_t first = _at & _mask, run = std::min(size_t(frames), _mask + 1 - first);
    std::copy_n(samples, run, &_ring[first]);
    std::copy_n(samples + run, size_t(frames) - run, &_ring[0]);
    // A write of up to 256 samples that touches the repeated places ends at 512 or before, so this
    // test finds it. The copy is one longer than a block because Read also needs the neighbour
    // after the last sample.
    if (((first + size_t(frames)) & _mask) <= 2 * BlockFrames) // the first block has changed
        std::copy_n(&_ring[0], BlockFrames + 1, &_ring[_mask + 1]);
}

// A delay shorter than the block reaches into samples of the block itself, so these must be
// written beforehand, as Chorus does. Echo keeps its runs shorter than the delay instead.
void DelayLine::Read(float* samples, int frames, float delay, float step) const {
    // Each value lies between two neighbours. They move along with it until the delay passes a whole number.
    for (int done = 0; done < frames;) {
        float now = delay + step * float(done), part = now - float(int(now));
        // How many more samples keep the same two neighbours. With a step of 0 the division gives
        // infinity, and the whole rest is done in one go.
        float most = Min(float(frames - done - 1), (step < 0 ? part : 1 - part) / Abs(step));
        // The older neighbour. A delay of 10.25 takes a quarter of the sample 11 back and three
        // quarters of the one 10 back.
        const float* far = Ago(int(now) + 1 - done);
        float* to = samples + done;
        for (int i = 0; i <= int(most); ++i)
            to[i] = far[i + 1] + (far[i] - far[i + 1]) * (part + step * float(i));
        done += int(most) + 1;
    }
}

Echo::Echo(float delay) {
    for (DelayLine& line : _lines) line.Reserve(delay * (SampleRate / 1000.0f));
}

void Echo::Clear() {
    for (DelayLine& line : _lines) line.Clear();
    // 0 stands for no delay yet: the next Process starts right at its target instead of gliding
    // there.
    _delay = 0;
}

void Echo::Process(const EchoSettings& settings, float* const* channels, int channelCount, int frames) {
    // Between 48 and 240000 samples, and whole, so that a settled delay repeats exact samples.
    // Blending neighbours would make each repeat duller than the last.
    float target = Round(Clamp(settings.delay, 1.0f, 5000.0f) * (SampleRate / 1000.0f));
    if (_delay == 0) _delay = target;
    float step = (target - _delay) / float(frames);
    for (int c = 0; c < channelCount; ++c) {
        DelayLine& line = _lines[size_t(c)];
        line.Reserve(Max(target, _delay));
        for (int done = 0; done < frames;) {
            // Up to where these samples are heard again
            float delay = _delay + step * float(done + 1);
            // Read must find its samples written by earlier runs. At the shortest delay, 48
            // samples, a run has at most 47, so a block of 256 takes six.
            int run = int(Min(float(frames - done), Min(delay, target) - 1));
            float echo[BlockFrames], *samples = channels[c] + done;
            line.Read(echo, run, delay, step);
            for (int i = 0; i < run; ++i) {
                float sample = samples[i];
                samples[i] = sample * settings.dryMix + echo[i] * settings.wetMix;
                // The echo goes back into the line together with the new sample. With a ratio of
                // 0.5, one click returns at 1, 0.5, 0.25 and so on, each times wetMix.
                echo[i] = sample + echo[i] * settings.decayRatio;
            }
            line.Write(echo, run);
            line.Advance(run);
            done += run;
        }
    }
    _delay = target;
}

Chorus::Chorus() {
    // A depth of 1 can double the longest delay of 100 ms, which makes 9600 samples.
    for (DelayLine& line : _lines) line.Reserve(2 * 100 * SampleRate / 1000.0f);
}

void Chorus::Clear() {
    for (DelayLine& line : _lines) line.Clear();
}

void Chorus::Process(const ChorusSettings& settings, float* const* channels, int channelCount, int frames) {
    // Three voices, a quarter turn apart, whose delays sway; within a block they move linearly.
    float center = Clamp(settings.delay, 0.1f, 100.0f) * (SampleRate / 1000.0f);
    // The phase counts turns, not radians, and stays within one turn so that it doesn't lose
    // precision over time.
    _phase = Repeat(_phase + settings.rate * float(frames) / SampleRate, 1);
    std::array<float, 3> from = _delays, step;
    for (size_t voice = 0; voice < 3; ++voice) {
        float sway = Sin(2 * Pi * (_phase + 0.25f * float(voice)));
        // At 40 ms and a depth of 0.03, a voice sways 57.6 samples to either side of 1921. The
        // extra 1 keeps the delay above zero even at full depth, so 0 can stand for a voice that
        // has no delay yet.
        _delays[voice] = 1 + center * (1 + Clamp01(settings.depth) * sway);
        if (from[voice] == 0) from[voice] = _delays[voice];
        step[voice] = (_delays[voice] - from[voice]) / float(frames);
    }
    const float wet[] = {settings.wetMix1, settings.wetMix2, settings.wetMix3};
    for (int c = 0; c < channelCount; ++c) {
        DelayLine& line = _lines[size_t(c)];
        float* samples = channels[c];
        // Written before dryMix is applied, so that the voices start from the full sound, and
        // before Read, as a delay can be shorter than the block.
        line.Write(samples, frames);
        for (int i = 0; i < frames; ++i) samples[i] *= settings.dryMix;
        for (size_t voice = 0; voice < 3; ++voice) {
            float delayed[BlockFrames];
            line.Read(delayed, frames, from[voice], step[voice]);
            AddGliding(samples, delayed, frames, wet[voice], wet[voice]);
        }
        line.Advance(frames);
    }
}

void Distort(float level, float* samples, int frames) {
    // The curve lifts quiet samples and leaves 1 at 1: a level of 0.5 gives a drive of 2, which
    // turns 0.5 into 0.75. The limit of 0.98 keeps the divisor above zero.
    float drive = 2 * Clamp(level, 0.0f, 0.98f) / (1 - Clamp(level, 0.0f, 0.98f));
    for (int i = 0; i < frames; ++i) samples[i] = samples[i] * (1 + drive) / (1 + drive * Abs(samples[i]));
}

// Room reverb

namespace {
// Lengths without a common factor, in samples: 18 to 45 ms.
constexpr size_t LineLengths[] = {887, 1021, 1181, 1321, 1487, 1693, 1907, 2153};
constexpr size_t DiffuserLengths[] = {113, 167, 241, 353};

// Millibels are hundredths of a decibel: -600 gives about 0.5.
float FromMillibels(int level) { return level <= -10000 ? 0 : Pow(10, float(level) / 2000); }

// For a filter y += (1 - a) (x - y): the `a` that lets `gain` of a frequency through.
float Damping(float gain, float frequency) {
    // Close to a gain of 1, `rest` below would come down to zero and be divided by.
    if (gain >= 0.999f) return 0;
    float power = Max(gain * gain, 1e-6f);
    float cosine = Cos(2 * Pi * Min(frequency, SampleRate * 0.45f) / SampleRate);
    // Setting the filter's power at this frequency equal to `power` gives a quadratic equation for
    // `a`, whose smaller solution is the stable one. For a gain of 0.5 at 12000 Hz the cosine is
    // 0, `half` 1 and `rest` 0.75, so `a` is about 0.45.
    float half = 1 - power * cosine, rest = 1 - power;
    return Clamp((half - Sqrt(half * half - rest * rest)) / rest, 0.0f, 0.98f);
}
}

RoomReverb::RoomReverb() {
    _preDelay.Reserve(PreDelay);
    for (size_t i = 0; i < _diffusers.size(); ++i) _diffusers[i].line.resize(DiffuserLengths[i]);
    for (size_t i = 0; i < Lines; ++i) _lines[i].resize(LineLengths[i]);
    // Process only calls Apply when the settings differ from `_settings`, so the values for the
    // initial ones must be worked out here.
    Apply(_settings);
}

void RoomReverb::Clear() {
    // With the old sound gone there is nothing to glide from, so the levels jump to their targets.
    _early = _earlyTarget, _late = _lateTarget;
    _preDelay.Clear();
    for (AllPass& diffuser : _diffusers) std::fill(diffuser.line.begin(), diffuser.line.end(), 0.0f);
    for (auto& line : _lines) std::fill(line.begin(), line.end(), 0.0f);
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
        // 60 dB down is a factor of 0.001, spread over the decay time. The shortest line takes
        // 18.5 ms, so at a decay of 1 s it keeps 0.88 in each round.
        _feedback[i] = Pow(10, -3 * seconds / decay);
        // Only what high frequencies lose beyond the feedback. Multiplied together, both give the
        // share that fits `highDecay`; if that is no shorter than `decay`, there is no damping.
        _damping[i] = Damping(Pow(10, -3 * seconds * (1 / highDecay - 1 / decay)), s.hfReference);
        // The average share of energy that survives a round. Over many rounds the energy adds up
        // to about 1 / (1 - energy), which the square root below takes back.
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
            // An all-pass: it spreads a sound out in time but keeps the level of every frequency,
            // as long as `amount` stays between -1 and 1.
            float out = delayed[i] - amount * x[i];
            delayed[i] = x[i] + amount * out;
            x[i] = out;
        }
        at = (at + size_t(run)) % line.size();
        done += run;
    }
}

// All lines at once, so that their sums don't wait for each other.
void RoomReverb::Damp(float* const* line, size_t frames) {
    std::array<float, Lines> damping = _damping, gain, y = _damped;
    // The feedback is multiplied in here, so that Damp leaves in the lines just what goes into the
    // next round.
    for (size_t l = 0; l < Lines; ++l) gain[l] = _feedback[l] * (1 - damping[l]);
    for (size_t i = 0; i < frames; ++i)
        for (size_t l = 0; l < Lines; ++l) line[l][i] = y[l] = gain[l] * line[l][i] + damping[l] * y[l];
    _damped = y;
}

void RoomReverb::Process(const ReverbSettings& settings, const float* in, float* left, float* right,
                         int frames) {
    if (settings != _settings) Apply(settings);

    float damped[BlockFrames], input = _input, damping = _inputDamping;
    // `in` is read to its end before anything is added to the outputs, so it can be the same
    // buffer as `left`.
    for (int i = 0; i < frames; ++i) damped[i] = input = (1 - damping) * in[i] + damping * input;
    _input = input;
    // Written before `ago` is used, so that a delay of 0 finds the current block.
    _preDelay.Write(damped, frames);
    auto ago = [&](float seconds) { return _preDelay.Ago(int(Clamp(seconds * SampleRate, 0.0f, PreDelay))); };

    // One sound for each ear. If there is only one channel, it gets both together, at another level.
    float even[BlockFrames], odd[BlockFrames];
    auto add = [&](float from, float target, float level) {
        if (right)
            AddGliding(right, odd, frames, from, target);
        else
            for (int i = 0; i < frames; ++i) even[i] = (even[i] + odd[i]) * level;
        AddGliding(left, even, frames, from, target);
    };

    // Early reflections from the nearest walls, every other one in the same ear.
    float delay = settings.reflectionsDelay;
    const float *a = ago(delay), *b = ago(delay + 0.0071f), *c = ago(delay + 0.0127f),
                *d = ago(delay + 0.0211f);
    for (int i = 0; i < frames; ++i) {
        even[i] = 0.7f * a[i] + 0.4f * c[i];
        odd[i] = -0.5f * b[i] - 0.3f * d[i];
    }
    add(_early, _earlyTarget, 1);
    _early = _earlyTarget;

    // Late reverb: smeared by the diffusers, then round and round through the lines.
    float smeared[BlockFrames];
    std::copy_n(ago(delay + settings.reverbDelay), frames, smeared);
    // Ago counts from the position that this moves, so it has to come after the last use of `ago`.
    _preDelay.Advance(frames);
    for (size_t i = 0; i < _diffusers.size(); ++i)
        _diffusers[i].Process(smeared, frames, 0.0065f * (i < 2 ? settings.diffusion : settings.density));

    for (int done = 0; done < frames;) {
        // Up to where the first line reaches its end.
        size_t run = size_t(frames - done);
        for (size_t l = 0; l < Lines; ++l) run = std::min(run, _lines[l].size() - _at[l]);
        float* line[Lines];
        for (size_t l = 0; l < Lines; ++l) line[l] = _lines[l].data() + _at[l];

        Damp(line, run);

        // All lines are mixed into each other without loss: a quarter of their sum is taken from each.
        float *added = smeared + done, *e = even + done, *o = odd + done;
#pragma clang loop vectorize(assume_safety)
        for (size_t i = 0; i < run; ++i) {
            e[i] = line[0][i] + line[2][i] + line[4][i] + line[6][i];
            o[i] = line[1][i] + line[3][i] + line[5][i] + line[7][i];
            // 0.3536 is one over the root of eight, which shares the input among the lines without
            // adding energy. Taking off a quarter of the sum keeps it as well: a lone 1 becomes
            // 0.75 and seven times -0.25, whose squares add up to 1 again.
            added[i] = added[i] * 0.35355339f - (e[i] + o[i]) * 0.25f;
        }
        for (float* samples : line)
            for (size_t i = 0; i < run; ++i) samples[i] += added[i];
        // What was written back at these places is read again after a full trip round the line, so
        // its length is the delay.
        for (size_t l = 0; l < Lines; ++l) _at[l] = (_at[l] + run) % _lines[l].size();
        done += int(run);
    }

    // Both halves are largely unrelated, so their sum is about 1.41 times as loud as one of them.
    // For a single channel 0.7071 makes up for that.
    add(_late, _lateTarget, 0.70710678f);
    _late = _lateTarget;
}
