/*
 * Runs a row of timing bars, whose lines bounce from end to end until a press stops them. The
 * server deals one target byte for each bar, and every peer builds its bars from these. On a
 * press, the seated peer judges the hit, reports it and moves on at once. The server stores where
 * the line stopped and moves the synced index, which the other peers follow. A miss puts both the
 * local and the synced index back to 0.
 */
#include "game/puzzles/SkillCheckApp.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/layout/LayoutGroup.h"

COMPONENT_CLASS(SkillCheckBarUI) {
    FIELDS(slidingLine, targetArea, group, passedSign, waitingAlpha, passedAlpha);
}
COMPONENT_CLASS(SkillCheckApp) {
    FIELDS(barPrefab);
    COMMAND(CmdReportResult, AnyClient);
}

// A bar

void SkillCheckBarUI::Initialize(float speed, float targetWidth, float targetPosition) {
    _speed = speed;
    _direction = 1;
    _targetWidth = targetWidth;
    // The centre stays half a width away from both ends: a width of 0.2 at position 1 gives 0.9,
    // so the zone reaches from 0.8 to 1.
    _targetCenter = Lerp(targetWidth / 2, 1 - targetWidth / 2, targetPosition);
    targetArea->anchorMin = Vector2(_targetCenter - targetWidth / 2, 0);
    targetArea->anchorMax = Vector2(_targetCenter + targetWidth / 2, 1);
    _line = 0;
    PlaceLine();
}

void SkillCheckBarUI::PlaceLine() {
    slidingLine->anchorMin = Vector2(_line, 0);
    slidingLine->anchorMax = Vector2(_line, 1);
}

void SkillCheckBarUI::SnapLineToPosition(float position) {
    // Only stops the line. Opacity and sign change in SetState, which RefreshBarStates calls after
    // the bars are placed.
    _state = State::Waiting;
    _line = Clamp01(position);
    PlaceLine();
}

bool SkillCheckBarUI::IsLineInTarget() const { return Abs(_line - _targetCenter) <= _targetWidth / 2; }

void SkillCheckBarUI::SetState(State state) {
    _state = state;
    group->alpha = state == State::Running ? 1 : state == State::Passed ? passedAlpha : waitingAlpha;
    passedSign->SetActive(state == State::Passed);
}

void SkillCheckBarUI::Update() {
    if (_state != State::Running) return;
    _line += _direction * _speed * Time::Delta();
    // The line is put back on the end before it turns, so even a long frame can't carry it off the
    // bar.
    if (_line >= 1) _line = 1, _direction = -1;
    if (_line <= 0) _line = 0, _direction = 1;
    PlaceLine();
}

// On the server

void SkillCheckApp::ApplyDifficulty() {
    barCount = DifficultyLerp(1, 8);
    baseSpeed = DifficultyLerp(1.0f, 2.0f);
    speedIncrease = DifficultyLerp(0.2f, 0.1f);
    baseTargetWidth = 0.2f;
    targetWidthShrink = DifficultyLerp(0.05f, 0.02f);
    minTargetWidth = DifficultyLerp(0.15f, 0.1f);
}

void SkillCheckApp::Deal() {
    std::vector<uint8_t> targets;
    for (int i = 0; i < barCount; ++i) targets.push_back(uint8_t(Dice().Int(0, 256)));
    syncedTargetPositions = targets;
    // One entry for each bar, so that a report can overwrite the entry at the current index.
    syncedStoppedPositions = std::vector<uint8_t>(targets.size());
    syncedCurrentBar = 0;
}

void SkillCheckApp::CmdReportResult(Connection& sender, uint8_t position, bool hit) {
    if (!ServerAccepts(sender)) return;
    std::vector<uint8_t> stopped = syncedStoppedPositions;
    stopped.at(size_t(syncedCurrentBar)) = position;
    // The handler of the index reads these positions, so they are stored before the index changes.
    syncedStoppedPositions = stopped;
    // With 3 bars, a hit on bar 2 makes the index 3, which no bar has and which means solved.
    syncedCurrentBar = hit ? syncedCurrentBar + 1 : 0;
    if (syncedCurrentBar == barCount) Solve();
}

