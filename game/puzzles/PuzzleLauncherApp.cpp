#include "game/puzzles/PuzzleLauncherApp.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/Slider.h"
#include "game/computer/ComputerStation.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

DESCRIBE_RECORD(PuzzleEntry, name, prefab)
COMPONENT_CLASS(PuzzleLauncherApp) {
    FIELDS(puzzles, buttonPrefab, difficultySlider, difficultyLabel, statusLabel, puzzlePanel, closeDelay);
    COMMAND(CmdSetSelectedDifficulty, AnyClient);
    COMMAND(CmdSpawnPuzzle, AnyClient);
}

// On the server

void PuzzleLauncherApp::CmdSetSelectedDifficulty(Connection& sender, int difficulty) {
    if (IsSenderTheOccupant(sender)) selectedDifficulty = Clamp(difficulty, 1, 3);
}

void PuzzleLauncherApp::CmdSpawnPuzzle(Connection& sender, int index, int difficulty) {
    if (!IsSenderTheOccupant(sender) || activeApp || index < 0 || index >= int(puzzles.size())) return;
    const PuzzleEntry& entry = puzzles[size_t(index)];
    activeApp = OwnerStation()->SpawnApp(
        entry.prefab.Get(), difficulty, [this, name = entry.name] { ServerPuzzleSolved(name); },
        [this] {
            _status = "Puzzle_Status_SelectToLaunch";
            ServerClosePuzzle();
        });
    if (!activeApp) return;
    _status = LocalizedSyncedString::Pack(
        "Puzzle_Status_Launched", {LocalizedSyncedString::KeyArg(entry.name), activeApp->Difficulty()});
    puzzlePanelActive = true;
}

void PuzzleLauncherApp::ServerPuzzleSolved(const std::string& name) {
    _status = LocalizedSyncedString::Pack("Puzzle_Status_Completed", {LocalizedSyncedString::KeyArg(name)});
    CallLater(gameObject, closeDelay, [this] { ServerClosePuzzle(); });
}

void PuzzleLauncherApp::ServerClosePuzzle() {
    OwnerStation()->CloseApp(activeApp.Get());
    activeApp = nullptr;
    puzzlePanelActive = false;
}

// The screen

void PuzzleLauncherApp::OnClientStart() {
    difficultySlider->SetRange(1, 3, true);
    difficultySlider->changed.Add(this, [this](float value) { OnDifficultyChanged(value); });
    for (int i = 0; i < int(puzzles.size()); ++i) {
        if (!puzzles[size_t(i)].prefab) continue;
        Button& button = Instantiate(*buttonPrefab, buttonPrefab->transform.Parent());
        button.gameObject.name = puzzles[size_t(i)].name;
        button.gameObject.SetActive(true);
        button.gameObject.GetInChildren<LocalizedText>(true)->SetKey(puzzles[size_t(i)].name);
        WhenClicked(button, [this, i] { OnPuzzleButtonClicked(i); });
    }
    OnSelectedDifficultyChanged();
    OnPuzzlePanelChanged();
    OnStatusChanged();
    Super::OnClientStart();
}

void PuzzleLauncherApp::OnLanguageChanged() {
    OnSelectedDifficultyChanged();
    OnStatusChanged();
}

void PuzzleLauncherApp::OnDifficultyChanged(float value) {
    if (!IsLocalUser()) return;
    selectedDifficulty = RoundToInt(value);
    OnSelectedDifficultyChanged();
    Send<&PuzzleLauncherApp::CmdSetSelectedDifficulty>(selectedDifficulty.Get());
}

void PuzzleLauncherApp::OnPuzzleButtonClicked(int index) {
    if (puzzlePanelActive)
        statusLabel->text = LocalizationManager::Get("Puzzle_Status_AlreadyActive");
    else
        Send<&PuzzleLauncherApp::CmdSpawnPuzzle>(index, selectedDifficulty.Get());
}

void PuzzleLauncherApp::OnSelectedDifficultyChanged() {
    if (!IsLocalUser()) difficultySlider->SetValueSilently(float(selectedDifficulty));
    difficultyLabel->text = LocalizationManager::Get("Puzzle_Difficulty_Label", {selectedDifficulty.Get()});
}

void PuzzleLauncherApp::OnPuzzlePanelChanged() { puzzlePanel->SetActive(puzzlePanelActive); }

void PuzzleLauncherApp::OnStatusChanged() {
    statusLabel->text = LocalizedSyncedString::Localize(_status.Get());
}
