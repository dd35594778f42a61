/*
 * Fills up with the fitting tracks when empty, shuffles them and deals from the back, so the list
 * and the filter matter only at a refill.
 */
#include "game/broadcast/music/MusicBag.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"

std::shared_ptr<MusicTrack> MusicBag::Draw(const Tracks& all, bool (*fits)(const MusicTrack& track)) {
    if (_left.empty()) {
        for (auto& track : all)
            if (track && track->background && fits(*track)) _left.push_back(track);
        Random& dice = Dice();
        for (size_t count = _left.size(); count > 1; --count)
            std::swap(_left[size_t(dice.Int(0, int(count)))], _left[count - 1]);
        // The new round must not open with the track that closed the last one.
        if (_left.size() > 1 && _left.back() == _lastDealt) std::swap(_left.front(), _left.back());
    }
    if (_left.empty()) return nullptr;
    _lastDealt = _left.back();
    _left.pop_back();
    return _lastDealt;
}

void MusicBag::NoteDealt(const std::shared_ptr<MusicTrack>& track) {
    std::erase(_left, track);
    _lastDealt = track;
}
