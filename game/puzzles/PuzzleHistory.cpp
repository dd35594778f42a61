#include "game/puzzles/PuzzleHistory.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/objects/Peer.h"
#include "game/computer/ComputerApp.h"
#include "game/daycycle/BreakManager.h"
#include "game/save/SavePart.h"
#include "game/session/SessionOrder.h"

#include <algorithm>

DESCRIBE_RECORD(PuzzleOccurrenceEntry, puzzleId, occurrences)
DESCRIBE_RECORD(PuzzleHistorySaveData, entries)

static PeerLocal<OrderedMap<std::string, int>> s_occurrences;
static SessionHook s_reset(SessionStep::ServerReset, "PuzzleHistory", &PuzzleHistory::Reset);

namespace PuzzleHistory {

int DifficultyForOccurrence(int priorOccurrences) {
    constexpr int Tier2StartsAtOccurrence = 2, Tier3StartsAtOccurrence = 5;
    return priorOccurrences < Tier2StartsAtOccurrence   ? 1
           : priorOccurrences < Tier3StartsAtOccurrence ? 2
                                                        : 3;
}

int OccurrencesOf(const ComputerApp* puzzle) {
    if (!puzzle) {
        LogError("[PuzzleHistory] null puzzle prefab");
        return 0;
    }
    const int* count = s_occurrences->Find(puzzle->GetClass().name);
    return count ? *count : 0;
}

int PeekDifficulty(const ComputerApp* puzzle) {
    return BreakManager::IsChill() ? 1 : DifficultyForOccurrence(OccurrencesOf(puzzle));
}

int NextDifficulty(const ComputerApp* puzzle) {
    int difficulty = PeekDifficulty(puzzle);
    if (puzzle && !BreakManager::IsChill()) ++(*s_occurrences)[puzzle->GetClass().name];
    return difficulty;
}

int NextShopDifficulty(const ComputerApp* puzzle) {
    constexpr int MaxShopDifficulty = 2;
    return std::min(NextDifficulty(puzzle), MaxShopDifficulty);
}

void Reset() { s_occurrences->Clear(); }

PuzzleHistorySaveData GetSaveData() {
    PuzzleHistorySaveData data;
    for (auto& [id, occurrences] : *s_occurrences) data.entries.push_back({id, occurrences});
    return data;
}

void LoadSaveData(const PuzzleHistorySaveData* data) {
    Reset();
    if (!data) return;
    for (const PuzzleOccurrenceEntry& entry : data->entries)
        if (!entry.puzzleId.empty()) (*s_occurrences)[entry.puzzleId] = entry.occurrences;
}
}

static std::optional<PuzzleHistorySaveData> CaptureHistory() { return PuzzleHistory::GetSaveData(); }
static void RestoreHistory(const PuzzleHistorySaveData* data) {
    if (data) PuzzleHistory::LoadSaveData(data);
}
static SavePart s_history(SaveMember::puzzleHistory, &CaptureHistory, &RestoreHistory);
