#include "game/puzzles/PuzzleHistory.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/puzzles/PuzzleApp.h"

#include <doctest/doctest.h>

TEST_CASE("puzzles of a kind get harder, even after loading a save, but never too hard for a shop") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto load = [](const char* path) { return Assets::LoadTemplate(path)->Get<ComputerApp>(); };
    const ComputerApp *lamps = load("Prefabs/Puzzles/LightsOut"), *other = load("Prefabs/Shop/CoatShop");
    for (int difficulty : {1, 1, 2}) CHECK(PuzzleHistory::NextDifficulty(lamps) == difficulty);
    CHECK(PuzzleHistory::PeekDifficulty(other) == 1);

    PuzzleHistorySaveData saved = PuzzleHistory::GetSaveData();
    saved.entries.push_back({"", 9});
    PuzzleHistory::Reset();
    CHECK(PuzzleHistory::PeekDifficulty(lamps) == 1);
    PuzzleHistory::LoadSaveData(&saved);
    CHECK(PuzzleHistory::GetSaveData().entries.size() == 1);

    for (int difficulty : {2, 2, 2}) CHECK(PuzzleHistory::NextShopDifficulty(lamps) == difficulty);
    CHECK(PuzzleHistory::PeekDifficulty(lamps) == 3);
    CHECK(PuzzleHistory::OccurrencesOf(lamps) == 6);
}
