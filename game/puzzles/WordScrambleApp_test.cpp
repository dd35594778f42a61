// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/WordScrambleApp.h"

#include "engine/math/Random.h"
#include "engine/ui/canvas/UiText.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <doctest/doctest.h>

#include <algorithm>

namespace {
std::string Read(PuzzleDesk& desk, const std::string& row) {
    std::string letters;
    for (int i = 0; GameObject* tile = desk.Find(desk.player, row + " " + std::to_string(i)); ++i)
        letters += tile->GetInChildren<UiText>(true)->text->c_str();
    return letters;
}
std::string Sorted(std::string letters) {
    std::ranges::sort(letters);
    return letters;
}
}

TEST_CASE("a word's letters are always shown in a different order") {
    Random random(3);
    for (const char* word : {"ARC", "GAUGE", "TURBINE"})
        for (int i = 0; i < 300; ++i) {
            std::string letters = WordScrambleApp::Scramble(word, random);
            CHECK(letters != word);
            CHECK(Sorted(letters) == Sorted(word));
        }
    CHECK(WordScrambleApp::Scramble("OOO", random) == "OOO");
}

TEST_CASE("words can be completed with clicks and keys") {
    PuzzleDesk desk;
    desk.Open("WordScramble", 1);
    TakePicture(desk.crew, desk.player, "word-1");
    std::string letters = Read(desk, "Letter");
    REQUIRE(letters.size() == 3);
    desk.Click("Letter 1");
    CHECK(Read(desk, "Slot") == letters.substr(1, 1));
    CHECK(Read(desk, "Letter").size() == 2);
    desk.crew.Run(0.6);
    CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    desk.Click("Slot 0");
    CHECK(Read(desk, "Letter") == letters);

    std::vector<int> order{0, 1, 2};
    do {
        for (int tile : order) desk.Click("Letter " + std::to_string(tile));
        desk.crew.Run(0.6);
        if (!desk.IsSolved()) CHECK(Read(desk, "Letter") == letters); // a wrong word fell apart
    } while (!desk.IsSolved() && std::ranges::next_permutation(order).found);
    CHECK(desk.IsSolved());
    CHECK(Read(desk, "Slot").size() == 3);

    desk.Open("WordScramble", 3);
    letters = Read(desk, "Letter");
    // On a keyboard without Latin letters, except for one key, which types an A.
    desk.player.Do([] {
        for (auto& device : Input::Current().Devices())
            for (Key key = Key::A; device->layout.Is("Keyboard") && key <= Key::Z; key = Key(int(key) + 1))
                device->SetLabel(key, key == Key::Q ? "A" : "Ф");
    });
    auto type = [&](char letter) {
        desk.player.Tap(letter == 'a' ? Key::Q : Key(int(Key::A) + letter - 'a'));
        desk.crew.Run(0.1);
    };
    type(char(letters[0] - 'A' + 'a'));
    CHECK(Read(desk, "Slot") == letters.substr(0, 1));
    desk.player.Tap(Key::Backspace);
    desk.crew.Run(0.1);
    CHECK(Read(desk, "Slot").empty());
    for (const char* word : {"battery", "furnace", "voltage", "machine", "circuit", "bellows", "gearbox",
                             "exhaust", "conduit"}) {
        std::string capitals = word;
        for (char& letter : capitals) letter = char(letter - 'a' + 'A');
        if (Sorted(capitals) != Sorted(letters)) continue;
        for (const char* letter = word; *letter; ++letter) {
            if (letter == word + 5) TakePicture(desk.crew, desk.player, "word-3");
            type(*letter);
        }
    }
    desk.crew.Run(0.7);
    CHECK(desk.IsSolved());
    CHECK(desk.desk.Station(desk.player).IsOccupied()); // E was used as a letter
    CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
}
