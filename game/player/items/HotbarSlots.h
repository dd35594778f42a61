// How many pockets each player in this world can use.
#pragma once

#include "engine/data/Type.h"

#include <vector>

struct HotbarSlotsEntry {
    uint64_t steamId = 0;
    int slots = 0;
    RECORD(HotbarSlotsEntry);
};
struct HotbarSlotsSaveData {
    int version = 1;
    std::vector<HotbarSlotsEntry> players;
    RECORD(HotbarSlotsSaveData);
};

namespace HotbarSlots {
constexpr int Default = 2, Most = 4;

int Get(uint64_t player);
bool ServerAddSlot(uint64_t player); // false if there are no more to unlock, or the player is unknown
void Reset();

HotbarSlotsSaveData GetSaveData();
void LoadSaveData(const HotbarSlotsSaveData* data);
}
