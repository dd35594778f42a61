// Sliders that pull on their neighbours. All of them have to be in their zones at the same time.
#pragma once

#include "game/puzzles/PressureRules.h"
#include "game/puzzles/PuzzleApp.h"

class CanvasGroup;
class Slider;

// One slider, with its zone behind it.
class PressureSliderUI : public Component {
    COMPONENT(PressureSliderUI, Component);

public:
    Ref<Slider> slider;

    void SetTargetZone(float center, float halfWidth);
    void SetInZone(bool inZone); // lights up

private:
    Ref<RectTransform> targetZone; // as tall as the slider's range
    Ref<CanvasGroup> inZoneIndicator;
    float inZoneFadeDuration = 0.2f;
    bool _isLit = false;
};

class PressureBalancingApp : public PuzzleApp {
    COMPONENT(PressureBalancingApp, PuzzleApp);

public:
    void CmdSetState(Connection& sender, std::vector<float> values, bool checkSolved);

protected:
    void Deal() override;
    void Build() override;
    void OnLocalUserChanged(bool active) override;

private:
    void OnSliderChanged(size_t index, float value);
    void OnSliderReleased();
    void OnSyncedValuesChanged();
    void ShowValues();
    void RefreshZones();

    // Set by the template.
    Ref<PressureSliderUI> sliderRowPrefab;
    std::vector<PressureRules::Difficulty> difficulties; // three
    float syncSendInterval = 0.05f;
    Sound matchSound, unmatchSound;
    std::vector<float> matchPitches{1, 1.122f, 1.26f, 1.498f, 1.682f, 2}; // by the number in their zones

    Sync<PressureRules> _syncedRules{this};
    Sync<PressureRules::Places> syncedValues{this, &PressureBalancingApp::OnSyncedValuesChanged};

    PressureRules::Places localValues; // as shown on this peer
    std::vector<Ref<PressureSliderUI>> rows;
    std::vector<bool> wasInZone;
    double nextSyncTime = 0;
};
