/*
 * Runs a game of guessing a secret row of digits within a limited number of tries. Typing fills
 * the local grid and sends each cell to the server; the last digit of a row also submits it. The
 * server rates the row against the secret, then solves the puzzle, moves to the next row, or shows
 * failure and deals again after a delay. Grid cells hold the digit plus one, so that 0 can mean
 * empty, while the secret holds plain digits.
 */
#include "game/puzzles/NumberCodeApp.h"

#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/puzzles/BoardCells.h"

#include <algorithm>

DESCRIBE_RECORD(NumberCodeApp::ScoreLook, color, sign)
COMPONENT_CLASS(NumberCodeTileUI) { FIELDS(backgroundImage, signImage, digitText); }
COMPONENT_CLASS(NumberCodeApp) {
    FIELDS(tilePrefab, numberButtonPrefab, failPanel, looks, activeRowColor, failResetDelay);
    COMMAND(CmdSetCell, AnyClient);
    COMMAND(CmdSubmitGuess, AnyClient);
    OPERATION(OnDeletePressed);
}

void NumberCodeTileUI::Show(const std::string& digit, Color color, const std::shared_ptr<Sprite>& sign) {
    digitText->text = digit;
    backgroundImage->color = color;
    signImage->sprite = sign;
    signImage->gameObject.SetActive(sign != nullptr);
}

// On the server

void NumberCodeApp::ApplyDifficulty() {
    codeLength = DifficultyLerp(3, 6);
    maxGuesses = DifficultyLerp(5, 8);
}

void NumberCodeApp::Deal() {
    // Otherwise a new deal still waiting from a failed board would replace this one.
    _dealAgain.Stop();
    _secret.clear();
    // Digits are drawn separately, so one can appear more than once.
    for (int i = 0; i < codeLength; ++i) _secret.push_back(uint8_t(Dice().Int(0, 10)));
    syncedCurrentRow = 0;
    syncedFailed = false;
    syncedGrid = std::vector<uint8_t>(size_t(codeLength * maxGuesses));
    syncedResults = syncedGrid.Get();
}

void NumberCodeApp::CmdSetCell(Connection& sender, int index, uint8_t value) {
    // The check for negatives is needed, because -1 / codeLength rounds to 0 and would pass for
    // the first row. The highest value, 10, stands for the digit 9.
    if (!ServerTakesGuess(sender) || index < 0 || index / codeLength != syncedCurrentRow || value > 10)
        return;
    std::vector<uint8_t> grid = syncedGrid;
    grid[size_t(index)] = value;
    syncedGrid = grid;
}

std::vector<uint8_t> NumberCodeApp::Rate(const std::vector<uint8_t>& secret,
                                         const std::vector<uint8_t>& guess) {
    // Exact hits are taken out first, and only the digits left over can count for another place.
    // For secret 1 1 2 and guess 1 3 1, the first 1 is in the right place and leaves 1 and 2; the
    // 3 is absent, and the last 1 belongs elsewhere.
    std::vector<uint8_t> scores(secret.size(), Absent), rest;
    for (size_t i = 0; i < secret.size(); ++i)
        if (guess[i] == secret[i] + 1)
            scores[i] = RightPlace;
        else
            rest.push_back(secret[i]);
    for (size_t i = 0; i < secret.size(); ++i) {
        auto found = std::find(rest.begin(), rest.end(), guess[i] - 1);
        if (scores[i] == RightPlace || found == rest.end()) continue;
        scores[i] = OtherPlace;
        // Each secret digit can be claimed once, so guessing a digit too often doesn't score more
        // than the secret holds.
        rest.erase(found);
    }
    return scores;
}

void NumberCodeApp::CmdSubmitGuess(Connection& sender, int row) {
    // A submit for a row that is already over is dropped.
    if (!ServerTakesGuess(sender) || row != syncedCurrentRow) return;
    auto begin = syncedGrid->begin() + row * codeLength;
    std::vector<uint8_t> guess(begin, begin + codeLength), results = syncedResults;
    // A row with an empty cell isn't rated and doesn't use up a try.
    if (std::ranges::count(guess, 0)) return;
    std::vector<uint8_t> scores = Rate(_secret, guess);
    std::ranges::copy(scores, results.begin() + row * codeLength);
    syncedResults = results;
    if (std::ranges::count(scores, RightPlace) == codeLength) return Solve();
    if (row + 1 < maxGuesses) {
        syncedCurrentRow = row + 1;
        return;
    }
    syncedFailed = true;
    _dealAgain = StartRoutine(DealAgain());
}

