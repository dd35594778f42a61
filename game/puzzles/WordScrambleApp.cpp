#include "game/puzzles/WordScrambleApp.h"

#include "engine/input/Input.h"
#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ScreenMotion.h"
#include "game/puzzles/BoardCells.h"

#include <algorithm>

COMPONENT_CLASS(WordScrambleTileUI) { FIELDS(face, letterText); }
COMPONENT_CLASS(WordScrambleApp) {
    FIELDS(words, letterTilePrefab, answerTilePrefab, answerContainer);
    COMMAND(CmdPlaceLetter, AnyClient);
    COMMAND(CmdRemoveLetter, AnyClient);
}

void WordScrambleTileUI::SetLetter(char letter) {
    face->SetActive(letter != 0);
    letterText->text = std::string(letter != 0, letter);
}

// On the server

void WordScrambleApp::ApplyDifficulty() { wordLength = DifficultyLerp(3, 7); }

void WordScrambleApp::Deal() {
    Random& random = Dice();
    std::vector<std::string> fitting;
    std::ranges::copy_if(words, std::back_inserter(fitting),
                         [this](const std::string& word) { return int(word.size()) == wordLength; });
    const std::vector<std::string>& all = fitting.empty() ? words : fitting;
    syncedTarget = all.at(size_t(random.Int(0, int(all.size()))));
    syncedScrambled = Scramble(syncedTarget, random);
    syncedAnswer = Answer(syncedTarget->size());
}

std::string WordScrambleApp::Scramble(const std::string& word, Random& random) {
    std::string letters = word;
    for (int tries = 0; tries <= 100 && letters == word; ++tries) Shuffle(letters, random);
    return letters;
}

// Into the first free slot. If that was the last one, a wrong word falls apart.
WordScrambleApp::Outcome WordScrambleApp::Place(Answer& answer, int tile) const {
    auto slot = std::ranges::find(answer, 0);
    if (slot == answer.end() || tile < 0 || tile >= int(answer.size()) ||
        std::ranges::count(answer, tile + 1))
        return Outcome::Open;
    *slot = uint8_t(tile + 1);
    if (std::ranges::count(answer, 0)) return Outcome::Open;
    for (size_t i = 0; i < answer.size(); ++i)
        if (syncedScrambled->at(answer.at(i) - 1u) != syncedTarget->at(i)) {
            std::ranges::fill(answer, 0);
            return Outcome::Wrong;
        }
    return Outcome::Right;
}

void WordScrambleApp::CmdPlaceLetter(Connection& sender, int tile) {
    if (!ServerAccepts(sender)) return;
    Answer answer = syncedAnswer;
    Outcome outcome = Place(answer, tile);
    syncedAnswer = answer;
    if (outcome == Outcome::Right) Solve();
}

void WordScrambleApp::CmdRemoveLetter(Connection& sender, int slot) {
    Answer answer = syncedAnswer;
    if (!ServerAccepts(sender) || slot < 0 || slot >= int(answer.size())) return;
    answer[size_t(slot)] = 0;
    syncedAnswer = answer;
}

// The screen

void WordScrambleApp::Build() {
    int count = int(syncedTarget->size());
    auto makeRow = [&](const Ref<WordScrambleTileUI>& original, std::vector<Ref<WordScrambleTileUI>>& row,
                       void (WordScrambleApp::*click)(int)) {
        row.clear();
        BoardCells cells = BoardCells::Square(*original->gameObject.Get<RectTransform>()->Parent(), count, 1);
        for (int i = 0; i < count; ++i) {
            auto& tile = AddPiece(original, i);
            cells.Place(*tile.gameObject.Get<RectTransform>(), i);
            WhenClicked(tile.gameObject.Get<Button>(), [this, i, click] { (this->*click)(i); });
            row.emplace_back(tile);
        }
    };
    makeRow(letterTilePrefab, scrambledTiles, &WordScrambleApp::OnTileClicked);
    makeRow(answerTilePrefab, answerTiles, &WordScrambleApp::OnSlotClicked);
    Show(syncedAnswer);
}

void WordScrambleApp::Show(const Answer& answer) {
    localAnswer = answer;
    for (size_t i = 0; i < answerTiles.size(); ++i) {
        bool isUsed = std::ranges::count(answer, int(i) + 1);
        scrambledTiles[i]->SetLetter(isUsed ? char(0) : syncedScrambled->at(i));
        answerTiles[i]->SetLetter(answer.at(i) ? syncedScrambled->at(answer.at(i) - 1u) : char(0));
    }
}

void WordScrambleApp::OnTileClicked(int tile) {
    if (!CanMove() || !std::ranges::count(localAnswer, 0)) return; // the word is already complete
    Answer answer = localAnswer;
    Outcome outcome = Place(answer, tile);
    if (answer == localAnswer) return;
    Show(answer);
    Send<&WordScrambleApp::CmdPlaceLetter>(tile);
    if (outcome == Outcome::Right) ShowSuccess(true);
    if (outcome != Outcome::Wrong) return;
    PlayAppSound(failSound);
    ScreenMotion::Pulse(*answerContainer, 0.9f);
}

void WordScrambleApp::OnSlotClicked(int slot) {
    if (!CanMove() || !localAnswer.at(size_t(slot)) || !std::ranges::count(localAnswer, 0)) return;
    Answer answer = localAnswer;
    answer[size_t(slot)] = 0;
    Show(answer);
    Send<&WordScrambleApp::CmdRemoveLetter>(slot);
}

// The seated player has seen each move already.
void WordScrambleApp::OnSyncedAnswerChanged() {
    if (IsBuilt() && !IsLocalUser() && syncedAnswer->size() == answerTiles.size()) Show(syncedAnswer);
}

// The keyboard

bool WordScrambleApp::ClaimsKey(Key key) const {
    return IsBuilt() && !IsCompleted() && ((key >= Key::A && key <= Key::Z) || key == Key::Backspace);
}

void WordScrambleApp::OnLocalUserChanged(bool active) {
    Super::OnLocalUserChanged(active);
    _typed.clear();
    Input::Current().buttonPressed.Remove(this);
    if (active)
        Input::Current().buttonPressed.Add(this,
                                           [this](const InputControl& key) { _typed += key.LatinLetter(); });
}

void WordScrambleApp::OnStationInput(const StationInput&) {
    std::string typed = std::exchange(_typed, {});
    if (Input::Current().WasPressed(Key::Backspace)) {
        auto last =
            std::find_if(localAnswer.rbegin(), localAnswer.rend(), [](uint8_t tile) { return tile != 0; });
        if (last != localAnswer.rend()) OnSlotClicked(int(localAnswer.rend() - last) - 1);
        return;
    }
    for (char letter : typed) {
        for (int tile = 0; tile < int(localAnswer.size()); ++tile) {
            if (syncedScrambled->at(size_t(tile)) != letter || std::ranges::count(localAnswer, tile + 1))
                continue;
            OnTileClicked(tile);
            break;
        }
    }
}
