// How often this world has handed out each kind of puzzle, which makes the next one of that kind harder. It belongs
// to the server, and is saved with the world.
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

class ComputerApp;

struct PuzzleOccurrenceEntry {
    std::string puzzleId; // its app's class name
    int occurrences = 0;
    RECORD(PuzzleOccurrenceEntry);
};

struct PuzzleHistorySaveData {
    std::vector<PuzzleOccurrenceEntry> entries;
    RECORD(PuzzleHistorySaveData);
};

namespace PuzzleHistory {

// From 1 (easy) to 3. The first two count the puzzle, except in chill mode, where all are easy and none counts.
int NextDifficulty(const ComputerApp* puzzle);
int NextShopDifficulty(const ComputerApp* puzzle); // for a discount at the shop: never the hardest
int PeekDifficulty(const ComputerApp* puzzle);
int OccurrencesOf(const ComputerApp* puzzle);
int DifficultyForOccurrence(int priorOccurrences);
void Reset();

PuzzleHistorySaveData GetSaveData();
void LoadSaveData(const PuzzleHistorySaveData* data); // null: an empty history
}
