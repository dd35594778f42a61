// One of the players between which the music director fades. It starts both layers of a track on the same sample, as
// soon as they are ready, moves their volumes, and stops by itself.
#pragma once

#include "engine/audio/AudioMixer.h"
#include "game/broadcast/music/MusicTrack.h"

#include <limits>

class AudioSource;
class Transform;

class MusicDeck {
public:
    MusicDeck(Transform& parent, const std::shared_ptr<AudioMixerGroup>& output, const std::string& name);

    struct Options {
        int loops = 0; // of a looping track; 0: until it is stopped
        float fadeIn = 0;
        float outroFade = 0; // seconds over which its planned end fades out
        float intensity = 1; // of the upper layer
        float startOffset = 0;
    };
    void Play(const std::shared_ptr<MusicTrack>& track, Options options);
    void Stop();
    void FadeOut(float seconds);
    void SetIntensity(float target, float seconds);
    void Tick(float step, float duck); // every frame

    bool IsPlaying() const { return _track != nullptr; } // or will, once its samples have been made
    bool HasBegun() const { return _hasBegun; }
    bool IsFadingOut() const { return IsPlaying() && _gain.target <= 0; }
    bool IsSteady() const { return IsPlaying() && !IsFadingOut(); }
    float Gain() const { return _gain.value; }
    double Remaining() const; // seconds until its planned end
    const std::shared_ptr<MusicTrack>& Track() const { return _track; }

private:
    // A number on its way to another.
    struct Fade {
        float value = 0, target = 0, speed = 0;
        void Start(float to, float seconds);
        void Move(float step);
    };

    bool CanBegin() const;
    void Begin();
    void Schedule(AudioSource& source, const std::shared_ptr<AudioClip>& clip, int64_t offset) const;
    void ApplyVolumes(float duck) const;

    AudioSource *_background, *_foreground;
    std::shared_ptr<MusicTrack> _track;
    Options _options;
    bool _hasBegun = false;
    std::shared_ptr<const ClipData> _samples[2];                       // of both layers, held while they play
    double _start = 0, _end = std::numeric_limits<double>::infinity(); // on the audio clock
    Fade _gain, _intensity;
};
