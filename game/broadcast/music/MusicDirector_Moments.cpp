/*
 * Plays the music of a one-time event in place of the score and then hands over to what its entry
 * asks for. A moment waits for its start time, gets a fresh deck, runs until its time or its track
 * is nearly over, and then gives way to silence, calm music, a follow-up or a tense score.
 * UpdateMoment drives these steps through the start and handover times and two flags, which
 * BeginMoment resets. Ending mode is final: later moments are turned away.
 */
#include "engine/base/Log.h"
#include "engine/objects/Time.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/day/Day.h"

void MusicDirector::PlayMoment(MusicMoment moment, float delay) {
    // None is -1 and has no name, so it must leave before it could be used as an index below.
    if (moment == MusicMoment::None) return;
    if (MusicDirector* director = Instance()) return director->BeginMoment(moment, delay);
    LogError("[MusicDirector] Moment '{}' fired with no MusicDirector in scene",
             TypeOf<MusicMoment>().Names()[size_t(moment)]);
}

void MusicDirector::BeginMoment(MusicMoment moment, float delay) {
    if (_mode == Mode::Ending || !moments) return;
    // An entry without music returns before any state changes, so whatever is playing goes on.
    const MusicMomentEntry* entry = moments->Get(moment);
    if (!entry || !entry->track || !entry->track->background)
        return LogWarning("[MusicDirector] Moment '{}' has no music set in '{}'",
                          TypeOf<MusicMoment>().Names()[size_t(moment)], moments->name);
    if (Day::IsSleepPhase() && !entry->ending) return;

    // Remembers the calm track to resume. A moment that cuts off another moment keeps the track
    // the first one displaced; from other modes there is nothing to go back to.
    if (_mode == Mode::Calm && Current().IsPlaying())
        _displacedCalm = Current().Track();
    else if (_mode != Mode::Moment)
        _displacedCalm = nullptr;
    _moment = entry;
    _mode = entry->ending ? Mode::Ending : Mode::Moment;
    _nextCalmAt = _momentHandoverAt = -1;
    _momentStarted = _momentAfterDone = false;
    // A negative sum counts as none: an entry delay of 1 with -3 starts at once.
    float wait = Max(0, entry->delay + delay);
    _momentStartAt = Time::Unscaled() + double(wait);
    if (wait <= 0) return StartMomentTrack();
    // During a wait the old music fades now, so the moment begins out of silence. Without a wait,
    // the crossfade in StartMomentTrack does this.
    for (MusicDeck& deck : _decks)
        if (deck.IsSteady()) deck.FadeOut(crossfade);
}

void MusicDirector::ClearMoment() {
    _moment = nullptr;
    _momentStarted = _momentAfterDone = false;
    _momentHandoverAt = -1;
}

void MusicDirector::StartMomentTrack() {
    _momentStarted = true;
    // Timed and endless moments both loop without end (0 loops), so a track shorter than the
    // duration doesn't run dry.
    bool keepsLooping = _moment->then == MusicMomentAfter::KeepLooping, isTimed = _moment->duration > 0;
    bool endsInSilence = !isTimed && _moment->then == MusicMomentAfter::Silence;
    PlayOnFreshDeck(_moment->track,
                    {.loops = isTimed || keepsLooping ? 0 : 1,
                     .fadeIn = momentFadeIn,
                     .outroFade = endsInSilence ? calmFadeOut : 0,
                     .intensity = _moment->foreground ? 1.0f : 0.0f,
                     .startOffset = _moment->track->startOffset},
                    crossfade);
    // Stays -1 for untimed moments, which UpdateMoment then ends by the time remaining on the
    // track.
    if (isTimed && !keepsLooping) _momentHandoverAt = Time::Unscaled() + double(_moment->duration);
    // With silence the track's own outro fade does the work, and an endless loop has no end, so
    // nothing is left to run.
    _momentAfterDone = endsInSilence || keepsLooping;
}

void MusicDirector::UpdateMoment() {
    if (_moment && !_momentStarted) {
        if (Time::Unscaled() >= _momentStartAt) StartMomentTrack();
        return;
    }
    if (!_momentAfterDone) {
        bool isOver = _momentHandoverAt >= 0
                          ? Time::Unscaled() >= _momentHandoverAt
                          : !Current().IsPlaying() || Current().Remaining() <= double(momentHandover);
        if (isOver) RunWhatFollows();
    } else if (_mode == Mode::Moment && !Current().IsPlaying()) {
        ClearMoment();
        _mode = Mode::Idle;
    }
}

void MusicDirector::RunWhatFollows() {
    // Set first, so that UpdateMoment doesn't run this again in the next frame.
    _momentAfterDone = true;
    MusicMomentAfter then = _moment->then;
    const char* name = TypeOf<MusicMoment>().Names()[size_t(_moment->moment)];
    if (_mode == Mode::Ending && then == MusicMomentAfter::Calm) {
        LogError("[MusicDirector] Ending moment '{}' has Then: Calm, using Silence", name);
        then = MusicMomentAfter::Silence;
    }
    if (then == MusicMomentAfter::FollowUp && !(_moment->followUp && _moment->followUp->background)) {
        LogError("[MusicDirector] Moment '{}' has Then: Follow Up but no Follow Up track", name);
        then = MusicMomentAfter::Silence;
    }

    bool goesOn = then == MusicMomentAfter::Calm || then == MusicMomentAfter::FollowUp;
    // Tension that is still running takes precedence over calm music or a follow-up, but not over
    // silence or an ending.
    if (_mode == Mode::Moment && goesOn && TenseRunning()) {
        ClearMoment();
        return StartTense(tenseFadeIn);
    }
    if (then == MusicMomentAfter::FollowUp) return PlayFollowUp();
    if (then == MusicMomentAfter::Calm && CalmTime()) {
        // This leaves the displaced track alone, so it can still be passed on here.
        ClearMoment();
        StartCalm(_displacedCalm);
        // StartCalm may not have found anything to play; then the moment's deck still has to fade
        // out below.
        if (_mode == Mode::Calm) return;
        _mode = Mode::Idle;
    }
    if (Current().IsSteady()) Current().FadeOut(calmFadeOut);
}

void MusicDirector::PlayFollowUp() {
    // After an ending the follow-up loops on; otherwise it plays once, fades out, and UpdateMoment
    // returns to Idle.
    bool isEnding = _mode == Mode::Ending;
    PlayOnFreshDeck(_moment->followUp,
                    {.loops = isEnding ? 0 : 1,
                     .fadeIn = momentHandover,
                     .outroFade = isEnding ? 0 : calmFadeOut,
                     .intensity = _moment->foreground ? 1.0f : 0.0f,
                     .startOffset = _moment->followUpStartOffset},
                    momentHandover);
}
