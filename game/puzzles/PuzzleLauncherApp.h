// Lists puzzles, and starts one on its own desk for anyone who feels like it, as hard as they like.
#pragma once

#include "game/computer/ComputerApp.h"

class Slider;

struct PuzzleEntry {
    std::string name; // its text's key
    Ref<ComputerApp> prefab;
    RECORD(PuzzleEntry);
};

class PuzzleLauncherApp : public ComputerApp {
    COMPONENT(PuzzleLauncherApp, ComputerApp);

public:
    void CmdSetSelectedDifficulty(Connection& sender, int difficulty);
    void CmdSpawnPuzzle(Connection& sender, int index, int difficulty);

protected:
    void OnClientStart() override;
    void OnLanguageChanged() override;

private:
    void ServerPuzzleSolved(const std::string& name);
    void ServerClosePuzzle();

    void OnDifficultyChanged(float value);
    void OnPuzzleButtonClicked(int index);
    void OnSelectedDifficultyChanged();
    void OnPuzzlePanelChanged();
    void OnStatusChanged();

    // Set by the template.
    std::vector<PuzzleEntry> puzzles;
    Ref<Button> buttonPrefab; // its copies are its siblings
    Ref<Slider> difficultySlider;
    Ref<UiText> difficultyLabel, statusLabel;
    Ref<GameObject> puzzlePanel; // behind a puzzle
    float closeDelay = 1;

    Sync<int> selectedDifficulty{this, 1, &PuzzleLauncherApp::OnSelectedDifficultyChanged};
    Sync<bool> puzzlePanelActive{this, &PuzzleLauncherApp::OnPuzzlePanelChanged};
    Sync<std::string> _status{this, "Puzzle_Status_SelectToLaunch",
                              &PuzzleLauncherApp::OnStatusChanged}; // packed

    Ref<ComputerApp> activeApp; // on the server
};
