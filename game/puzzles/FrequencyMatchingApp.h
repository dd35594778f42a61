// A wave is laid over another one with up to three sliders. A hum and some noise tell how near it is.
#pragma once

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

    // What a wave is made of, in the order in which it comes into play: one with each difficulty more.
    enum Axis { Phase, Amplitude, Frequency, Axes };
    static constexpr Vector2 Ranges[Axes] = {{0, 360}, {0.1f, 1}, {0.5f, 5}};
    static SineWave DealTarget(Random& random);
    static SineWave DealStart(Random& random, const SineWave& target, int axesInPlay); // far from it
    static constexpr float MatchTolerance = 0.065f; // the largest gap that counts as none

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
    float Match() const; // from 0; 1 and more is one
    void StartLoops();
    void UpdateLoops();
    void StopLoops();

    // Set by the template.
    std::vector<AxisControl> controls;
    Ref<SineWaveVisualizer> playerWave, targetWave;
    Ref<UiImage> matchPercentageFill;
    float missGap = 0.5f; // the gap at which nothing matches
    float matchSmoothSpeed = 6;
    Sound staticLoopSound, humLoopSound;
    Vector2 humPitchRange{0.5f, 2}, humVolumeRange{0, 1}, staticVolumeRange{0, 1};

    Sync<SineWave> syncedTarget{this}, syncedWave{this, &FrequencyMatchingApp::OnSyncedWaveChanged};

    SineWave localWave; // as this peer shows it
    float displayedMatch = 0;
    SoundHandle _humHandle, _staticHandle;
};
