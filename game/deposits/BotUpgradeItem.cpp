#include "game/deposits/BotUpgradeItem.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/player/items/HeldItem.h"

COMPONENT_CLASS(BotUpgradeItem) { FIELDS(levels, effectColor); }

void BotUpgradeItem::Awake() {
    if (!gameObject.Get<HeldItem>()) LogError("[BotUpgradeItem] '{}' isn't on a HeldItem", gameObject.name);
}
