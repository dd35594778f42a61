#include "game/menus/PlayerKickItem.h"

#include "engine/objects/GameObject.h"
#include "game/player/PlayerController.h"
#include "game/session/MyNetworkManager.h"

COMPONENT_CLASS(PlayerKickItem) {
    PRIVATE_FIELDS(name, kickButton);
    OPERATION(Kick);
}

void PlayerKickItem::Bind(PlayerController& player, bool canKick) {
    _player = player;
    _kickButton->SetActive(canKick);
    _name->text = player.DisplayName();
}

void PlayerKickItem::Kick() { MyNetworkManager::Instance()->ServerKick(_player.Get()); }
