// Players match a wave to another one with up to three sliders. A hum and some noise indicate how close it is.
#pragma once

#include "game/player/ReportPace.h"
#include "game/puzzles/PuzzleApp.h"
#include "game/puzzles/SineWaveVisualizer.h"

class Random;
class Slider;
class UiImage;

class FrequencyMatchingApp : public PuzzleApp {
    COMPONENT(FrequencyMatchingApp, PuzzleApp);

public:
    void CmdSetWave(Connection& sender, SineWave wave);
    void CmdReportSolved(Connection& sender);
    void CmdResetGame(Connection& sender);

    // A wave's properties, in the order in which they come into play: each difficulty adds one.
    enum Axis { Phase, Amplitude, Frequency, Axes };
    static constexpr Vector2 Ranges[Axes] = {{0, 360}, {0.1f, 1}, {0.5f, 5}};
    static SineWave DealTarget(Random& random);
    static SineWave DealStart(Random& random, const SineWave& target, int axesInPlay); // far from it
    static constexpr float MatchTolerance = 0.065f; // waves match up to this gap

    struct AxisControl { // on the screen
        Ref<GameObject> row;
        Ref<Slider> slider;
        Ref<UiText> label;
        RECORD(AxisControl);
    };

protected:
    void Deal() override;
    void Build() override;
    void Update() override;
    void OnClientStart() override;
    void OnClientStop() override;

private:
    void ServerSetWave(const SineWave& wave);

    void OnSliderMoved(int axis, float share);
    void OnSyncedWaveChanged();
    void ShowLocalWave();
    void Report();
    float Match() const; // 0 to 1 or more; from 1 on they match
    void UpdateLoops();
    void StopLoops();

    // Set by the template.
    std::vector<AxisControl> controls;
    Ref<SineWaveVisualizer> playerWave, targetWave;
    Ref<UiImage> matchPercentageFill;
    float missGap = 0.5f; // the gap at which the match is 0
    float matchSmoothSpeed = 1.7f; // 1/s
    Sound staticLoopSound, humLoopSound;
    Vector2 humPitchRange{0.5f, 2}, humVolumeRange{0, 1}, staticVolumeRange{0, 1};

    Sync<SineWave> _syncedTarget{this}, _syncedWave{this, &FrequencyMatchingApp::OnSyncedWaveChanged};

    SineWave _localWave; // as shown on this peer
    float displayedMatch = 0;
    bool _waveMoved = false; // since the last report
    ReportPace _reports;
    SoundHandle _humHandle, _staticHandle;
};
