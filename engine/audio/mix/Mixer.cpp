/*
 * Mixes all voices of the latest MixFrame into interleaved stereo. SetFrame hands the frame over
 * under a mutex and Render takes it, chooses which voices are heard and works in blocks of up to
 * BlockFrames. In each block Play reads a voice's clips, applies its effects and adds it to the
 * bus of its group; MixGroups then folds the buses into their parents until bus 0 holds the
 * result. `_clock` counts the frames that have passed, and playbacks start by it.
 */
#include "engine/audio/mix/Mixer.h"

#include "engine/math/Scalar.h"

#include <algorithm>
#include <emmintrin.h>

namespace {
constexpr int TailFrames = SampleRate / 10;
constexpr float Quiet = 1e-4f; // -80 dB

// Denormal numbers are a hundred times slower to compute with.
class FlushTinyNumbers {
public:
    // Two bits of the control register: 0x8000 turns tiny results into zero, 0x0040 tiny inputs.
    // The register belongs to the thread, so the destructor puts back what the caller had.
    FlushTinyNumbers() { _mm_setcsr(_before | 0x8040); }
    ~FlushTinyNumbers() { _mm_setcsr(_before); }

private:
    unsigned _before = _mm_getcsr();
};

float Peak(const float* samples, int frames) {
    float peak = 0;
    for (int i = 0; i < frames; ++i) peak = Max(peak, Abs(samples[i]));
    return peak;
}

// Where a filter should be after this block, on its way to its target.
float Glide(float cutoff, float target) {
    // Half of the way in pitch, not in hertz, and all of it once within a tenth. From 1000 to 4000
    // Hz the blocks get 2000, 2828, 3364, 3668 and 4000.
    float ratio = target / cutoff;
    if (ratio > 0.9f && ratio < 1.1f) return target;
    return cutoff * Sqrt(ratio);
}
}

void Mixer::SetFrame(MixFrame frame) {
    // Done before the lock is taken, so that the audio thread doesn't wait for it in TakeFrame.
    for (VoiceFrame& voice : frame.voices) voice.voice->Prepare(voice.settings);

    // Whatever the mixer no longer uses comes back in `frame` and is freed here, not on the audio thread.
    std::scoped_lock lock(_mutex);
    // If the audio thread hasn't taken the last frame yet, this one replaces it.
    std::swap(_next, frame);
    _hasNext = true;
}

void Mixer::TakeFrame() {
    std::scoped_lock lock(_mutex);
    // Without a new frame the last one goes on playing.
    if (!_hasNext) return;
    std::swap(_frame, _next);
    _hasNext = false;
}

void Mixer::Render(float* stereo, int frames) {
    TakeFrame();
    // Without a buffer, time still passes: playbacks move on and can end, but no samples are
    // computed. That is why `frames` may be longer than a block here.
    if (!stereo) {
        for (VoiceFrame& voice : _frame.voices) Advance(voice, frames);
        _clock += frames;
        return;
    }

    FlushTinyNumbers flush;
    while (_buses.size() < _frame.groups.size()) _buses.push_back(std::make_unique<Bus>());
    ChooseHeard();
    for (int done = 0; done < frames; done += BlockFrames)
        RenderBlock(stereo + 2 * done, std::min(frames - done, BlockFrames));
}

void Mixer::ChooseHeard() {
    size_t count = _frame.voices.size();
    _heard.assign(count, 1);
    if (count <= HeardVoices) return;

    // By priority; among equals, the louder one first.
    _order.clear();
    for (size_t i = 0; i < count; ++i) {
        const VoiceSettings& settings = _frame.voices[i].settings;
        // Lower values come first. Loudness turns into 0.01 to 1, the louder the lower, so it
        // decides among equal priorities without reaching past the next one: priority 1 gets at
        // most 2, priority 2 at least 2.01.
        float quiet = 1 - Min(settings.Loudness(), 100) / 101;
        // Held voices make no sound, so 1000 puts them behind all priorities below 999.
        _order.push_back({settings.held ? 1000 : float(settings.priority) + quiet, uint32_t(i)});
    }
    // Only separates the voices that are heard from the others, which is cheaper than sorting
    // them. Equal values are decided by the index, so the choice stays the same while nothing
    // changes.
    std::nth_element(_order.begin(), _order.begin() + HeardVoices, _order.end());
    for (size_t i = HeardVoices; i < count; ++i) _heard[_order[i].second] = 0;
}

