// A good that the shop sells: one file for each in "content/Shop Items". Saves, work orders and reports know it by
// the file's name.
#pragma once

#include "engine/objects/References.h"
#include "engine/ui/canvas/Sprite.h"

struct ShopItemData {
    std::string name;                  // of its file
    std::string itemName, tagline;     // the keys of texts, as are the next two
    std::vector<std::string> features; // the goods add lines of their own: IShopDescribable
    std::string footnote;
    std::shared_ptr<Sprite> icon;
    int price = 0, shippingCents = 0; // of one
    Ref<GameObject> spawnPrefab;      // what is delivered
    int maxPurchases = 0;             // above 0: no more than so many are in stock
    bool resetDaily = true;           // the stock is filled up each night

    bool IsLimited() const { return maxPurchases > 0; }
    RECORD(ShopItemData);
};
