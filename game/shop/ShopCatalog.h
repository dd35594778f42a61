// One page of the shop: content/Shop Catalogs. Work orders open those that aren't there from the first day, and refer
// to them by their file names.
#pragma once

#include "game/player/items/ShopItemData.h"

struct ShopCatalog {
    std::string name;        // its file's
    std::string catalogName; // the key of a text
    bool unlockedFromStart = false;
    std::vector<std::shared_ptr<ShopItemData>> items;
    int minDailySales = 0, maxDailySales = 1; // how many goods are cheaper each day

    RECORD(ShopCatalog);
};
