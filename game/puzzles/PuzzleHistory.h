// How often this world has handed out each kind of puzzle, which makes the next one of that kind harder; the
// server's, and saved with the world.
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

class ComputerApp;

struct PuzzleOccurrenceEntry {
    std::string puzzleId; // the name of its app's class
    int occurrences = 0;
    RECORD(PuzzleOccurrenceEntry);
};

struct PuzzleHistorySaveData {
    std::vector<PuzzleOccurrenceEntry> entries;
    RECORD(PuzzleHistorySaveData);
};

namespace PuzzleHistory {

// From 1, easy, to 3. These two count the puzzle; but in chill mode all are easy, and none counts.
int NextDifficulty(const ComputerApp* puzzle);
int NextShopDifficulty(const ComputerApp* puzzle); // of one that makes shopping cheaper: never the hardest
int PeekDifficulty(const ComputerApp* puzzle);
int OccurrencesOf(const ComputerApp* puzzle);
int DifficultyForOccurrence(int priorOccurrences);
void Reset();

PuzzleHistorySaveData GetSaveData();
void LoadSaveData(const PuzzleHistorySaveData* data); // none: an empty history
}
