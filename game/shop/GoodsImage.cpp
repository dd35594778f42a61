#include "game/shop/GoodsImage.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Texture.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/player/items/ShopItemData.h"
#include "game/shop/GoodsStudio.h"

COMPONENT_CLASS(GoodsImage) { FIELDS(picture, icon); }

void GoodsImage::Show(const ShopItemData* item) {
    picture->texture = nullptr;
    if (item && item->spawnPrefab) picture->texture = GoodsStudio::PictureOf(*item->spawnPrefab);
    icon->sprite = item ? item->icon : nullptr;
    picture->SetEnabled(bool(picture->texture));
    icon->SetEnabled(icon->sprite && !picture->texture);
}
