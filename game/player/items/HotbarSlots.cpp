#include "game/player/items/HotbarSlots.h"

#include "engine/base/OrderedMap.h"
#include "engine/objects/Peer.h"
#include "game/save/SavePart.h"
#include "game/session/SessionOrder.h"

#include <algorithm>

DESCRIBE_RECORD(HotbarSlotsEntry, steamId, slots)
DESCRIBE_RECORD(HotbarSlotsSaveData, version, players)

namespace {
PeerLocal<OrderedMap<uint64_t, int>> s_unlocked;
SessionHook s_reset(SessionStep::ServerReset, "HotbarSlots", &HotbarSlots::Reset);
std::optional<HotbarSlotsSaveData> CaptureSlots() { return HotbarSlots::GetSaveData(); }
SavePart s_slots(SaveMember::hotbarSlots, &CaptureSlots, &HotbarSlots::LoadSaveData);
}

namespace HotbarSlots {

int Get(uint64_t player) {
    const int* slots = s_unlocked->Find(player);
    return slots ? *slots : Default;
}

bool ServerAddSlot(uint64_t player) {
    int slots = Get(player);
    if (player == 0 || slots >= Most) return false;
    (*s_unlocked)[player] = slots + 1;
    return true;
}

void Reset() { s_unlocked->Clear(); }

HotbarSlotsSaveData GetSaveData() {
    HotbarSlotsSaveData data;
    for (auto& [player, slots] : *s_unlocked) data.players.push_back({player, slots});
    return data;
}

void LoadSaveData(const HotbarSlotsSaveData* data) {
    Reset();
    if (!data) return;
    for (const HotbarSlotsEntry& entry : data->players)
        if (entry.steamId != 0) (*s_unlocked)[entry.steamId] = std::clamp(entry.slots, Default, Most);
}
}
