#include "game/notices/TipsHistory.h"

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/objects/Peer.h"
#include "game/save/SavePart.h"
#include "game/save/SaveSlots.h"
#include "game/session/SessionOrder.h"
#include "game/words/LocalizationManager.h"

DESCRIBE_RECORD(TipsSeenEntry, steamId, seen)
DESCRIBE_RECORD(TipsSaveData, players)

namespace {
// Keys come from clients, and are saved with the world. "Tip_Bucket#2" is for a tip's second time.
constexpr size_t LongestKey = 64, MostKeys = 1000;
PeerLocal<OrderedSet<std::string>> s_hints;

bool IsTip(const std::string& key) {
    return s_hints->Contains(key) ||
           (key.starts_with("Tip_") && LocalizationManager::Has(key.substr(0, key.find('#'))));
}

struct History {
    OrderedMap<uint64_t, OrderedSet<std::string>> seen;
    bool ready = false;
};
PeerLocal<History> s_history;
PeerLocal<Event<>> s_replaced;

void Begin() { TipsHistory::Reset(!SaveSlots::Current().startNewGame); }
SessionHook s_begin(SessionStep::ServerBegin, "TipsHistory", &Begin);

std::optional<TipsSaveData> Capture() { return TipsHistory::GetSaveData(); }
SavePart s_save(SaveMember::tips, &Capture, &TipsHistory::LoadSaveData);
}

namespace TipsHistory {

void AddHint(const std::string& key) { s_hints->Add(key); }

void Reset(bool loadingSave) {
    s_history->seen.Clear();
    s_history->ready = !loadingSave;
    Replaced().Raise();
}

bool Ready() { return s_history->ready; }
Event<>& Replaced() { return *s_replaced; }

std::vector<std::string> SeenBy(uint64_t player) {
    std::vector<std::string> keys;
    if (const OrderedSet<std::string>* seen = s_history->seen.Find(player))
        for (const std::string& key : *seen) keys.push_back(key);
    return keys;
}

bool MarkSeen(uint64_t player, const std::string& key) {
    if (player == 0 || key.size() > LongestKey || !IsTip(key)) return false;
    OrderedSet<std::string>& seen = s_history->seen[player];
    return seen.Size() < MostKeys && seen.Add(key);
}

void Clear(uint64_t player) { s_history->seen.Erase(player); }

TipsSaveData GetSaveData() {
    TipsSaveData data;
    for (auto& [player, seen] : s_history->seen) data.players.push_back({player, SeenBy(player)});
    return data;
}

void LoadSaveData(const TipsSaveData* data) {
    s_history->seen.Clear();
    for (const TipsSeenEntry& entry : data ? data->players : std::vector<TipsSeenEntry>()) {
        if (entry.steamId == 0) continue;
        Clear(entry.steamId);
        for (const std::string& key : entry.seen) MarkSeen(entry.steamId, key);
    }
    s_history->ready = true;
    Replaced().Raise();
}
}
