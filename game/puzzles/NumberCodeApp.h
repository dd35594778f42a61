// A hidden number that players find by guessing. Each guess is a column of the board; when it is full, colours show
// which digits are right, which belong elsewhere, and which aren't in the code.
#pragma once

#include "game/puzzles/PuzzleApp.h"

class UiImage;
struct Sprite;

class NumberCodeTileUI : public Component {
    COMPONENT(NumberCodeTileUI, Component);

public:
    void Show(const std::string& digit, Color color, const std::shared_ptr<Sprite>& sign);

private:
    Ref<UiImage> backgroundImage, signImage;
    Ref<UiText> digitText;
};

class NumberCodeApp : public PuzzleApp {
    COMPONENT(NumberCodeApp, PuzzleApp);

public:
    // Cells of the board contain a digit + 1, or 0.
    void CmdSetCell(Connection& sender, int index, uint8_t value);
    void CmdSubmitGuess(Connection& sender, int row);
    void OnDeletePressed(); // for a button's onClick

    enum Score : uint8_t { Unscored, RightPlace, OtherPlace, Absent };
    // Each digit of the secret counts once: first for guesses in the right place, then from the left.
    static std::vector<uint8_t> Rate(const std::vector<uint8_t>& secret, const std::vector<uint8_t>& guess);

    struct ScoreLook {
        Color color;
        std::shared_ptr<Sprite> sign; // for players who can't tell the colours apart
        RECORD(ScoreLook);
    };

protected:
    void ApplyDifficulty() override;
    void Deal() override;
    void Build() override;

private:
    bool ServerTakesGuess(const Connection& sender) const { return ServerAccepts(sender) && !syncedFailed; }
    Routine DealAgain();

    void OnNumberPressed(int digit);
    void SetLocalCell(int column, uint8_t value);
    int FindCursorCol() const;
    bool CanType() const { return CanMove() && !syncedFailed; }
    void OnSyncedChanged();
    void RefreshAllVisuals();

    // Set by the template.
    Ref<NumberCodeTileUI> tilePrefab;
    Ref<Button> numberButtonPrefab;
    Ref<GameObject> failPanel;
    std::vector<ScoreLook> looks; // one for each score
    Color activeRowColor;
    float failResetDelay = 1;

    int codeLength = 4, maxGuesses = 5;

    Sync<std::vector<uint8_t>> syncedGrid{this, &NumberCodeApp::OnSyncedChanged}; // guess by guess
    Sync<std::vector<uint8_t>> syncedResults{this, &NumberCodeApp::OnSyncedChanged};
    Sync<int> syncedCurrentRow{this, &NumberCodeApp::OnSyncedChanged}; // the guess being typed
    Sync<bool> syncedFailed{this, &NumberCodeApp::OnSyncedChanged};

    std::vector<uint8_t> _secret; // only on the server
    RoutineHandle _dealAgain;

    std::vector<uint8_t> localGrid; // as shown on this peer
    int localCurrentRow = 0;
    std::vector<Ref<NumberCodeTileUI>> tileUIs;
};
