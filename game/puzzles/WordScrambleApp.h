// A word with scrambled letters: clicking or typing a letter puts it into the first free slot, and clicking a slot
// takes it back. A wrong word falls apart.
#pragma once

#include "game/puzzles/PuzzleApp.h"

class WordScrambleTileUI : public Component {
    COMPONENT(WordScrambleTileUI, Component);

public:
    void SetLetter(char letter); // 0: none

private:
    Ref<GameObject> face; // the letter; under it is the empty slot
    Ref<UiText> letterText;
};

class WordScrambleApp : public PuzzleApp {
    COMPONENT(WordScrambleApp, PuzzleApp);

public:
    void CmdPlaceLetter(Connection& sender, int tile);
    void CmdRemoveLetter(Connection& sender, int slot);

    bool ClaimsKey(Key key) const override;
    void OnStationInput(const StationInput& input) override;

    // The letters in a different order, if there is one.
    static std::string Scramble(const std::string& word, Random& random);

protected:
    void ApplyDifficulty() override;
    void OnLocalUserChanged(bool active) override;
    void Deal() override;
    void Build() override;

private:
    using Answer = std::vector<uint8_t>; // the tile in each slot + 1, or 0
    enum class Outcome { Open, Right, Wrong };
    Outcome Place(Answer& answer, int tile) const;

    void OnTileClicked(int tile);
    void OnSlotClicked(int slot);
    void OnSyncedAnswerChanged();
    void Show(const Answer& answer);

    // Set by the template.
    std::vector<std::string> words;
    Ref<WordScrambleTileUI> letterTilePrefab, answerTilePrefab;
    Ref<RectTransform> answerContainer;

    int wordLength = 3;

    Sync<std::string> syncedTarget{this}, syncedScrambled{this};
    Sync<Answer> syncedAnswer{this, &WordScrambleApp::OnSyncedAnswerChanged};

    Answer localAnswer; // as shown on this peer
    std::vector<Ref<WordScrambleTileUI>> scrambledTiles, answerTiles;
    std::string _typed; // since the last frame
};
