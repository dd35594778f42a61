#include "engine/audio/AudioSource.h"

#include "engine/audio/AudioSystem.h"
#include "engine/audio/SourceFilters.h"
#include "engine/math/Scalar.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/References.h"
#include "engine/objects/Time.h"

#include <algorithm>

DESCRIBE_ENUM(Rolloff, Logarithmic, Linear, Custom)

COMPONENT_CLASS(AudioSource) {
    FIELDS(clip, group, volume, pitch, loop, mute, playOnAwake, ignoreListenerPause, priority, spatialBlend,
           panStereo, minDistance, maxDistance, rolloff, rolloffCurve, spread, dopplerLevel,
           bypassReverbZones, reverbZoneMix, bypassEffects);
}

AudioSource::~AudioSource() = default;

void AudioSource::OnEnable() {
    if (playOnAwake) Play();
}

void AudioSource::OnDisable() {
    Stop();
    AudioSystem::Current().Leave(*this);
}

// Playing

void AudioSource::Play() { Begin(-1); }
void AudioSource::PlayAt(double audioTime) { Begin(std::max(audioTime, 0.0)); }

void AudioSource::Begin(double audioTime) {
    int64_t start = _startSample;
    StopClip();
    if (!IsActive() || (!clip && _callbacks.empty())) return;

    _lastFrame = -10; // it may have been elsewhere
    _playing = std::make_shared<Playback>();
    _playingClip = clip;
    if (clip) _playing->clip = clip->Data();
    _playing->position = double(start);
    _playing->exact = audioTime >= 0;
    if (_playing->exact) _playing->startClock = int64_t(std::nearbyint(audioTime * SampleRate));
    _playbacks.push_back(_playing);
    AudioSystem::Current().Join(*this);
}

void AudioSource::PlayOneShot(const std::shared_ptr<AudioClip>& layer, float layerVolume) {
    if (!layer || !IsActive()) return;
    auto playback = std::make_shared<Playback>();
    playback->clip = layer->Data();
    playback->isLayer = true;
    playback->volume = Clamp(layerVolume, 0.0f, 16.0f);
    _playbacks.push_back(std::move(playback));
    AudioSystem::Current().Join(*this);
}

void AudioSource::StopClip() {
    if (_playing) _playing->isStopped = true;
    _playing = nullptr;
    _playingClip = nullptr;
    _startSample = 0;
}

void AudioSource::Stop() {
    StopClip();
    for (auto& playback : _playbacks) playback->isStopped = true;
}

bool AudioSource::IsHeld() const { return AudioSystem::Current().paused && !ignoreListenerPause; }

bool AudioSource::IsPlaying() const {
    if (IsHeld()) return false;
    return std::any_of(_playbacks.begin(), _playbacks.end(), [this](auto& playback) {
        return !playback->isStopped && !playback->ended && (playback != _playing || clip == _playingClip);
    });
}

int64_t AudioSource::ClipSample() const {
    if (!_playing) return _startSample;
    return _playing->ended ? 0 : int64_t(_playing->position.load());
}

float AudioSource::ClipTime() const {
    const AudioClip* read = _playing ? _playingClip.get() : clip.get();
    return read ? float(double(ClipSample()) / read->frequency) : 0;
}

void AudioSource::SetClipTime(float seconds) {
    if (clip) SetClipSample(int64_t(double(seconds) * clip->frequency));
}

void AudioSource::SetClipSample(int64_t sample) {
    sample = std::max<int64_t>(sample, 0);
    if (!_playing || _playing->ended || clip != _playingClip) {
        StopClip();
        _startSample = sample;
        return;
    }
    // A playback never jumps: a new one takes over.
    auto next = std::make_shared<Playback>();
    next->clip = _playing->clip;
    next->startClock = _playing->startClock;
    next->exact = _playing->exact;
    next->position = double(sample);
    _playing->isStopped = true;
    _playbacks.push_back(next);
    _playing = std::move(next);
}

void AudioSource::AddCallback(const void* key, std::function<void(float*, int, int)> function) {
    _callbacks.push_back({key, std::make_shared<Callback>(std::move(function))});
}

void AudioSource::RemoveCallback(const void* key) {
    std::erase_if(_callbacks, [key](auto& callback) { return callback.first == key; });
}

void AudioSource::ReadOutput(std::span<float> samples, int channel) const {
    if (_voice && !_voice->silent && !IsHeld())
        _voice->recent.Read(samples.data(), samples.size(), channel);
    else
        std::fill(samples.begin(), samples.end(), 0.0f);
}

// What the mixer is told

