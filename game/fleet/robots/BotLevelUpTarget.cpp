/*
 * Lets a player use a held item on a robot, passing both the check and the request on to the
 * BotLevel found through its parents.
 */
#include "game/fleet/robots/BotLevelUpTarget.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(BotLevelUpTarget) {}

void BotLevelUpTarget::Awake() {
    Super::Awake();
    _level = gameObject.GetInParents<BotLevel>(true);
    if (!_level) LogError("[BotLevelUpTarget] '{}' has no BotLevel.", gameObject.name);
}

bool BotLevelUpTarget::CanInteract(PlayerItemHolder& holder) {
    return _level && _level->AcceptsLevelUpItem(holder.CurrentItem());
}

void BotLevelUpTarget::Interact(PlayerItemHolder& holder) {
    // The check also covers empty hands: AcceptsLevelUpItem refuses null, so CurrentItem can be
    // dereferenced here.
    if (CanInteract(holder)) _level->RequestLevelUp(*holder.CurrentItem());
}
