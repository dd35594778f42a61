#include "game/shop/ShopCatalog.h"

DESCRIBE_RECORD(ShopCatalog, name, catalogName, unlockedFromStart, items, minDailySales, maxDailySales)
