/*
 * Decides which music plays, as a machine of modes, and hands it from deck to deck. Update moves
 * the ducks, ticks the decks and counts the music heard before it runs the current mode, so a mode
 * sees decks that are up to date. Calm and tense tracks come out of bags and go through
 * PlayOnFreshDeck, which makes another deck the current one; TickDecks then fades out the rest.
 * Tense events are kept per peer, outside the director, so they can register without one.
 */
#include "game/broadcast/music/MusicDirector.h"

#include "engine/audio/AudioListener.h"
#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/audio/AudioListenerUtil.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/music/MusicSource.h"
#include "game/day/Day.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

#include <algorithm>

COMPONENT_CLASS(MusicDirector) {
    FIELDS(output, tracks, moments, calmGap, shiftStartChance, calmLoops, calmFadeIn, calmFadeOut, activityOn,
           activityOff, foregroundMinHold, foregroundFade, tenseFadeIn, outroForegroundFade, outroHold,
           outroFadeOut, sleepFadeOut, momentFadeIn, momentHandover, budgetWindow, budgetLimit, crossfade,
           paDuck, paDuckFade, sourceDuckFade);
}

namespace {
constexpr int Decks = 3;

PeerLocal<std::vector<Ref<Component>>> s_tense; // running events

float Full(float seconds) { return seconds > 0 ? 1 / seconds : 1e9f; } // swings a second
}

void MusicDirector::Awake() {
    if (Instance()) {
        LogError("[MusicDirector] duplicate director ('{}' and '{}')", Instance()->gameObject.name,
                 gameObject.name);
        return Destroy(*this);
    }
    *s_instance = this;
    if (!output) LogError("[MusicDirector] No output mixer group");
    if (!moments) LogError("[MusicDirector] No Music Moments asset");
    if (activityOn <= activityOff) LogError("[MusicDirector] Activity Off >= Activity On");
    CheckTracks();
    for (int i = 0; i < Decks; ++i) _decks.emplace_back(transform, output, fmt::format("Deck {}", i));
    Day::ClientOnShiftStarted().Add(this, [this] { OnShiftStarted(); });
}

void MusicDirector::OnDestroy() {
    // A duplicate turned away in Awake must not unregister the director that stays.
    if (Instance() == this) *s_instance = nullptr;
}

// Only reports. The tracks of the list come first, so the index of a null entry is its place in
// that list.
void MusicDirector::CheckTracks() const {
    std::vector<std::shared_ptr<MusicTrack>> all = tracks;
    if (moments)
        for (const MusicMomentEntry& entry : moments->moments)
            for (auto& track : {entry.track, entry.followUp})
                if (track) all.push_back(track);
    for (size_t i = 0; i < all.size(); ++i) {
        const MusicTrack* track = all[i].get();
        if (!track)
            LogError("[MusicDirector] Track list entry {} is null", i);
        else if (!track->background)
            LogError("[MusicDirector] '{}' has no background clip.", track->name);
        else if (track->foreground && track->foreground->samples != track->background->samples)
            LogError("[MusicDirector] '{}': foreground is {} samples, background is {}", track->name,
                     track->foreground->samples, track->background->samples);
    }
}

// What it reacts to

void MusicDirector::SetTense(Component& event, bool tense) {
    // Removing the event first keeps it from being listed twice, and clears out references that
    // have become empty.
    std::erase_if(*s_tense, [&](const Ref<Component>& each) { return !each || each == &event; });
    if (tense) s_tense->push_back(event);
}

bool MusicDirector::TenseRunning() {
    return std::any_of(s_tense->begin(), s_tense->end(),
                       [](const Ref<Component>& event) { return bool(event); });
}

bool MusicDirector::CalmTime() { return Day::IsDayActive() && !Day::IsSleepPhase(); }

float MusicDirector::LocalActivity() {
    const Player* player = Player::Local();
    return player && player->playerController
               ? ShiftSummaryManager::GetActivity(player->playerController->steamId)
               : 0;
}

bool MusicDirector::BreakingThrough() const {
    bool isMoment = _mode == Mode::Moment || _mode == Mode::Ending;
    // A moment that is still waiting to start doesn't break through yet.
    return _mode == Mode::Tense || (isMoment && (_momentStarted || !_moment));
}

// Every frame, even while the game is paused

void MusicDirector::Update() {
    float step = Time::UnscaledDelta();
    UpdateDucks(step);
    TickDecks(step);
    CountMusic(step);
    // Sleep overrides every mode but Ending.
    if (Day::IsSleepPhase() && _mode != Mode::Ending) return UpdateSleep();
    switch (_mode) {
    case Mode::Idle: return UpdateIdle();
    case Mode::Calm: return UpdateCalm();
    case Mode::Tense: return UpdateTense();
    case Mode::Outro: return UpdateOutro();
    default: return UpdateMoment();
    }
}

