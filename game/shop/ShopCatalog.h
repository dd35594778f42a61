// One page of the shop: content/Shop Catalogs. Work orders open those that are not there from the first day, and
// know them by their files' names.
#pragma once

#include "game/player/items/ShopItemData.h"

struct ShopCatalog {
    std::string name;        // of its file
    std::string catalogName; // the key of a text
    bool unlockedFromStart = false;
    std::vector<std::shared_ptr<ShopItemData>> items;
    int minDailySales = 0, maxDailySales = 1; // how many goods are cheaper each day

    RECORD(ShopCatalog);
};