// The screen

void SkillCheckApp::Build() {
    // A screen built in the middle of a game continues at the server's bar.
    localCurrentBar = syncedCurrentBar;
    barUIs.clear();
    for (int i = 0; i < barCount; ++i) barUIs.emplace_back(AddPiece(barPrefab, i));
    FitBars();
    InitializeBars();
    RefreshBarStates();
}

// Makes the bars lower if there are many, so that all are visible.
void SkillCheckApp::FitBars() {
    const RectTransform& board = *barPrefab->gameObject.Get<RectTransform>()->Parent();
    float gap = board.gameObject.Get<RowLayout>()->spacing->y;
    // There is one gap less than there are bars, so one is added before dividing and taken off
    // each share. A height of 100 with gaps of 4 and 8 bars gives 104 / 8 - 4 = 9, and 8 * 9 + 7 *
    // 4 is 100 again.
    float room = (board.Size().y + gap) / float(barCount) - gap;
    for (const Ref<SkillCheckBarUI>& bar : barUIs) {
        auto& size = bar->gameObject.Get<RectTransform>()->size;
        size = Vector2(size->x, Min(size->y, room));
    }
}

void SkillCheckApp::InitializeBars() {
    for (size_t i = 0; i < barUIs.size(); ++i) {
        // With a width of 0.2, a shrink of 0.02 and a minimum of 0.1, the zones narrow until the
        // sixth bar and then stay at 0.1, while the speed goes on rising.
        barUIs[i]->Initialize(baseSpeed + speedIncrease * float(i),
                              Max(minTargetWidth, baseTargetWidth - targetWidthShrink * float(i)),
                              float(syncedTargetPositions->at(i)) / 255);
        // Initialize has put the line at the left end, so passed bars get back the place where
        // they were stopped.
        if (int(i) < localCurrentBar)
            barUIs[i]->SnapLineToPosition(float(syncedStoppedPositions->at(i)) / 255);
    }
}

void SkillCheckApp::RefreshBarStates() {
    using State = SkillCheckBarUI::State;
    for (int i = 0; i < int(barUIs.size()); ++i)
        barUIs[size_t(i)]->SetState(i < localCurrentBar    ? State::Passed
                                    : i == localCurrentBar ? State::Running
                                                           : State::Waiting);
}

bool SkillCheckApp::IsOnTarget() const {
    return localCurrentBar < int(barUIs.size()) && barUIs.at(size_t(localCurrentBar))->IsLineInTarget();
}

void SkillCheckApp::OnStationInput(const StationInput& input) {
    // After the last hit the index equals barCount, and there is no bar left to read.
    if (!CanMove() || !(input.usePressed || input.jumpPressed) || localCurrentBar == barCount) return;
    bool hit = IsOnTarget();
    float position = barUIs.at(size_t(localCurrentBar))->LinePosition();
    // The byte only tells the others where to draw the line: 0.4 is sent as 102. The hit is sent
    // separately, so rounding can't change the result.
    Send<&SkillCheckApp::CmdReportResult>(uint8_t(RoundToInt(position * 255)), hit);
    localCurrentBar = hit ? localCurrentBar + 1 : 0;
    if (!hit) {
        PlayAppSound(failSound);
        // The index is 0 by now, so no line is snapped to an old stop and all of them start again
        // from the left.
        InitializeBars();
    }
    RefreshBarStates();
    ShowSuccess(localCurrentBar == barCount);
}

// The seated player has seen it already. The others see where the line stopped.
void SkillCheckApp::OnCurrentBarChanged(const int& before, const int& now) {
    if (!IsBuilt() || IsLocalUser() || int(barUIs.size()) != barCount) return;
    localCurrentBar = now;
    // After a miss the loop below has nothing to do, because it counts upwards from before.
    if (now < before) InitializeBars();
    for (int i = before; i < now; ++i)
        barUIs.at(size_t(i))->SnapLineToPosition(float(syncedStoppedPositions->at(size_t(i))) / 255);
    RefreshBarStates();
}
