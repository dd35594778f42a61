// A board of lamps: a press switches a lamp and its neighbours. Solved when all are lit, or all are dark.
#pragma once

#include "game/puzzles/LightsOutBoard.h"
#include "game/puzzles/PuzzleApp.h"

// One lamp, with its two looks.
class LightsOutTileUI : public Component {
    COMPONENT(LightsOutTileUI, Component);

public:
    void SetState(bool on, bool animate);

private:
    Ref<GameObject> onFace, offFace;
    float punchScale = 0.2f, punchDuration = 0.3f;
};

class LightsOutApp : public PuzzleApp {
    COMPONENT(LightsOutApp, PuzzleApp);

public:
    void ResetPuzzle(); // for a button's onClick: back to the board as it was dealt
    void CmdResetPuzzle(Connection& sender);
    void CmdToggle(Connection& sender, int index);

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;
    void OnLanguageChanged() override { OnMinMovesChanged(); }

private:
    void OnTileClicked(int index);
    void OnSyncedCellDataChanged();
    void OnMinMovesChanged();
    void RpcPlayClickSound(bool isOn);
    void Show(const LightsOutBoard& board);

    // Set by the template.
    Ref<LightsOutTileUI> tilePrefab;
    Ref<UiText> minMovesText;
    std::string minMovesFormatKey = "LightsOut_MinMoves_Format";
    Sound tileOnSound, tileOffSound;

    int gridWidth = 5, gridHeight = 5, scrambleMoves = 10;

    Sync<LightsOutBoard> syncedCellData{this, &LightsOutApp::OnSyncedCellDataChanged};
    Sync<LightsOutBoard> syncedInitialData{this}; // as it was dealt
    Sync<int> minMovesRequired{this, &LightsOutApp::OnMinMovesChanged};

    LightsOutBoard localCells; // as shown on this peer
    std::vector<Ref<LightsOutTileUI>> tileUIs;
};