// Music makes room for the announcer, and for music playing in the room.
void MusicDirector::UpdateDucks(float step) {
    const PADirector* announcer = PADirector::Instance();
    // The speed is scaled to the swing: from 1 to 0.35 in 0.5 s is 1.3 a second.
    _duck = MoveTowards(_duck, announcer && announcer->DucksMusic() ? paDuck : 1,
                        (1 - paDuck) * Full(paDuckFade) * step);
    float lowest = 1;
    AudioListener* listener = AudioListenerUtil::Active();
    for (const MusicSource* source : MusicSource::All())
        if (!BreakingThrough() || !source->tenseBreaksThrough)
            lowest = Min(lowest, source->ScoreGain(listener ? &listener->transform : nullptr));
    _sourceDuck = MoveTowards(_sourceDuck, lowest, Full(sourceDuckFade) * step);
}

void MusicDirector::CountMusic(float step) {
    // Decks that overlap count once. Gain leaves out the ducks, so ducked music still counts as
    // heard.
    if (std::any_of(_decks.begin(), _decks.end(),
                    [](auto& deck) { return deck.IsPlaying() && deck.Gain() > 0; }))
        _musicAccumulated += step;
    // Gathers fractions of frames into whole seconds, each kept with its time until it drops out
    // of the window.
    for (; _musicAccumulated >= 1; --_musicAccumulated) _musicSeconds.push_back(Time::Unscaled());
    while (!_musicSeconds.empty() && _musicSeconds.front() < Time::Unscaled() - double(budgetWindow))
        _musicSeconds.pop_front();
}

bool MusicDirector::MusicIsEnough() const { return float(_musicSeconds.size()) >= budgetLimit; }

void MusicDirector::UpdateSleep() {
    // Forgets the gap, so that a whole new one is rolled after sleep.
    _nextCalmAt = -1;
    if (_mode == Mode::Idle) return;
    for (MusicDeck& deck : _decks)
        if (deck.IsSteady()) deck.FadeOut(sleepFadeOut);
    ClearMoment();
    _tensePoolEmpty = false;
    _mode = Mode::Idle;
}

void MusicDirector::UpdateIdle() {
    if (TenseRunning()) return StartTense(tenseFadeIn);
    // The gap is rolled once all decks are silent, and -1 means not rolled yet. If it runs out
    // while no day is active, it stays expired, and calm music starts as soon as the day allows.
    if (AnyDeckPlays())
        _nextCalmAt = -1;
    else if (_nextCalmAt < 0)
        _nextCalmAt = Time::Unscaled() + double(Dice().Float(calmGap.x, calmGap.y));
    else if (Time::Unscaled() >= _nextCalmAt && CalmTime())
        StartCalm();
}

void MusicDirector::UpdateCalm() {
    if (TenseRunning()) return StartTense(tenseFadeIn);
    if (Current().IsPlaying() && CalmTime()) {
        // A track in its planned outro keeps the mode calm until its deck stops, but its upper
        // layer is left alone.
        if (!Current().IsFadingOut()) UpdateForeground();
        return;
    }
    // Only a steady deck, since another FadeOut would stretch a fade that is already under way.
    if (Current().IsSteady()) Current().FadeOut(calmFadeOut);
    _mode = Mode::Idle;
}

void MusicDirector::UpdateForeground() {
    if (Time::Unscaled() - _foregroundChangedAt < double(foregroundMinHold)) return;
    float activity = LocalActivity();
    // Two thresholds prevent flicker: at 0.35 and 0.15, an activity of 0.25 leaves the layer as it
    // is, up or down.
    bool up = _foregroundUp ? activity > activityOff : activity >= activityOn;
    if (up == _foregroundUp) return;
    _foregroundUp = up;
    _foregroundChangedAt = Time::Unscaled();
    Current().SetIntensity(up ? 1 : 0, foregroundFade);
}

void MusicDirector::UpdateTense() {
    if (!TenseRunning())
        BeginOutro();
    else if (!Current().IsPlaying() && !_tensePoolEmpty)
        StartTense(0);
}

void MusicDirector::UpdateOutro() {
    if (TenseRunning()) {
        // If tension returns while the track still plays steadily, it gets its upper layer back
        // instead of being replaced.
        if (!Current().IsSteady()) return StartTense(tenseFadeIn);
        Current().SetIntensity(1, tenseFadeIn);
        _mode = Mode::Tense;
    } else if (!Current().IsPlaying()) {
        _mode = Mode::Idle;
    } else if (Time::Unscaled() >= _outroDecideAt) {
        FinishOutro();
    }
}

