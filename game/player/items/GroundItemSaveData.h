// Items and hats in saved worlds: where they are, or who has them.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Quaternion.h"

#include <string>
#include <vector>

struct ItemEntry {
    uint32_t assetId = 0;
    uint64_t sceneId = 0; // 0: created at run time
    Vector3 position;     // a player's items are at their owner's feet until the player joins
    Quaternion rotation;
    uint64_t wornBySteamId = 0, pocketedBySteamId = 0;
    int pocketSlot = 0; // -1: put away at a station
    bool pocketHeld = false;
    uint64_t leftBySteamId = 0; // free since this player left
    std::vector<std::string> keys, values; // the item's own data
    RECORD(ItemEntry);
};

struct GroundItemSaveData {
    std::vector<ItemEntry> items;
    RECORD(GroundItemSaveData);
};
