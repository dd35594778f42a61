// A line sweeps over a bar. Stopping it in the marked zone leads to the next bar, which is faster and has a narrower
// zone; a miss leads back to the first. The seated player's peer decides what is a hit.
#pragma once

#include "game/puzzles/PuzzleApp.h"

class CanvasGroup;

class SkillCheckBarUI : public Component {
    COMPONENT(SkillCheckBarUI, Component);

public:
    // Everything ranges from 0 at the left end to 1. At any position, the whole zone stays on the bar.
    void Initialize(float speed, float targetWidth, float targetPosition);
    void SnapLineToPosition(float position); // and stops it
    float LinePosition() const { return _line; }
    bool IsLineInTarget() const;

    enum class State { Waiting, Running, Passed };
    void SetState(State state);

protected:
    void Update() override;

private:
    void PlaceLine();

    // Set by the template.
    Ref<RectTransform> slidingLine, targetArea;
    Ref<CanvasGroup> group;
    Ref<GameObject> passedSign;
    float waitingAlpha = 0.4f, passedAlpha = 0.6f;

    float _speed = 0, _direction = 1;
    float _line = 0, _targetCenter = 0, _targetWidth = 0;
    State _state = State::Waiting;
};

class SkillCheckApp : public PuzzleApp {
    COMPONENT(SkillCheckApp, PuzzleApp);

public:
    void CmdReportResult(Connection& sender, uint8_t position, bool hit);
    void OnStationInput(const StationInput& input) override;
    bool IsOnTarget() const; // pressing now would be a hit

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;

private:
    void FitBars();
    void InitializeBars();
    void RefreshBarStates();
    void OnCurrentBarChanged(const int& before, const int& now);

    Ref<SkillCheckBarUI> barPrefab; // set by the template

    int barCount = 3;
    float baseSpeed = 0, speedIncrease = 0; // in bars per second, and how much each bar adds
    float baseTargetWidth = 0, targetWidthShrink = 0, minTargetWidth = 0;

    Sync<std::vector<uint8_t>> syncedTargetPositions{this},
        syncedStoppedPositions{this}; // 255 is the right end
    Sync<int> syncedCurrentBar{this, &SkillCheckApp::OnCurrentBarChanged};

    std::vector<Ref<SkillCheckBarUI>> barUIs;
    int localCurrentBar = 0; // as shown on this peer
};
