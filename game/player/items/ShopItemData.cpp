#include "game/player/items/ShopItemData.h"

#include "engine/objects/GameObject.h"

DESCRIBE_RECORD(ShopItemData, name, itemName, tagline, features, footnote, icon, price, shippingCents,
                spawnPrefab, maxPurchases, resetDaily)
