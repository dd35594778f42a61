// Which tips each player has seen in this world. The server keeps it, and each player's controller has his part.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/Event.h"

#include <string>
#include <vector>

struct TipsSeenEntry {
    uint64_t steamId = 0;
    std::vector<std::string> seen;
    RECORD(TipsSeenEntry);
};
struct TipsSaveData {
    std::vector<TipsSeenEntry> players;
    RECORD(TipsSaveData);
};

namespace TipsHistory {
void AddHint(const std::string& key); // that is remembered like a tip, though it has no text
void Reset(bool loadingSave);
bool Ready();        // whether this world's history is known
Event<>& Replaced(); // by that of another world, or a saved one
std::vector<std::string> SeenBy(uint64_t player);
bool MarkSeen(uint64_t player, const std::string& key); // false for a tip that the player had seen already
void Clear(uint64_t player);

TipsSaveData GetSaveData();
void LoadSaveData(const TipsSaveData* data); // none: an empty history
}
