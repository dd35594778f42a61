// An item that the shop sells: one file for each in "content/Shop Items". Saves, work orders and reports identify it
// by the file's name.
#pragma once

#include "engine/objects/References.h"
#include "engine/ui/canvas/Sprite.h"

struct ShopItemData {
    std::string name;                  // its file's
    std::string itemName, tagline;     // text keys, as are the next ones
    std::vector<std::string> features; // the items add their own lines: IShopDescribable
    std::string footnote;
    std::shared_ptr<Sprite> icon;
    int price = 0, shippingCents = 0; // for one
    Ref<GameObject> spawnPrefab;      // what is delivered
    int maxPurchases = 0;             // if positive, the number in stock
    bool resetDaily = true;           // the stock is refilled each night

    bool IsLimited() const { return maxPurchases > 0; }
    RECORD(ShopItemData);
};
