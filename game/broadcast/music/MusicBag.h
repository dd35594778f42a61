// Deals tracks in an unpredictable order: each once before any comes again, and none twice in a row.
#pragma once

#include "game/broadcast/music/MusicTrack.h"

#include <vector>

class MusicBag {
public:
    using Tracks = std::vector<std::shared_ptr<MusicTrack>>;

    std::shared_ptr<MusicTrack> Draw(const Tracks& all, bool (*fits)(const MusicTrack& track)); // or null
    void NoteDealt(const std::shared_ptr<MusicTrack>& track); // by another bag

private:
    Tracks _left; // the last one comes next
    std::shared_ptr<MusicTrack> _lastDealt;
};