void Mixer::RenderBlock(float* stereo, int frames) {
    for (auto& bus : _buses) {
        std::fill_n(bus->left, frames, 0.0f);
        std::fill_n(bus->right, frames, 0.0f);
        std::fill_n(bus->room, frames, 0.0f);
    }
    // Unheard voices are played too, as they must keep their time and fade out if they were heard
    // until now.
    for (size_t i = 0; i < _frame.voices.size(); ++i) Play(_frame.voices[i], _heard[i], frames);
    MixGroups(frames);

    const Bus& out = *_buses[0];
    for (int i = 0; i < frames; ++i) {
        stereo[2 * i] = out.left[i];
        stereo[2 * i + 1] = out.right[i];
    }
    output.Write(out.left, frames, 0);
    output.Write(out.right, frames, 1);
    output.Advance(frames);
    _clock += frames;
}

// Voices

namespace {

double StepOf(const Playback& playback, const VoiceSettings& settings) {
    // Frames of the clip for each frame of output: 44100 Hz at a pitch of 2 gives 1.8375.
    return double(settings.pitch) * playback.clip->frequency / SampleRate;
}

// How many of the coming frames pass before the playback starts.
int64_t Wait(const Playback& playback, int64_t clock) {
    return std::max<int64_t>(playback.startClock - clock, 0);
}

void MoveTo(Playback& playback, double position, bool loops) {
    double length = double(playback.clip->frames);
    // A loop keeps what is left over, so it stays in time: 1003.5 in a clip of 1000 frames becomes
    // 3.5. An empty clip ends even if it loops, as there is nothing to divide by.
    if (position >= length) {
        if (loops && length > 0)
            position = std::fmod(position, length);
        else
            playback.ended = true;
    }
    playback.position.store(position, std::memory_order_relaxed);
}
}

void Mixer::Advance(VoiceFrame& frame, int frames) {
    bool plays = false;
    for (auto& playback : frame.playbacks) {
        // Nothing is heard here, so a stopped playback can end at once instead of fading out in
        // ReadClip.
        if (playback->stopped || (playback->clip && playback->clip->failed)) playback->ended = true;
        if (playback->ended) continue;
        // A playback that is held or has no clip yet stays where it is, but still counts as
        // playing, so the voice doesn't become silent.
        if (playback->clip && !frame.settings.held) {
            int64_t moving = frames - Wait(*playback, _clock);
            if (moving > 0)
                MoveTo(*playback, playback->position + double(moving) * StepOf(*playback, frame.settings),
                       frame.settings.loop && !playback->isLayer);
        }
        plays |= !playback->ended;
    }
    frame.voice->silent = !plays;
}

void Mixer::Play(VoiceFrame& frame, bool heard, int frames) {
    Voice& voice = *frame.voice;
    const VoiceSettings& settings = frame.settings;
    // 0 for a voice that is held or wasn't chosen.
    float wanted = heard && !settings.held ? settings.Loudness() : 0;

    // Nothing to hear: only time passes, or not even that if it is paused.
    if (wanted == 0 && voice._loudness == 0 && (settings.held || settings.callbacks.empty())) {
        // `_loudness` is that of the last block, so a voice that has just lost its sound still
        // gets one full block in which to fade. Callbacks keep an unheard voice on the full path,
        // unless it is held.
        Advance(frame, frames);
        voice._sounding = !voice.silent;
        // All six gains, three for each channel, so that a voice that is still playing fades in
        // from zero when it is heard again.
        std::fill_n(&voice._gains[0][0], 6, 0.0f);
        return;
    }

    Source source;
    source.frames = frames;
    bool plays = ReadPlaybacks(frame, source);
    ApplyEffects(frame, source);
    MixInto(*_buses[size_t(settings.group)], frame, heard && !settings.held, source);

    // After the last clip, the effects ring until nothing has been heard for a while.
    bool quiet = !plays && Peak(source.samples[0], frames) < Quiet &&
                 (source.channels == 1 || Peak(source.samples[1], frames) < Quiet);
    voice._quietFrames = quiet ? voice._quietFrames + frames : 0;
    bool effects = settings.echo || settings.reverb || settings.chorus;
    // Repeats of an echo can lie a whole delay apart, so the quiet must outlast it: with 500 ms
    // that is 4800 + 24000 frames. Without effects one quiet block is enough.
    voice.silent =
        quiet &&
        voice._quietFrames > (effects ? TailFrames + int(settings.echo ? settings.echo->delay * 48 : 0) : 0);
    voice._sounding = !voice.silent;
    voice._loudness = voice.silent ? 0 : wanted;
}

