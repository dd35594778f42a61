#include "game/items/ItemIcons.h"

#include "engine/base/Log.h"
#include "game/items/HeldItem.h"

std::shared_ptr<Sprite> ItemIcons::For(const HeldItem* item) {
    std::shared_ptr<Sprite> icon = item ? item->GetIcon() : nullptr;
    if (item && !icon) NOT_BUILT("icons of what the shop sells");
    return icon;
}
