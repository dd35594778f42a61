// Plays sound from its object's place. Fields take effect once a frame, when the frame is presented;
// IsPlaying and ClipTime are always up to date. A sound ends at the same moment on every peer, even without a
// sound card.
//
//     source.clip = siren;
//     source.loop = true;
//     source.Play();
//     source.PlayOneShot(click, 0.5f); // over whatever is playing, with the same filters
#pragma once

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioMixer.h"
#include "engine/math/Curve.h"
#include "engine/objects/Component.h"

#include <span>

class Voice;
struct Playback;
struct VoiceFrame;
struct VoiceSettings;

enum class Rolloff : int32_t {
    Logarithmic, // half as loud at twice the distance, down to maxDistance
    Linear,      // from minDistance to nothing at maxDistance
    Custom       // rolloffCurve, over distance / maxDistance
};
ENUM(Rolloff);

class AudioSource : public Component {
    COMPONENT(AudioSource, Component);

public:
    ~AudioSource() override;

    std::shared_ptr<AudioClip> clip; // changing it stops the old one
    std::shared_ptr<AudioMixerGroup> group;
    float volume = 1, pitch = 1;
    bool loop = false;
    bool mute = false;
    bool playOnAwake = false;
    bool ignoreListenerPause = false;
    int priority = 128; // 0 is the most important, 256 the least

    float spatialBlend = 0; // 0: the same everywhere; 1: from its place
    float panStereo = 0;    // -1..1, for sound that is not spatial
    float minDistance = 1, maxDistance = 500;
    Rolloff rolloff = Rolloff::Logarithmic;
    Curve rolloffCurve;
    float spread = 0; // degrees between the left and right of a clip, as heard
    float dopplerLevel = 1;
    bool bypassReverbZones = false;
    float reverbZoneMix = 1;
    bool bypassEffects = false; // the filters on the object

    void Play();                   // from the time set before, or from the start
    void PlayAt(double audioTime); // starts exactly then, see Audio::Now
    void PlayOneShot(const std::shared_ptr<AudioClip>& clip, float volume = 1);
    void Stop();

    // True even while it waits for its time, but not while it is paused.
    bool IsPlaying() const;

    // The position in the clip; can be set before and while it plays.
    float ClipTime() const;
    void SetClipTime(float seconds);
    int64_t ClipSample() const;
    void SetClipSample(int64_t sample);

    // Reads and changes the source's samples on the audio thread, interleaved, before its filters and volume.
    // A source without a clip plays what its callbacks write. They run in the order they were added;
    // `function` must own what it uses. Without a sound card it is never called.
    void AddCallback(const void* key, std::function<void(float* samples, int frames, int channels)> function);
    void RemoveCallback(const void* key);

    // The most recent samples, after filters and volume but before distance: up to 1,024, oldest first.
    void ReadOutput(std::span<float> samples, int channel = 0) const;

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    friend class AudioSystem;
    using Callback = std::function<void(float*, int, int)>;

    void Begin(double audioTime);
    void StopClip();
    bool IsHeld() const;
    void Describe(VoiceSettings& settings);
    void Place(VoiceSettings& settings);

    std::shared_ptr<Voice> _voice;
    std::shared_ptr<Playback> _playing; // the clip's; one-shots are only in the list
    std::vector<std::shared_ptr<Playback>> _playbacks;
    std::shared_ptr<AudioClip> _playingClip;
    int64_t _startSample = 0;

    std::vector<std::pair<const void*, std::shared_ptr<Callback>>> _callbacks;

    // For the Doppler effect: where it was last heard from.
    Vector3 _lastOffset;
    int64_t _lastFrame = -10;
    float _approach = 0; // metres per second, smoothed
};