bool Mixer::ReadPlaybacks(VoiceFrame& frame, Source& source) {
    // As many channels as the widest clip still playing. ReadClip puts a mono clip into both.
    source.channels = 1;
    for (auto& playback : frame.playbacks)
        if (!playback->ended && playback->clip)
            source.channels = std::max(source.channels, playback->clip->channels);
    for (int c = 0; c < source.channels; ++c) std::fill_n(source.samples[c], source.frames, 0.0f);

    bool plays = false;
    for (auto& playback : frame.playbacks) {
        if (playback->clip && playback->clip->failed) playback->ended = true;
        if (playback->ended) continue;
        int64_t wait = Wait(*playback, _clock);
        // A playback that starts within this block begins `wait` frames into it, so starts are
        // exact to the frame.
        if (playback->clip && wait < source.frames) {
            // A sound whose data is still being made waits for it, unless it has to start on time.
            bool late = playback->clip->ready == 0 && playback->clip->isComing && !playback->exact;
            if (!late) ReadClip(*playback, frame.settings, int(wait), source);
        }
        if (playback->stopped) playback->ended = true; // ReadClip has faded it out
        plays |= !playback->ended;
    }
    return plays;
}

namespace {
using Neighbours = std::array<float, 4>;

// A smooth curve between the middle two, with the slopes of their neighbours; 0 <= t < 1.
float Between(const Neighbours& samples, float t) {
    auto [a, b, c, d] = samples;
    // At t = 0 this gives b, and towards 1 it reaches c with the slope (d - b) / 2. The next four
    // samples start there with the same slope, so the curve has no kinks.
    float linear = c - a, square = 2 * a - 5 * b + 4 * c - d, cubic = 3 * (b - c) + d - a;
    return b + 0.5f * t * (linear + t * (square + t * cubic));
}
}

void Mixer::ReadClip(Playback& playback, const VoiceSettings& settings, int offset, Source& source) {
    const ClipData& clip = *playback.clip;
    bool loops = settings.loop && !playback.isLayer;
    // Read once, so that the whole block works with the same number of frames even if more arrive
    // meanwhile.
    int64_t length = clip.frames, ready = clip.ready.load(std::memory_order_acquire);
    double start = playback.position, step = StepOf(playback, settings);
    int count = source.frames - offset;
    if (ready == 0) {
        // Time goes on without sound. The state makes the playback fade in once there is data,
        // since it then starts somewhere in the middle.
        playback.state = Playback::Late;
        return MoveTo(playback, start + step * count, loops);
    }

    // Fades over this block where a sound is cut off, or starts in the middle.
    float level = playback.volume / 32768, levelStep = 0;
    // A new sound at position 0 keeps its sharp beginning, and so does a new one marked `exact`.
    // One that was late fades in.
    bool inMiddle =
        playback.state == Playback::New ? start > 0 && !playback.exact : playback.state == Playback::Late;
    if (playback.stopped) {
        levelStep = -level / float(count);
    } else if (inMiddle) {
        levelStep = level / float(count);
        level = 0;
    }
    playback.state = Playback::Begun;

    // Nothing follows the end of a clip that doesn't loop.
    int heard = count;
    while (!loops && heard > 0 && start + step * (heard - 1) >= double(length)) --heard;

    // Positions are counted from here, so that the index fits into an int however long the clip
    // is.
    int64_t origin = int64_t(start);
    double part = start - double(origin);
    auto play = [&](auto near) {
        for (int channel = 0; channel < source.channels; ++channel) {
            float* out = source.samples[channel] + offset;
            int from = std::min(channel, clip.channels - 1);
#pragma clang loop vectorize(assume_safety)
            for (int i = 0; i < heard; ++i) {
                double position = part + step * i;
                int index = int(position);
                out[i] +=
                    (level + levelStep * float(i)) * Between(near(index, from), float(position - index));
            }
        }
    };
    // Nearly always, all neighbours are there. Then several samples can be computed at once.
    const int16_t* data = clip.samples.data();
    // The curve needs one frame before and two after each position. The test uses `ready`, not the
    // length, so it also holds while the clip is still being filled.
    if (origin >= 1 && start + step * count + 3 < double(ready)) {
        data += (origin - 1) * clip.channels;
        play([data, stride = clip.channels](int index, int channel) -> Neighbours {
            const int16_t* first = data + index * stride + channel;
            return {float(first[0]), float(first[stride]), float(first[2 * stride]),
                    float(first[3 * stride])};
        });
    } else {
        // Any frame, even before the clip's start and past its end.
        auto sample = [&](int64_t index, int channel) {
            // Adding the length handles negative remainders: in a loop of 1000 frames, -1 becomes
            // 999, and the curve runs smoothly over the seam. Frames that aren't ready count as
            // silence.
            if (loops && (index < 0 || index >= length)) index = (index % length + length) % length;
            return index >= 0 && index < ready ? float(data[index * clip.channels + channel]) : 0;
        };
        play([&](int index, int channel) -> Neighbours {
            int64_t at = origin + index;
            return {sample(at - 1, channel), sample(at, channel), sample(at + 1, channel),
                    sample(at + 2, channel)};
        });
    }
    // Moves over all `count` frames, even if fewer were heard, so that MoveTo notices the end.
    MoveTo(playback, start + step * count, loops);
}

