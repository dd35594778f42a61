/*
 * Plays one track at a time on two audio sources, one for each layer. Play begins at once if the
 * clips are ready; otherwise Tick tries again each frame. Begin fixes the start and the planned
 * end on the audio clock. From then on Tick moves both fades, writes the volumes and calls Stop.
 * Play needs a track with a background clip.
 */
#include "game/broadcast/music/MusicDeck.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"

#include <cmath>

namespace {
constexpr double ScheduleLead = 0.2; // seconds in which both layers get ready

AudioSource& MakeSource(Transform& parent, const std::shared_ptr<AudioMixerGroup>& output,
                        const std::string& name) {
    auto& source = GameObject::Create(name, &parent).Add<AudioSource>();
    source.group = output;
    source.priority = 0;
    source.bypassReverbZones = true;
    source.dopplerLevel = 0;
    source.ignoreListenerPause = true;
    return source;
}
}

MusicDeck::MusicDeck(Transform& parent, const std::shared_ptr<AudioMixerGroup>& output,
                     const std::string& name)
    : _background(&MakeSource(parent, output, name + " BG")),
      _foreground(&MakeSource(parent, output, name + " FG")) {}

void MusicDeck::Play(const std::shared_ptr<MusicTrack>& track, Options options) {
    Stop();
    _track = track;
    _options = options;
    _samples[0] = track->background->Data();
    if (track->foreground) _samples[1] = track->foreground->Data();
    _intensity = {options.intensity, options.intensity, 0};
    // The target is 1 from the outset, so a deck still waiting for its samples doesn't count as
    // fading out.
    _gain = {options.fadeIn > 0 ? 0.0f : 1.0f, 1, 0};
    if (CanBegin()) Begin();
}

bool MusicDeck::CanBegin() const {
    return _track->background->CanBegin() && (!_track->foreground || _track->foreground->CanBegin());
}

void MusicDeck::Begin() {
    const AudioClip& clip = *_track->background;
    double length = double(clip.samples) / clip.frequency;
    int64_t offset =
        std::max<int64_t>(0, int64_t(std::nearbyint(double(clip.frequency) * double(_options.startOffset))));
    if (offset >= clip.samples) {
        LogError("[MusicDeck] '{}' Start Offset {:.2f}s past track end ({:.2f}s)", _track->name,
                 _options.startOffset, length);
        offset = 0;
    }
    _hasBegun = true;
    _start = Audio::Now() + ScheduleLead;
    double passes = _track->loop ? double(_options.loops) : 1;
    // Only the first pass is shortened by the offset: 60 s played twice from 10 s on ends 110 s
    // after the start. With 0 loops the end stays infinite.
    if (passes > 0) _end = _start + length * passes - double(offset) / clip.frequency;
    Schedule(*_background, _track->background, offset);
    if (_track->foreground) Schedule(*_foreground, _track->foreground, offset);
    _gain.Start(1, _options.fadeIn);
    ApplyVolumes(1);
}

void MusicDeck::Schedule(AudioSource& source, const std::shared_ptr<AudioClip>& clip, int64_t offset) const {
    source.clip = clip;
    source.loop = _track->loop;
    source.SetClipSample(offset);
    source.PlayAt(_start);
}

void MusicDeck::Stop() {
    for (AudioSource* source : {_background, _foreground}) {
        source->Stop();
        source->clip = nullptr;
    }
    _track = nullptr;
    _samples[0] = _samples[1] = nullptr;
    _hasBegun = false;
    _end = std::numeric_limits<double>::infinity();
    _gain = {};
}

double MusicDeck::Remaining() const { return _end - Audio::Now(); }

void MusicDeck::FadeOut(float seconds) { _gain.Start(0, seconds); }

void MusicDeck::SetIntensity(float target, float seconds) { _intensity.Start(Clamp01(target), seconds); }

void MusicDeck::Fade::Start(float to, float seconds) {
    target = to;
    // The speed follows from the distance, so a fade from 0.5 to 0 in 2 s moves 0.25 a second and
    // still takes 2 s. Without a duration, the next Move practically arrives.
    speed = seconds > 0 ? Abs(to - value) / seconds : 1e9f;
}

void MusicDeck::Fade::Move(float step) { value = MoveTowards(value, target, speed * step); }

void MusicDeck::ApplyVolumes(float duck) const {
    _background->volume = _track->volume * _gain.value * duck;
    // Built on the background's volume, so that fades and ducking reach both layers alike.
    _foreground->volume = _background->volume * _intensity.value;
}

void MusicDeck::Tick(float step, float duck) {
    if (!IsPlaying()) return;
    if (!_hasBegun) {
        if (IsFadingOut()) return Stop(); // nobody waits for it any more
        if (CanBegin()) Begin();
        return;
    }
    // A track that plays only once keeps its own ending.
    float outroFade = _track->loop ? _options.outroFade : 0;
    if (outroFade > 0 && !IsFadingOut() && Remaining() <= double(outroFade)) FadeOut(outroFade);
    _gain.Move(step);
    _intensity.Move(step);
    ApplyVolumes(duck);
    // Must come last: Stop clears the track, which ApplyVolumes reads.
    if ((IsFadingOut() && _gain.value <= 0) || Remaining() <= 0) Stop();
}
