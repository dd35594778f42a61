// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/NumberCodeApp.h"

#include "engine/ui/canvas/UiImage.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

using Digits = std::vector<uint8_t>;

TEST_CASE("each digit of a code counts once") {
    struct Case {
        Digits secret, guess; // guesses contain digits + 1
        Digits scores;
    };
    constexpr uint8_t Right = NumberCodeApp::RightPlace, Other = NumberCodeApp::OtherPlace,
                      Absent = NumberCodeApp::Absent;
    // The fourth case shows both rules: the guess is 6, 5, 5, 5 against 5, 6, 5, 7. The third
    // column matches first, the 6 and the 5 of the second column then use up a 6 and a 5 left
    // elsewhere, and the last 5 finds none.
    for (const Case& each : {Case{{4, 4, 7}, {5, 8, 5}, {Right, Other, Other}},
                             {{1, 2, 3}, {2, 2, 2}, {Right, Absent, Absent}},
                             {{0, 9, 9, 0}, {1, 10, 10, 1}, {Right, Right, Right, Right}},
                             {{5, 6, 5, 7}, {7, 6, 6, 6}, {Other, Other, Right, Absent}},
                             {{1, 2}, {4, 5}, {Absent, Absent}}})
        CHECK(NumberCodeApp::Rate(each.secret, each.guess) == each.scores);
}

namespace {
// The signs on a column.
Digits ReadScores(PuzzleDesk& desk, int guess, int length) {
    Digits scores;
    for (int i = 0; i < length; ++i) {
        // Tiles are numbered guess by guess: with three digits, guess 2 has tiles 6 to 8.
        GameObject* tile = desk.Find(desk.player, "Digit " + std::to_string(guess * length + i));
        const UiImage& sign = *tile->transform.FindChild("Sign")->gameObject.Get<UiImage>();
        // The position in this array is the score. A hidden sign gives 0 and a shown one 1 to 3. A
        // sprite with another ending adds nothing, so the list gets too short and the caller's
        // size check fails.
        const char* signs[] = {"", "check", "transfer", "close"};
        for (uint8_t score = 0; score < 4; ++score)
            if (sign.gameObject.IsActive() ? sign.sprite->name.ends_with(signs[score]) && score : !score)
                scores.push_back(score);
    }
    return scores;
}
}

TEST_CASE("a code can be found by following the signs") {
    PuzzleDesk desk;
    desk.Open("NumberCode", 1);
    const int length = 3, guesses = 5;
    // Forty tries are eight boards of five guesses. When guess returns to 0, the candidates start
    // over, since old scores say nothing about a new code.
    for (int tries = 0, guess = 0; tries < 40 && !desk.IsSolved(); ++tries, guess = (guess + 1) % guesses) {
        static std::vector<Digits> possible;
        if (guess == 0) {
            possible.clear();
            for (int code = 0; code < 1000; ++code)
                possible.push_back({uint8_t(code / 100), uint8_t(code / 10 % 10), uint8_t(code % 10)});
        }
        Digits code = possible[possible.size() / 2], typed;
        if (tries == 0) { // a typing mistake
            desk.Click("Key 9");
            desk.Click("Delete");
        }
        for (uint8_t digit : code) {
            desk.Click("Key " + std::to_string(digit));
            typed.push_back(uint8_t(digit + 1));
        }
        desk.crew.Run(0.6);
        if (tries == 1) TakePicture(desk.crew, desk.player, "code-guessing");
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
        Digits scores = ReadScores(desk, guess, length);
        REQUIRE(scores.size() == length);
        // Keeps the codes that would have earned the same scores. The real one is among them, so
        // the next pick from the middle finds a list that isn't empty.
        std::erase_if(possible,
                      [&](const Digits& each) { return NumberCodeApp::Rate(each, typed) != scores; });
        if (guess + 1 == guesses && !desk.IsSolved()) {
            TakePicture(desk.crew, desk.player, "code-failed");
            // Outlasts the header's default reset delay of one second. The first column then reads
            // as three zeros, for unscored.
            desk.crew.Run(1.5); // a new code
            CHECK(ReadScores(desk, 0, length) == Digits(length));
        }
    }
    CHECK(desk.IsSolved());
    TakePicture(desk.crew, desk.player, "code-solved");
    desk.Open("NumberCode", 3);
    CHECK(desk.Find(desk.player, "Digit 47"));
    CHECK_FALSE(desk.Find(desk.player, "Digit 48"));
    TakePicture(desk.crew, desk.player, "code-3");
}