void Mixer::ApplyEffects(VoiceFrame& frame, Source& source) {
    Voice& voice = *frame.voice;
    const VoiceSettings& settings = frame.settings;
    int frames = source.frames, channels = source.channels;
    float* samples[2] = {source.samples[0], source.samples[1]};

    // A voice that starts again starts without remains of its last sound.
    if (!voice._sounding) {
        voice._filters.Reset();
        // The cutoffs jump to their targets, or the new sound would begin with a sweep from the
        // old ones.
        voice._lowPassCutoff = settings.lowPass;
        voice._highPassCutoff = settings.highPass;
    }

    for (auto& callback : settings.callbacks) {
        if (channels == 1) {
            (*callback)(samples[0], frames, 1);
            continue;
        }
        // Stereo goes to the callbacks as left and right in turn, and what they changed is taken
        // apart again.
        float both[2 * BlockFrames];
        for (int i = 0; i < frames; ++i) both[2 * i] = samples[0][i], both[2 * i + 1] = samples[1][i];
        (*callback)(both, frames, 2);
        for (int i = 0; i < frames; ++i) samples[0][i] = both[2 * i], samples[1][i] = both[2 * i + 1];
    }

    voice._lowPassCutoff = Glide(voice._lowPassCutoff, settings.lowPass);
    voice._highPassCutoff = Glide(voice._highPassCutoff, settings.highPass);
    voice._filters.Set(voice._lowPassCutoff, voice._highPassCutoff, settings.lowPassResonance,
                       settings.highPassResonance);
    for (int c = 0; c < channels; ++c) {
        // Before the filters, so that they also shape the overtones that distortion adds.
        if (settings.distortion > 0) Distort(settings.distortion, samples[c], frames);
        voice._filters.Process(samples[c], frames, c);
    }

    // An effect that is switched on starts without remains of the last time.
    auto begins = [](bool& on, bool wanted) { return std::exchange(on, wanted) != wanted && wanted; };
    // `begins` also stores whether the effect is on, and the calls further down go by that, so it
    // has to run in each block.
    if (begins(voice._chorusOn, settings.chorus.has_value())) voice._chorus->Clear();
    if (begins(voice._echoOn, settings.echo.has_value())) voice._echo->Clear();
    if (begins(voice._reverbOn, settings.reverb && !settings.reverb->IsSilent()))
        for (auto& reverb : voice._reverb) reverb->Clear();

    if (voice._chorusOn) voice._chorus->Process(*settings.chorus, samples, channels, frames);
    if (voice._echoOn) voice._echo->Process(*settings.echo, samples, channels, frames);
    for (int c = 0; voice._reverbOn && c < channels; ++c)
        voice._reverb[c]->Process(*settings.reverb, samples[c], samples[c], nullptr, frames);
}