void MusicDirector::BeginOutro() {
    _mode = Mode::Outro;
    // With 3 s of fade and 4 s of hold, the background plays alone for 4 s before the decision.
    _outroDecideAt = Time::Unscaled() + double(outroForegroundFade + outroHold);
    if (Current().IsPlaying()) Current().SetIntensity(0, outroForegroundFade);
}

void MusicDirector::FinishOutro() {
    if (!MusicIsEnough() && CalmTime()) StartCalm();
    // StartCalm has made the new deck current, so a FadeOut here would hit the new track;
    // TickDecks fades the old one. Without a calm track the mode is still Outro, and the old music
    // fades below.
    if (_mode == Mode::Calm) return;
    Current().FadeOut(outroFadeOut);
    _mode = Mode::Idle;
}

// Starting

void MusicDirector::OnShiftStarted() {
    if (_mode == Mode::Calm) return;
    bool isSilent = _mode == Mode::Idle && !AnyDeckPlays();
    // The dice decide only when it is silent. During other music the wish is just noted for the
    // next calm track.
    if (isSilent && Dice().Value() >= shiftStartChance) return;
    _shiftStartPick = true;
    if (isSilent) StartCalm();
}

// A track that is passed in bypasses the bags. Clearing the gap first means that a failed start
// waits for a new gap instead of trying again every frame.
void MusicDirector::StartCalm(std::shared_ptr<MusicTrack> track) {
    _nextCalmAt = -1;
    if (!track && _shiftStartPick) {
        track = _shiftStartBag.Draw(tracks, [](const MusicTrack& each) {
            return each.tag == MusicTrack::Tag::Calm && each.preferAtShiftStart;
        });
        // Tells the calm bag too, or it could deal the same track again soon.
        if (track) _calmBag.NoteDealt(track);
    }
    if (!track)
        track =
            _calmBag.Draw(tracks, [](const MusicTrack& each) { return each.tag == MusicTrack::Tag::Calm; });
    if (!track) return LogWarning("[MusicDirector] No Calm tracks in the track list");
    _shiftStartPick = false;
    _foregroundUp = LocalActivity() >= activityOn;
    _foregroundChangedAt = Time::Unscaled();
    // The upper bound is exclusive, hence the + 1: {1, 2} gives one or two passes.
    int loops = track->loop ? Dice().Int(calmLoops.x, calmLoops.y + 1) : 1;
    PlayOnFreshDeck(track,
                    {.loops = loops,
                     .fadeIn = calmFadeIn,
                     .outroFade = calmFadeOut,
                     .intensity = _foregroundUp ? 1.0f : 0.0f},
                    crossfade);
    _mode = Mode::Calm;
}

void MusicDirector::StartTense(float fadeIn) {
    // Set even if no track is found, so that the end of the event still leads through the outro.
    _mode = Mode::Tense;
    auto track =
        _tenseBag.Draw(tracks, [](const MusicTrack& each) { return each.tag == MusicTrack::Tag::Tense; });
    _tensePoolEmpty = !track;
    if (!track) return LogWarning("[MusicDirector] No Tense tracks in the track list");
    PlayOnFreshDeck(track, {.fadeIn = fadeIn, .startOffset = track->startOffset}, crossfade);
}

bool MusicDirector::AnyDeckPlays() const {
    return std::any_of(_decks.begin(), _decks.end(), [](auto& deck) { return deck.IsPlaying(); });
}

// Takes a silent deck, or the quietest one. The old track keeps playing until the new one begins. The new one comes in
// no faster than the old one fades out, unless it should be heard from its first note.
void MusicDirector::PlayOnFreshDeck(const std::shared_ptr<MusicTrack>& track, MusicDeck::Options options,
                                    float fadeOfOthers) {
    // With a crossfade of 1.5 s, a fade-in of 1 s becomes 1.5 s, one of 4 s stays, and 0 stays 0.
    if (Current().IsPlaying() && options.fadeIn > 0) options.fadeIn = Max(options.fadeIn, fadeOfOthers);
    size_t best = (_current + 1) % _decks.size();
    // A silent deck counts as -1, so it is preferred even to one that plays at gain 0.
    auto loudness = [&](size_t i) { return _decks[i].IsPlaying() ? _decks[i].Gain() : -1; };
    for (size_t i = 0; i < _decks.size(); ++i)
        if (i != _current && loudness(i) < loudness(best)) best = i;
    _current = best;
    _fadeOfOthers = fadeOfOthers;
    Current().Play(track, options);
}

void MusicDirector::TickDecks(float step) {
    for (MusicDeck& deck : _decks) {
        deck.Tick(step, _sourceDuck * _duck);
        // Waits for HasBegun, or there would be a gap while the new samples are made. IsSteady
        // lets each fade start only once.
        if (&deck != &Current() && Current().HasBegun() && deck.IsSteady()) deck.FadeOut(_fadeOfOthers);
    }
}