void AudioSource::Describe(VoiceSettings& settings) {
    if (_playing && clip != _playingClip) StopClip();

    settings = {};
    settings.priority = priority;
    settings.held = IsHeld();
    settings.loop = loop;
    settings.pitch = IsFinite(pitch) ? Clamp(pitch, 0.0f, 16.0f) : 1;
    settings.volume = IsFinite(volume) && !mute ? Clamp(volume, 0.0f, 16.0f) : 0;
    settings.group = AudioMixer::Main().IndexOf(group.get());
    for (auto& callback : _callbacks) settings.callbacks.push_back(callback.second);
    Place(settings);

    if (bypassEffects) return;
    for (Component* component : gameObject.Components()) {
        if (!component->IsEnabled()) continue;
        const Class& type = component->GetClass();
        if (&type == &LowPassFilter::StaticClass()) {
            auto& filter = static_cast<LowPassFilter&>(*component);
            settings.lowPass = Clamp(filter.cutoff, 10.0f, 22000.0f);
            settings.lowPassResonance = Clamp(filter.resonance, 1.0f, 10.0f);
        } else if (&type == &HighPassFilter::StaticClass()) {
            auto& filter = static_cast<HighPassFilter&>(*component);
            settings.highPass = Clamp(filter.cutoff, 10.0f, 22000.0f);
            settings.highPassResonance = Clamp(filter.resonance, 1.0f, 10.0f);
        } else if (&type == &DistortionFilter::StaticClass()) {
            settings.distortion = static_cast<DistortionFilter&>(*component).level;
        } else if (&type == &ChorusFilter::StaticClass()) {
            auto& filter = static_cast<ChorusFilter&>(*component);
            settings.chorus = {filter.dryMix, filter.wetMix1, filter.wetMix2, filter.wetMix3,
                               filter.delay,  filter.rate,    filter.depth};
        } else if (&type == &EchoFilter::StaticClass()) {
            auto& filter = static_cast<EchoFilter&>(*component);
            settings.echo = {filter.delay, Clamp(filter.decayRatio, 0.0f, 0.99f), filter.wetMix,
                             filter.dryMix};
        } else if (&type == &ReverbFilter::StaticClass()) {
            settings.reverb = static_cast<ReverbFilter&>(*component).Sound();
        }
    }
}

namespace {

float Attenuation(const AudioSource& source, float distance) {
    float near = Max(source.minDistance, 0.01f), far = Max(source.maxDistance, near);
    switch (source.rolloff) {
    case Rolloff::Linear: return distance <= near ? 1 : distance >= far ? 0 : (far - distance) / (far - near);
    case Rolloff::Custom: return Clamp01(source.rolloffCurve.Evaluate(distance / far));
    default: return near / Clamp(distance, near, far);
    }
}

// The power is the same wherever the sound is between the ears. The far ear always hears a little.
void Pan(float right, float level, float (&gains)[2]) {
    right = Clamp(right, -1.0f, 1.0f) * 0.95f;
    gains[0] = level * Sqrt((1 - right) / 2);
    gains[1] = level * Sqrt((1 + right) / 2);
}
}

void AudioSource::Place(VoiceSettings& settings) {
    const auto& listeners = AudioSystem::Current().listeners;
    std::fill_n(&settings.gains[0][0], 4, 0.0f);
    if (listeners.empty()) return; // nobody hears anything

    // Not spatial: the clip's left and right go to the left and right ear.
    bool isStereo = std::any_of(_playbacks.begin(), _playbacks.end(), [](auto& playback) {
        return playback->clip && playback->clip->channels == 2;
    });
    float pan = Clamp(panStereo, -1.0f, 1.0f), flat[2][2] = {};
    if (isStereo) {
        flat[0][0] = Min(1 - pan, 1);
        flat[1][1] = Min(1 + pan, 1);
    } else {
        Pan(pan, 1, flat[0]);
    }

    // Spatial: both come from the source's place, `spread` degrees apart.
    Transform& ears = listeners.front()->transform;
    Vector3 offset = transform.Position() - ears.Position();
    float distance = offset.Length(), attenuation = Attenuation(*this, distance);
    if (!IsFinite(distance)) return; // such a number would stay in the room's reverb for ever
    Vector3 direction = ears.ToLocalDirection(offset) * (1 / Max(distance, 0.3f)); // inside the head: no side
    float half = Clamp(spread, 0.0f, 360.0f) / 2 * DegToRad;
    float middle = direction.x * Cos(half), apart = direction.z * Sin(half);
    float spatial[2][2] = {};
    if (isStereo) {
        Pan(middle - apart, attenuation / 2, spatial[0]);
        Pan(middle + apart, attenuation / 2, spatial[1]);
    } else {
        Pan(middle, attenuation, spatial[0]);
    }

    float blend = Clamp01(spatialBlend);
    for (int c = 0; c < 2; ++c)
        for (int ear = 0; ear < 2; ++ear) settings.gains[c][ear] = Lerp(flat[c][ear], spatial[c][ear], blend);

    // A room's reverb fades less with distance than the sound that comes straight from the source.
    if (!bypassReverbZones)
        settings.roomSend = Clamp(reverbZoneMix, 0.0f, 1.1f) * Lerp(1, Sqrt(attenuation), blend);

    // Doppler effect, from how fast the distance shrinks. Jumps aren't movement.
    float step = Time::Delta(), speed = 0;
    bool follows = _lastFrame == Time::FrameNumber() - 1;
    if (follows && step > 0 && Distance(offset, _lastOffset) < 60 * step)
        speed = (_lastOffset.Length() - distance) / step;
    _approach = follows ? Lerp(_approach, speed, step * 10) : 0;
    _lastOffset = offset;
    _lastFrame = Time::FrameNumber();
    settings.pitch *= Clamp(1 + _approach / 343 * dopplerLevel * blend, 0.5f, 2.0f);
}
