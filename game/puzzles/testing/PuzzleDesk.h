// Somebody plays puzzles at a desk, over a slow connection, while the host watches:
//
//     PuzzleDesk desk;
//     desk.Open("LightsOut", 2);
//     desk.Click("Lamp 3");
//     CHECK(desk.IsSolved());
//     CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
#pragma once

#include "game/computer/testing/Desk.h"
#include "game/player/testing/TakePicture.h"
#include "game/puzzles/PuzzleApp.h"

class PuzzleDesk {
public:
    PuzzleDesk();

    PlayerCrew crew{1};
    PlayingMember &watcher = crew.Host(), &player;
    Desk desk{crew, "crew-screen"};

    void Open(const std::string& puzzle, int difficulty = 1); // replaces whatever is on the screen
    void Click(const std::string& element, Vector2 place = {0.5f, 0.5f}) { desk.Click(player, element, place); }
    bool IsSolved() { return App<PuzzleApp>(watcher).IsCompleted(); }

    template <class T>
    T& App(PlayingMember& member) {
        return *desk.On<T>(member);
    }
    // A visible element of the puzzle; null if there is none with this name.
    GameObject* Find(PlayingMember& member, const std::string& element);
    // Everything visible of the puzzle, as a text: which elements, where, in what colours, with what words.
    std::string Looks(PlayingMember& member);
};
