// Music for things that happen once: content/Music/Moments.json.
#pragma once

#include "game/broadcast/music/MusicTrack.h"

#include <vector>

enum class MusicMoment : int32_t {
    None = -1,
    EggDelivery,
    CookedEnding,
    EscapedEnding,
    SecretDoorOpened,
    VentOpened,
    ChickenReleased,
    GatewayOpened,
    KeypadUnlocked,
    YolkExposed
};
ENUM(MusicMoment);

enum class MusicMomentAfter : int32_t { Silence, Calm, FollowUp, KeepLooping };
ENUM(MusicMomentAfter);

struct MusicMomentEntry {
    std::string name; // for those who read the file
    MusicMoment moment = MusicMoment::None;
    std::shared_ptr<MusicTrack> track;
    bool foreground = true;
    float delay = 0;
    float duration = 0; // seconds until what follows; 0: the track's length
    MusicMomentAfter then = MusicMomentAfter::Silence;
    std::shared_ptr<MusicTrack> followUp;
    float followUpStartOffset = 0;
    bool ending = false; // of the game: plays through sleep, and nothing comes after it

    RECORD(MusicMomentEntry);
};

struct MusicMoments {
    std::string name;
    std::vector<MusicMomentEntry> moments;

    const MusicMomentEntry* Get(MusicMoment moment) const; // or null
    RECORD(MusicMoments);
};