Routine NumberCodeApp::DealAgain() {
    co_await Seconds{double(failResetDelay)};
    Deal();
    ServerShowBoard();
}

// The screen

void NumberCodeApp::Build() {
    localGrid = syncedGrid;
    // Keeps the row inside the grid, since it is used to index cells.
    localCurrentRow = Clamp(syncedCurrentRow, 0, maxGuesses - 1);
    tileUIs.clear();
    // The grid is laid on its side: one column for each guess, with its digits going down.
    BoardCells cells =
        BoardCells::Square(*tilePrefab->gameObject.Get<RectTransform>()->Parent(), maxGuesses, codeLength);
    for (int i = 0; i < int(localGrid.size()); ++i) {
        auto& tile = AddPiece(tilePrefab, i);
        // With 4 digits and 6 guesses, cell 9 is digit 1 of guess 2, so it goes to place 2 + 1 * 6
        // = 8.
        cells.Place(*tile.gameObject.Get<RectTransform>(), i / codeLength + i % codeLength * maxGuesses);
        tileUIs.emplace_back(tile);
    }
    for (int digit : {1, 2, 3, 4, 5, 6, 7, 8, 9, 0}) {
        auto& button = AddPiece(numberButtonPrefab, digit);
        button.gameObject.GetInChildren<UiText>(true)->text = std::to_string(digit);
        WhenClicked(button, [this, digit] { OnNumberPressed(digit); });
    }
    RefreshAllVisuals();
}

int NumberCodeApp::FindCursorCol() const {
    // The first empty cell of the row, or codeLength when the row is full.
    int column = 0;
    while (column < codeLength && localGrid.at(size_t(localCurrentRow * codeLength + column))) ++column;
    return column;
}

void NumberCodeApp::OnNumberPressed(int digit) {
    int column = FindCursorCol();
    if (!CanType() || column == codeLength) return;
    SetLocalCell(column, uint8_t(digit + 1));
    // SetLocalCell has sent the last digit by now. The submit must come after it, or the server
    // would find a gap in the row.
    if (column + 1 == codeLength) Send<&NumberCodeApp::CmdSubmitGuess>(localCurrentRow);
}

void NumberCodeApp::OnDeletePressed() {
    if (CanType() && FindCursorCol() > 0) SetLocalCell(FindCursorCol() - 1, 0);
}

void NumberCodeApp::SetLocalCell(int column, uint8_t value) {
    int index = localCurrentRow * codeLength + column;
    localGrid[size_t(index)] = value;
    RefreshAllVisuals();
    Send<&NumberCodeApp::CmdSetCell>(index, value);
}

// The seated player sees what they type at once, and earlier guesses as the server has them.
void NumberCodeApp::OnSyncedChanged() {
    if (!IsBuilt() || syncedGrid->size() != tileUIs.size()) return;
    // While the row is the same, the seated player's own typing is kept, as the server's copy may
    // lag behind it. Once the row changes, such as from the last back to 0 after a new deal, the
    // server's grid is taken whole.
    if (!IsLocalUser() || localCurrentRow != syncedCurrentRow) localGrid = syncedGrid;
    localCurrentRow = Clamp(syncedCurrentRow, 0, maxGuesses - 1);
    RefreshAllVisuals();
}

void NumberCodeApp::RefreshAllVisuals() {
    for (int i = 0; i < int(tileUIs.size()); ++i) {
        uint8_t digit = localGrid[size_t(i)], score = syncedResults->at(size_t(i));
        // A score of 0 means not rated yet, so only the row being typed is highlighted, and none
        // is after a failure or a win.
        bool isActive = !score && i / codeLength == localCurrentRow && !syncedFailed && !IsCompleted();
        const ScoreLook& look = looks.at(score);
        // A stored 1 is shown as 0, and a stored 0 as an empty tile.
        tileUIs[size_t(i)]->Show(digit ? std::to_string(digit - 1) : "",
                                 isActive ? activeRowColor : look.color, look.sign);
    }
    if (failPanel) failPanel->SetActive(syncedFailed);
}
