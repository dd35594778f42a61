#include "game/player/Player.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(Player) {}

void Player::ServerTeleport(Vector3 position, Quaternion rotation) {
    NOT_BUILT("the player's body and its movement");
    transform.SetPose(position, rotation);
}
