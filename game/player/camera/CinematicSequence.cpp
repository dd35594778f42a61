#include "game/player/camera/CinematicSequence.h"

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/player/Player.h"
#include "game/player/PlayerKeys.h"
#include "game/player/camera/CinematicCamera.h"

COMPONENT_CLASS(CinematicSequence) {
    FIELDS(shots, gapBetweenShots, moveWithinDistance, fadeOutSeconds, blackHoldSeconds, fadeInSeconds,
           moveSeconds, moveCurve);
    OPERATION(Play);
    OPERATION(Stop);
}

namespace {
struct Cinema {
    int playing = 0;
    Event<> starting;
};
PeerLocal<Cinema> s_cinema;
}

bool CinematicSequence::AnyPlaying() { return s_cinema->playing > 0; }
Event<>& CinematicSequence::Starting() { return s_cinema->starting; }
float CinematicSequence::TransitionInSeconds() const {
    return Max(fadeOutSeconds + blackHoldSeconds, moveSeconds);
}

void CinematicSequence::Awake() {
    const std::string& name = gameObject.name;
    if (shots.empty()) LogError("[CinematicSequence] '{}' has no shots.", name);
    for (size_t i = 0; i < shots.size(); ++i)
        if (!shots[i])
            LogError("[CinematicSequence] '{}' shot slot {} is empty.", name, i);
        else if (!shots[i]->IsPlayable())
            LogError("[CinematicSequence] '{}' shot '{}' not playable", name, shots[i]->gameObject.name);
}

int CinematicSequence::NextShot(int after) const {
    for (int i = after + 1; i < int(shots.size()); ++i)
        if (shots[size_t(i)] && shots[size_t(i)]->IsPlayable()) return i;
    return -1;
}

void CinematicSequence::Begin(bool fromBlack) {
    if (IsPlaying()) return;
    _player = Player::Local();
    _camera = _player ? _player->GetCamera() : nullptr;
    if (!_camera) return LogError("[CinematicSequence] '{}': no local player camera", gameObject.name);
    if (NextShot(-1) < 0) return LogError("[CinematicSequence] '{}': no playable shot", gameObject.name);
    Starting().Raise();
    ++s_cinema->playing;
    _counted = true;
    PlayerKeys::Hold(PlayerKeys::Cutscene, true);
    _running = StartRoutine(PlayAll(fromBlack));
}

void CinematicSequence::Stop() {
    if (!_counted) return;
    StopRoutines();
    _counted = false;
    --s_cinema->playing;
    if (_camera) _camera->EndOverride();
    if (_player) _player->SetSpectatorLook(false);
    PlayerKeys::Hold(PlayerKeys::Cutscene, AnyPlaying());
    SetDarkness(0);
    _player = nullptr, _camera = nullptr;
}

void CinematicSequence::Update() {
    if (_counted && !_camera) Stop();
}

Routine CinematicSequence::PlayAll(bool fromBlack) {
    int next = NextShot(-1);
    CinematicCamera& first = *shots[size_t(next)];
    first.MarkDirty();
    double start = Time::Now();
    if (!fromBlack &&
        Distance(_camera->GetViewPose().position, first.Sample(0).position) <= moveWithinDistance)
        co_await GlideTo(first);
    else
        co_await FadeTo(first, fromBlack);
    if (!fromBlack) co_await Until{[&] { return Time::Now() - start >= TransitionInSeconds(); }};

    for (bool cut = false;; cut = true) {
        if (shots[size_t(next)]) co_await PlayShot(*shots[size_t(next)], cut);
        next = NextShot(next);
        if (next < 0) break;
        if (gapBetweenShots > 0) co_await Seconds{gapBetweenShots};
    }
    for (;;) co_await NextFrame{}; // the last view stays
}

// Into the first shot

void CinematicSequence::TakeView(CinematicCamera& shot) {
    CutAway.Raise();
    _camera->BeginOverride();
    shot.onShown.Raise();
}

Routine CinematicSequence::GlideTo(CinematicCamera& shot) {
    PlayerCamera::ViewPose from = _camera->GetViewPose(), to = shot.Sample(0);
    TakeView(shot);
    constexpr float outOfHead = 0.7f; // any nearer, the player's own mask and hat would be in the way
    for (float t = 0; t < moveSeconds; t += Time::Delta()) {
        float share = Clamp01(moveCurve.Evaluate(t / moveSeconds));
        if (share * Distance(from.position, to.position) > outOfHead) _player->SetSpectatorLook(true);
        _camera->SetOverridePose(Lerp(from.position, to.position, share),
                                 Slerp(from.rotation, to.rotation, share),
                                 Lerp(from.fieldOfView, to.fieldOfView, share));
        co_await NextFrame{};
    }
    CutTo(shot);
}

Routine CinematicSequence::FadeTo(CinematicCamera& shot, bool fromBlack) {
    co_await Darken(1, fromBlack ? 0 : fadeOutSeconds);
    TakeView(shot);
    CutTo(shot);
    if (blackHoldSeconds > 0) co_await Seconds{blackHoldSeconds};
    StartRoutine(Darken(0, fadeInSeconds)); // while the shot is playing
}

Routine CinematicSequence::Darken(float target, float seconds) {
    if (!_darkness)
        _darkness =
            Instantiate(*Assets::LoadTemplate("Prefabs/Hud/CinematicFade"), &transform).Get<CanvasGroup>();
    float from = _darkness->alpha;
    for (float t = 0; t < seconds; t += Time::Delta()) {
        SetDarkness(Lerp(from, target, t / seconds));
        co_await NextFrame{};
    }
    SetDarkness(target);
}

void CinematicSequence::SetDarkness(float alpha) {
    if (!_darkness) return;
    _darkness->alpha = alpha;
    _darkness->gameObject.SetActive(alpha > 0);
}

// A shot

Routine CinematicSequence::PlayShot(CinematicCamera& shot, bool cut) {
    shot.MarkDirty();
    if (cut) {
        shot.onShown.Raise();
        CutTo(shot);
    }
    for (float t = 0; t < shot.startHold; t += Time::Delta()) {
        Show(shot, 0);
        co_await NextFrame{};
    }
    shot.FireStartCues();
    float duration = Max(shot.duration, 1e-4f);
    for (float t = 0; t < duration; t += Time::Delta()) {
        Show(shot, t / duration);
        co_await NextFrame{};
    }
    Show(shot, 1);
    shot.onComplete.Raise();
}

void CinematicSequence::Show(const CinematicCamera& shot, float moment) {
    PlayerCamera::ViewPose pose = shot.Sample(Clamp01(moment));
    if (shot.smoothing) {
        float time = Time::Delta();
        pose.position =
            SmoothDamp(_pose.position, pose.position, _positionVelocity, shot.positionSmoothTime, time);
        pose.fieldOfView =
            SmoothDamp(_pose.fieldOfView, pose.fieldOfView, _fovVelocity, shot.fovSmoothTime, time);
        if (shot.rotationSmoothTime > 0)
            pose.rotation = Slerp(_pose.rotation, pose.rotation, 1 - Exp(-time / shot.rotationSmoothTime));
    }
    _pose = pose;
    _camera->SetOverridePose(pose.position, pose.rotation, pose.fieldOfView);
}

// Forgets the previous view, so that nothing is smoothed.
void CinematicSequence::CutTo(const CinematicCamera& shot) {
    _pose = shot.Sample(0);
    _positionVelocity = {}, _fovVelocity = 0;
    _camera->SetOverridePose(_pose.position, _pose.rotation, _pose.fieldOfView);
    _player->SetSpectatorLook(true);
}