void Mixer::MixInto(Bus& bus, VoiceFrame& frame, bool heard, Source& source) {
    Voice& voice = *frame.voice;
    const VoiceSettings& settings = frame.settings;
    int frames = source.frames;

    // The source's own volume first: it also applies to whoever reads its samples.
    float from = voice._sounding ? voice._volume : settings.volume;
    float step = (settings.volume - from) / float(frames);
    for (int c = 0; c < source.channels; ++c) {
        if (from != 1 || step != 0)
            for (int i = 0; i < frames; ++i) source.samples[c][i] *= from + step * float(i);
        voice.recent.Write(source.samples[c], frames, c);
    }
    // Readers find both channels filled even if the source is mono.
    if (source.channels == 1) voice.recent.Write(source.samples[0], frames, 1);
    voice.recent.Advance(frames);
    voice._volume = settings.volume;

    for (int c = 0; c < source.channels; ++c) {
        // The room bus has one channel, so two source channels share the send: 0.8 becomes 0.4 for
        // each.
        float targets[3] = {settings.gains[c][0], settings.gains[c][1],
                            settings.roomSend / float(source.channels)};
        float* outs[3] = {bus.left, bus.right, bus.room};
        for (int o = 0; o < 3; ++o) {
            float target = heard ? targets[o] : 0;
            // A voice that starts has its full gain from the first sample and keeps its attack.
            // One that is no longer heard glides to zero within this block.
            AddGliding(outs[o], source.samples[c], frames, voice._sounding ? voice._gains[c][o] : target,
                       target);
            voice._gains[c][o] = target;
        }
    }
}

// Groups

void Mixer::MixGroups(int frames) {
    // From the last group to the first: a parent must have a lower index than its children, so
    // that their sound is all there before its own effects run.
    for (size_t g = _frame.groups.size(); g-- > 0;) {
        const GroupFrame& group = _frame.groups[g];
        Bus& bus = *_buses[g];

        // The listener's room is heard in one group, with everything that its child groups send there.
        if (int(g) == _frame.roomGroup) {
            bool isSilent = _frame.room.IsSilent();
            // The room keeps ringing for its decay time and one second more after the last sound:
            // at 1.5 s, 120000 frames. After that it costs nothing. A room that has become silent
            // gets one last block.
            if (!isSilent && Peak(bus.room, frames) > Quiet)
                _roomTail = int(SampleRate * (1 + _frame.room.decayTime));
            if (_roomTail > 0) _room.Process(_frame.room, bus.room, bus.left, bus.right, frames);
            _roomTail = isSilent ? 0 : _roomTail - frames;
        }
        if (!group.reverb.IsSilent()) {
            if (!bus.reverb) bus.reverb = std::make_unique<RoomReverb>();
            float both[BlockFrames];
            for (int i = 0; i < frames; ++i) both[i] = 0.5f * (bus.left[i] + bus.right[i]);
            bus.reverb->Process(group.reverb, both, bus.left, bus.right, frames);
        }
        // After the reverbs, so that the filters apply to their sound, too.
        bus.filters.Set(group.lowPass, group.highPass);
        bus.filters.Process(bus.left, frames, 0);
        bus.filters.Process(bus.right, frames, 1);

        // A negative volume stands for a bus that hasn't been mixed yet; it starts at its group's
        // volume without a glide.
        float from = bus.volume < 0 ? group.volume : bus.volume;
        bus.volume = group.volume;
        // Before the bus is multiplied by its volume below, as TellListener applies that itself.
        // Later, group 0 would have it twice.
        if (group.listener) TellListener(g, frames);
        if (g == 0) {
            // Group 0 has no parent to be added to. Its volume goes into the bus itself, where
            // RenderBlock picks up the result.
            float step = (group.volume - from) / float(frames);
            for (int i = 0; i < frames; ++i) {
                bus.left[i] *= from + step * float(i);
                bus.right[i] *= from + step * float(i);
            }
            continue;
        }
        Bus& parent = *_buses[size_t(group.parent)];
        AddGliding(parent.left, bus.left, frames, from, group.volume);
        AddGliding(parent.right, bus.right, frames, from, group.volume);
        // Sends travel up with the sound until they reach the room's group, which has used them
        // up.
        if (int(g) != _frame.roomGroup) AddGliding(parent.room, bus.room, frames, from, group.volume);
    }
}

void Mixer::TellListener(size_t group, int frames) const {
    float volume = 1, stereo[2 * BlockFrames];
    // Multiplies the volumes up to the root, whose parent must be negative to end the loop: 0.5
    // inside 0.8 inside 1 gives 0.4. The filters and reverbs of the parents aren't included.
    for (int g = int(group); g >= 0; g = _frame.groups[size_t(g)].parent)
        volume *= _frame.groups[size_t(g)].volume;
    for (int i = 0; i < frames; ++i) {
        stereo[2 * i] = volume * _buses[group]->left[i];
        stereo[2 * i + 1] = volume * _buses[group]->right[i];
    }
    (*_frame.groups[group].listener)(stereo, frames);
}
