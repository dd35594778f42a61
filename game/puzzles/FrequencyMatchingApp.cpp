#include "game/puzzles/FrequencyMatchingApp.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Slider.h"
#include "game/computer/ComputerStation.h"

#include <algorithm>
#include <cmath>

DESCRIBE_RECORD(FrequencyMatchingApp::AxisControl, row, slider, label)
COMPONENT_CLASS(FrequencyMatchingApp) {
    FIELDS(controls, playerWave, targetWave, matchPercentageFill, missGap, matchSmoothSpeed, staticLoopSound,
           humLoopSound, humPitchRange, humVolumeRange, staticVolumeRange);
    COMMAND(CmdSetWave, AnyClient);
    COMMAND(CmdReportSolved, AnyClient);
    COMMAND(CmdResetGame, AnyClient);
}

static float Share(const SineWave& wave, int axis) {
    Vector2 range = FrequencyMatchingApp::Ranges[axis];
    return Clamp01((wave[axis] - range.x) / (range.y - range.x));
}

// On the server

SineWave FrequencyMatchingApp::DealTarget(Random& random) {
    SineWave target;
    for (int axis = 0; axis < Axes; ++axis) target[axis] = random.Float(Ranges[axis].x, Ranges[axis].y);
    return target;
}

SineWave FrequencyMatchingApp::DealStart(Random& random, const SineWave& target, int axesInPlay) {
    constexpr float MinSeparation = 0.35f, PhaseJitter = 60;
    SineWave start = target;
    start.phase = std::fmod(target.phase + 180 + random.Float(-PhaseJitter, PhaseJitter), 360.0f);
    for (int axis = Amplitude; axis < axesInPlay; ++axis) {
        Vector2 range = Ranges[axis];
        float distance = MinSeparation * (range.y - range.x);
        bool fitsBelow = target[axis] - distance >= range.x, fitsAbove = target[axis] + distance <= range.y;
        bool goesBelow = fitsBelow && (!fitsAbove || random.Value() < 0.5f);
        start[axis] = goesBelow ? random.Float(range.x, target[axis] - distance)
                                : random.Float(target[axis] + distance, range.y);
    }
    return start;
}

void FrequencyMatchingApp::Deal() {
    Random& random = Dice();
    _syncedTarget = DealTarget(random);
    _syncedWave = DealStart(random, _syncedTarget, Difficulty());
}

// Properties without a slider keep the target's value.
void FrequencyMatchingApp::ServerSetWave(const SineWave& wave) {
    SineWave set = _syncedTarget;
    for (int axis = 0; axis < std::min<int>(Difficulty(), Axes); ++axis)
        set[axis] = Clamp(wave[axis], Ranges[axis].x, Ranges[axis].y);
    _syncedWave = set;
}

void FrequencyMatchingApp::CmdSetWave(Connection& sender, SineWave wave) {
    if (ServerAccepts(sender)) ServerSetWave(wave);
}

void FrequencyMatchingApp::CmdReportSolved(Connection& sender) {
    if (ServerAccepts(sender) && SineWave::Gap(_syncedWave, _syncedTarget) <= MatchTolerance) Solve();
}

void FrequencyMatchingApp::CmdResetGame(Connection& sender) {
    if (!ServerAccepts(sender)) return;
    ServerSetWave({});
    ServerShowBoard();
}

// The screen

void FrequencyMatchingApp::OnClientStart() {
    for (int axis = 0; axis < int(controls.size()); ++axis)
        controls[size_t(axis)].slider->changed.Add(this,
                                                   [this, axis](float share) { OnSliderMoved(axis, share); });
    Super::OnClientStart();
}

void FrequencyMatchingApp::Build() {
    targetWave->SetWave(_syncedTarget);
    _localWave = _syncedWave;
    for (int axis = 0; axis < int(controls.size()); ++axis)
        controls[size_t(axis)].row->SetActive(axis < Difficulty());
    ShowLocalWave();
    displayedMatch = Match();
    UpdateLoops();
}

void FrequencyMatchingApp::OnSliderMoved(int axis, float share) {
    if (!CanMove()) return;
    _localWave[axis] = Lerp(Ranges[axis].x, Ranges[axis].y, share);
    ShowLocalWave();
    _waveMoved = true;
}

void FrequencyMatchingApp::OnSyncedWaveChanged() {
    if (!IsBuilt() || IsLocalUser()) return;
    _localWave = _syncedWave;
    ShowLocalWave();
}

void FrequencyMatchingApp::ShowLocalWave() {
    playerWave->SetWave(_localWave);
    for (int axis = 0; axis < int(controls.size()); ++axis) {
        const AxisControl& control = controls[size_t(axis)];
        control.slider->SetValueSilently(Share(_localWave, axis));
        control.label->text = std::to_string(RoundToInt(Share(_localWave, axis) * 100));
    }
}

float FrequencyMatchingApp::Match() const {
    return std::max(0.0f, (missGap - SineWave::Gap(_localWave, _syncedTarget)) / (missGap - MatchTolerance));
}

void FrequencyMatchingApp::Update() {
    if (!IsBuilt()) return;
    displayedMatch =
        IsCompleted() ? 1 : Lerp(displayedMatch, Match(), Approach(matchSmoothSpeed, Time::Delta()));
    matchPercentageFill->fillAmount = Clamp01(displayedMatch);
    ShowSuccess(displayedMatch >= 1);
    if (CanMove() && _reports.IsDue()) Report();
    UpdateLoops();
}

// The server judges the wave that it was told last.
void FrequencyMatchingApp::Report() {
    if (std::exchange(_waveMoved, false)) Send<&FrequencyMatchingApp::CmdSetWave>(_localWave);
    if (displayedMatch >= 1) Send<&FrequencyMatchingApp::CmdReportSolved>();
}

// The hum grows with the wave and how well it matches, the noise with how badly. There is neither while the screen asks
// for a badge.
void FrequencyMatchingApp::UpdateLoops() {
    const ComputerStation* desk = OwnerStation();
    if (IsCompleted() || (desk && !desk->IsBadgeInserted())) return StopLoops();
    const Transform& place = desk ? desk->transform : transform;
    for (auto [handle, sound] : {std::pair(&_humHandle, &humLoopSound), {&_staticHandle, &staticLoopSound}})
        if (*sound && !handle->IsPlaying()) *handle = SoundFX::PlayLoopAttached(*sound, place);
    float difference = std::abs(std::remainder(_syncedTarget->phase - _localWave.phase, 360.0f));
    float match = 1 - difference / 180;
    auto pick = [](Vector2 range, float share) { return Lerp(range.x, range.y, share); };
    _humHandle.SetVolume(pick(humVolumeRange, Share(_localWave, Amplitude) * match));
    _humHandle.SetPitch(pick(humPitchRange, Share(_localWave, Frequency)));
    _staticHandle.SetVolume(pick(staticVolumeRange, 1 - match));
}

void FrequencyMatchingApp::StopLoops() {
    for (SoundHandle* handle : {&_humHandle, &_staticHandle}) std::exchange(*handle, {}).Stop(0.3f);
}

void FrequencyMatchingApp::OnClientStop() {
    StopLoops();
    Super::OnClientStop();
}
