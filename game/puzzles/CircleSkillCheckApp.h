// A needle circles a dial. Stopping it in the marked arc counts as a hit: the arc moves and shrinks, and the needle
// turns back faster. A miss starts over. The seated player's peer decides what is a hit.
#pragma once

#include "game/puzzles/PuzzleApp.h"

class UiImage;

class CircleSkillCheckApp : public PuzzleApp {
    COMPONENT(CircleSkillCheckApp, PuzzleApp);

public:
    void CmdReportResult(Connection& sender, bool hit, uint16_t angle);
    void OnStationInput(const StationInput& input) override;
    bool IsOnTarget() const; // pressing now would be a hit

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;
    void Update() override;

private:
    int CurrentRound() const { return totalHits - localRemaining; }
    float CurrentFill() const;
    float TargetRotation() const;
    void ApplyRoundVisuals();
    void OnRemainingChanged();

    // Set by the template. At rotation 0 the slider points down, where the arc begins; it fills clockwise.
    Ref<RectTransform> slider;
    Ref<UiImage> targetArea;
    Ref<UiText> countText;

    int totalHits = 5;
    float baseSpeed = 0, speedIncrease = 0; // degrees per second, and how much each hit adds
    float baseTargetFill = 0, targetFillShrink = 0, minTargetFill = 0; // fractions of the circle

    Sync<std::vector<uint8_t>> syncedTargetRotations{this}; // for each round; 255 is a full turn
    Sync<uint16_t> syncedSliderAngle{this};                 // where it was last stopped; 65535 is a full turn
    Sync<int> syncedRemaining{this, &CircleSkillCheckApp::OnRemainingChanged};

    int localRemaining = 0; // hits still needed, as shown on this peer
    float sliderAngle = 0, direction = 1;
};
