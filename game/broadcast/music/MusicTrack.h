// One piece of music: content/Music. Its two layers run in step to the sample; the upper one comes and goes with how
// busy things are.
#pragma once

#include "engine/audio/AudioClip.h"
#include "engine/data/Type.h"
#include "engine/objects/References.h"

#include <memory>
#include <string>

struct MusicTrack {
    enum class Tag : int32_t { Calm, Tense, Unused, Cinematic }; // the last are only played at their moment

    std::string name;
    Tag tag = Tag::Calm;
    std::shared_ptr<AudioClip> background, foreground; // the second can be missing
    bool loop = true;
    float volume = 1;
    bool preferAtShiftStart = false;
    float startOffset = 0; // seconds; for tense music and moments

    RECORD(MusicTrack);
};
ENUM(MusicTrack::Tag);
