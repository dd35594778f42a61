#include "game/puzzles/CircleSkillCheckApp.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"

#include <cmath>

COMPONENT_CLASS(CircleSkillCheckApp) {
    FIELDS(slider, targetArea, countText);
    COMMAND(CmdReportResult, AnyClient);
}

// On the server

void CircleSkillCheckApp::ApplyDifficulty() {
    totalHits = DifficultyLerp(3, 10);
    baseSpeed = DifficultyLerp(250.0f, 300.0f);
    speedIncrease = DifficultyLerp(30.0f, 15.0f);
    baseTargetFill = 0.25f;
    targetFillShrink = DifficultyLerp(0.05f, 0.02f);
    minTargetFill = DifficultyLerp(0.1f, 0.05f);
}

void CircleSkillCheckApp::Deal() {
    std::vector<uint8_t> rotations;
    for (int i = 0; i < totalHits; ++i) rotations.push_back(uint8_t(Dice().Int(0, 256)));
    syncedTargetRotations = rotations;
    syncedRemaining = totalHits;
}

void CircleSkillCheckApp::CmdReportResult(Connection& sender, bool hit, uint16_t angle) {
    if (!ServerAccepts(sender)) return;
    syncedSliderAngle = angle;
    syncedRemaining = hit ? syncedRemaining - 1 : totalHits;
    if (syncedRemaining == 0) Solve();
}

// The screen

void CircleSkillCheckApp::Build() {
    sliderAngle = 0;
    localRemaining = Clamp(syncedRemaining, 0, totalHits);
    ApplyRoundVisuals();
}

float CircleSkillCheckApp::CurrentFill() const {
    return Max(minTargetFill, baseTargetFill - targetFillShrink * float(CurrentRound()));
}

float CircleSkillCheckApp::TargetRotation() const {
    return float(syncedTargetRotations->at(size_t(CurrentRound()))) / 255 * 360;
}

void CircleSkillCheckApp::ApplyRoundVisuals() {
    direction = CurrentRound() % 2 ? -1 : 1;
    countText->text = std::to_string(localRemaining);
    if (localRemaining == 0) return;
    targetArea->fillAmount = CurrentFill();
    targetArea->transform.SetLocalRotation(Quaternion::Euler({0, 0, TargetRotation()}));
}

void CircleSkillCheckApp::Update() {
    if (!IsBuilt() || localRemaining == 0) return;
    float speed = baseSpeed + speedIncrease * float(CurrentRound());
    sliderAngle = std::fmod(sliderAngle + direction * speed * Time::Delta() + 360, 360.0f);
    slider->transform.SetLocalRotation(Quaternion::Euler({0, 0, sliderAngle}));
}

bool CircleSkillCheckApp::IsOnTarget() const {
    if (localRemaining == 0) return false;
    float center = TargetRotation() - 180 * CurrentFill();
    return Abs(std::remainder(center - sliderAngle, 360.0f)) <= 180 * CurrentFill();
}

void CircleSkillCheckApp::OnStationInput(const StationInput& input) {
    if (!CanMove() || !(input.usePressed || input.jumpPressed) || localRemaining == 0) return;
    bool hit = IsOnTarget();
    Send<&CircleSkillCheckApp::CmdReportResult>(hit, uint16_t(RoundToInt(sliderAngle / 360 * 65535)));
    localRemaining = hit ? localRemaining - 1 : totalHits;
    if (!hit) PlayAppSound(failSound);
    ApplyRoundVisuals();
    ShowSuccess(localRemaining == 0);
}

// The seated player has seen it already. For the others, the needle continues from where it was stopped.
void CircleSkillCheckApp::OnRemainingChanged() {
    if (!IsBuilt() || IsLocalUser() || syncedRemaining > int(syncedTargetRotations->size())) return;
    sliderAngle = float(syncedSliderAngle) / 65535 * 360;
    localRemaining = Clamp(syncedRemaining, 0, totalHits);
    ApplyRoundVisuals();
}
