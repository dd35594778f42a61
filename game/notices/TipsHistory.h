// Which tips each player has seen in this world. The server keeps it, and each player's controller has their part.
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
Event<>& Replaced(); // by another world's, or by a saved one
std::vector<std::string> SeenBy(uint64_t player);
bool MarkSeen(uint64_t player, const std::string& key); // false if the player had already seen it
void Clear(uint64_t player);

TipsSaveData GetSaveData();
void LoadSaveData(const TipsSaveData* data); // null: an empty history
}
