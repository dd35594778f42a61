// Plays shots (CinematicCamera) through the eyes of this machine's player, who can't move in the meantime. If the
// first shot begins nearby, the view glides to it; otherwise it fades to black and back. The last shot stays until
// the sequence is stopped.
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/player/camera/PlayerCamera.h"

class CanvasGroup;
class CinematicCamera;
class Player;

class CinematicSequence : public Component {
    COMPONENT(CinematicSequence, Component);

public:
    // Set in the scene.
    std::vector<Ref<CinematicCamera>> shots;
    float gapBetweenShots = 0;
    float moveWithinDistance = 15; // how near the first shot must begin for the view to glide there
    float fadeOutSeconds = 0.75f, blackHoldSeconds = 0.25f, fadeInSeconds = 0.75f;
    float moveSeconds = 2;
    Curve moveCurve = Curve::EaseInOut({0, 0}, {1, 1});

    static bool AnyPlaying();
    static Event<>& Starting(); // any sequence
    Event<> CutAway;            // this one takes the view away from the player

    void Play() { Begin(false); }
    void PlayFromBlack() { Begin(true); } // the screen is already dark
    void Stop();
    bool IsPlaying() const { return _running.IsRunning(); }
    float TransitionInSeconds() const; // from Play to the first shot
    float DarkAfterSeconds() const { return fadeOutSeconds + blackHoldSeconds / 2; } // for those far from it

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override { Stop(); }

private:
    void Begin(bool fromBlack);
    int NextShot(int after) const; // -1: none
    Routine PlayAll(bool fromBlack);
    void TakeView(CinematicCamera& shot);
    Routine GlideTo(CinematicCamera& shot);
    Routine FadeTo(CinematicCamera& shot, bool fromBlack);
    Routine PlayShot(CinematicCamera& shot, bool cut);
    void Show(const CinematicCamera& shot, float moment);
    void CutTo(const CinematicCamera& shot);
    Routine Darken(float target, float seconds);
    void SetDarkness(float alpha);

    RoutineHandle _running;
    bool _counted = false; // among those that are playing
    Ref<PlayerCamera> _camera;
    Ref<Player> _player;
    Ref<CanvasGroup> _darkness;

    // The shot's view, and how fast it changes.
    PlayerCamera::ViewPose _pose;
    Vector3 _positionVelocity;
    float _fovVelocity = 0;
};
