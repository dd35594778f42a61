// Mixes all sources into one stereo stream. Samples are pulled by whoever needs them: the sound card's
// thread, or a test.
//
// The main thread hands over a whole MixFrame each frame, so that all changes of a frame are heard together.
// A lock is held only to swap the old frame for the new. Levels glide from block to block; starts and loops
// are exact to the sample.
//
// Everything that plays advances with the audio clock. Only the 64 most important voices are heard.
#pragma once

#include "engine/audio/mix/Voice.h"

#include <mutex>

class Mixer {
public:
    static constexpr size_t HeardVoices = 64;

    void SetFrame(MixFrame frame);

    // Fills `frames` pairs of samples. If `stereo` is null, only time passes.
    void Render(float* stereo, int frames);

    int64_t Clock() const { return _clock; } // in samples, since the start
    RecentSamples output;

private:
    struct Bus {
        float left[BlockFrames], right[BlockFrames], room[BlockFrames];
        PassFilters filters;
        std::unique_ptr<RoomReverb> reverb;
        float volume = -1; // at the end of the last block
    };
    struct Source {
        int frames = 0, channels = 1;
        float samples[2][BlockFrames];
    };

    void TakeFrame();
    void RenderBlock(float* stereo, int frames);
    void ChooseHeard();
    void Advance(VoiceFrame& frame, int frames);
    void Play(VoiceFrame& frame, bool heard, int frames);
    bool ReadPlaybacks(VoiceFrame& frame, Source& source);
    void ReadClip(Playback& playback, const VoiceSettings& settings, int offset, Source& source);
    void ApplyEffects(VoiceFrame& frame, Source& source);
    void MixInto(Bus& bus, VoiceFrame& frame, bool heard, Source& source);
    void MixGroups(int frames);
    void TellListener(size_t group, int frames) const;

    std::atomic<int64_t> _clock = 0;
    MixFrame _frame;
    std::vector<std::unique_ptr<Bus>> _buses;
    std::vector<std::pair<float, uint32_t>> _order; // of voices, when there are too many
    std::vector<uint8_t> _heard;
    RoomReverb _room;
    int _roomTail = 0; // frames until it has faded

    std::mutex _mutex;
    MixFrame _next;
    bool _hasNext = false;
};
