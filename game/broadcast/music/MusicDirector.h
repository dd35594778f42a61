// The music of a session. Each peer plays its own, from what it knows: now and then a calm track during work, with an
// upper layer that follows how busy its player is; tense music while the egg is angry; silence during sleep; and music
// for special moments:
//
//     MusicDirector::PlayMoment(MusicMoment::GatewayOpened); // in a client call, for everyone to hear
//
// Events that need tense music register with SetTense.
//
//     MusicDirector.cpp           calm and tense music
//     MusicDirector_Moments.cpp   moments
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"
#include "game/broadcast/music/MusicBag.h"
#include "game/broadcast/music/MusicDeck.h"
#include "game/broadcast/music/MusicMoments.h"

#include <deque>

class MusicDirector : public Component, public Singleton<MusicDirector> {
    COMPONENT(MusicDirector, Component);

public:
    static void PlayMoment(MusicMoment moment, float delay = 0);
    static void SetTense(Component& event, bool tense);

    bool BreakingThrough() const; // placed music has to give way

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;

private:
    enum class Mode { Idle, Calm, Tense, Outro, Moment, Ending };

    // What it reacts to
    static bool CalmTime();
    static bool TenseRunning();
    static float LocalActivity();

    void UpdateDucks(float step);
    void CountMusic(float step);
    bool MusicIsEnough() const;

    void UpdateSleep();
    void UpdateIdle();
    void UpdateCalm();
    void UpdateTense();
    void UpdateOutro();
    void UpdateForeground();

    void StartCalm(std::shared_ptr<MusicTrack> track = nullptr);
    void StartTense(float fadeIn);
    void BeginOutro();
    void FinishOutro();
    void OnShiftStarted();
    void CheckTracks() const;

    MusicDeck& Current() { return _decks[_current]; }
    const MusicDeck& Current() const { return _decks[_current]; }
    bool AnyDeckPlays() const;
    void PlayOnFreshDeck(const std::shared_ptr<MusicTrack>& track, MusicDeck::Options options,
                         float fadeOfOthers);
    void TickDecks(float step);

    // Moments
    void BeginMoment(MusicMoment moment, float delay);
    void StartMomentTrack();
    void UpdateMoment();
    void RunWhatFollows();
    void PlayFollowUp();
    void ClearMoment();

    std::shared_ptr<AudioMixerGroup> output;
    std::vector<std::shared_ptr<MusicTrack>> tracks;
    std::shared_ptr<MusicMoments> moments;
    Vector2 calmGap{180, 360}; // seconds of silence before the next calm track
    float shiftStartChance = 0.5f;
    Vector2Int calmLoops{1, 2};
    float calmFadeIn = 4, calmFadeOut = 6;
    float activityOn = 0.35f, activityOff = 0.15f; // where the upper layer comes and goes
    float foregroundMinHold = 20, foregroundFade = 6;
    float tenseFadeIn = 1.5f;
    float outroForegroundFade = 3, outroHold = 4, outroFadeOut = 6;
    float sleepFadeOut = 3;
    float momentFadeIn = 2, momentHandover = 4;
    float budgetWindow = 600, budgetLimit = 240; // budgetLimit seconds of music within the window are enough
    float crossfade = 1.5f;
    float paDuck = 0.35f, paDuckFade = 0.5f, sourceDuckFade = 0.5f;

    std::vector<MusicDeck> _decks;
    size_t _current = 0;
    float _fadeOfOthers = 0;
    Mode _mode = Mode::Idle;
    double _nextCalmAt = -1;
    double _outroDecideAt = 0;
    bool _tensePoolEmpty = false;

    bool _foregroundUp = false;
    double _foregroundChangedAt = -1e9;

    std::deque<double> _musicSeconds; // when each of them was heard
    float _musicAccumulated = 0;
    float _duck = 1, _sourceDuck = 1;

    MusicBag _calmBag, _tenseBag, _shiftStartBag;
    bool _shiftStartPick = false; // the next calm track is one for the start of a shift

    const MusicMomentEntry* _moment = nullptr;
    double _momentStartAt = 0, _momentHandoverAt = -1;
    bool _momentStarted = false, _momentAfterDone = false;
    std::shared_ptr<MusicTrack> _displacedCalm; // continues after the moment
};
