// What the mixer plays. The main thread describes it afresh for each frame; the mixer only reads the
// description and keeps its own state separately.
#pragma once

#include "engine/audio/mix/Effects.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

// The samples of a clip, interleaved. The first `ready` frames can be played; the rest are still being made.
struct ClipData {
    int frequency = SampleRate;
    int channels = 1;
    int64_t frames = 0;
    std::vector<int16_t> samples;
    bool isComing = false; // the samples are being made; otherwise they will never come
    std::atomic<int64_t> ready = 0;
    std::atomic<bool> failed = false;
};

// One clip being played by a source. The main thread creates it and can stop it; the mixer advances it.
struct Playback {
    std::shared_ptr<const ClipData> clip; // null: endless silence, for callbacks to fill
    int64_t startClock = 0;               // in samples of the audio clock
    bool exact = false;                   // starts on time even if its data is late
    bool isLayer = false;                 // played over the source's clip: never loops
    float volume = 1;
    bool isStopped = false; // for the main thread; takes effect from the next frame

    enum { New, Late, Begun } state = New; // for the mixer; late: its time came before its data
    std::atomic<bool> stopped = false;
    std::atomic<bool> ended = false;
    std::atomic<double> position = 0; // in frames of the clip
};

// Called on the audio thread with interleaved samples to read and change.
using SampleCallback = std::function<void(float* samples, int frames, int channels)>;

// How a source sounds in a frame.
struct VoiceSettings {
    int priority = 128; // 0 is the most important
    bool held = false;  // paused
    bool loop = false;
    float pitch = 1;
    float volume = 1;
    float gains[2][2] = {{1, 0},
                         {0, 1}}; // from the source's left and right to the listener's; mono uses the first
    float roomSend = 0;           // into the reverb of the listener's room
    int group = 0;

    float lowPass = 22000, lowPassResonance = 1;
    float highPass = 10, highPassResonance = 1;
    float distortion = 0;
    std::optional<ChorusSettings> chorus;
    std::optional<EchoSettings> echo;
    std::optional<ReverbSettings> reverb;
    std::vector<std::shared_ptr<SampleCallback>> callbacks;

    float Loudness() const;
};

// The most recent samples of something, readable from any thread.
class RecentSamples {
public:
    static constexpr size_t Count = 1024;
    void Write(const float* samples, int frames, int channel);
    void Advance(int frames) { _at.store(_at + size_t(frames), std::memory_order_release); }
    // The latest ones, oldest first.
    void Read(float* samples, size_t count, int channel) const;

private:
    static constexpr size_t Size = 2048; // a reader has time before they are overwritten
    std::array<std::array<std::atomic<float>, Size>, 2> _samples{};
    std::atomic<size_t> _at = 0;
};

// A source's place in the mixer.
class Voice {
public:
    RecentSamples recent;
    std::atomic<bool> silent = true; // nothing is playing or ringing any more

private:
    friend class Mixer;
    void Prepare(const VoiceSettings& settings); // on the main thread, before the mixer sees the settings

    // As they were at the end of the last block.
    bool _sounding = false;
    float _volume = 0;
    float _gains[2][3] = {}; // from left and right to the listener's left, right and room
    float _loudness = 0;
    float _lowPassCutoff = 22000, _highPassCutoff = 10;
    PassFilters _filters;
    std::unique_ptr<Chorus> _chorus;
    std::unique_ptr<Echo> _echo;
    std::unique_ptr<RoomReverb> _reverb[2];
    bool _chorusOn = false, _echoOn = false, _reverbOn = false;
    int _quietFrames = 0;
};

struct VoiceFrame {
    std::shared_ptr<Voice> voice;
    VoiceSettings settings;
    std::vector<std::shared_ptr<Playback>> playbacks;
};

// A mixer group. Its parent comes before it in the list; the first is the way out.
struct GroupFrame {
    int parent = -1;
    float volume = 1;
    float lowPass = 22000, highPass = 10;
    ReverbSettings reverb;
    std::shared_ptr<const std::function<void(const float* stereo, int frames)>> listener;
};

struct MixFrame {
    std::vector<VoiceFrame> voices;
    std::vector<GroupFrame> groups{1};
    ReverbSettings room; // of the listener's place
    int roomGroup = 0;   // where that reverb is heard
};
