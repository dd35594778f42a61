/*
 * Notes on the server who last picked the ball up, tracks the holder's aim while it is held, and
 * adds a push along that aim to the drop velocity.
 */
#include "game/arcade/prizes/Basketball.h"

#include "engine/net/NetworkServer.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(Basketball) { FIELDS(throwForce, upwardBias); }

void Basketball::OnPickUp() {
    const Player* player = NetworkServer::IsActive() && holder ? holder->GetPlayer() : nullptr;
    if (player && player->playerController) _lastThrowerSteamId = player->playerController->steamId;
}

ItemPose Basketball::ComputeHold(const HoldContext& context) {
    lastAimDirection = context.aimDirection;
    return Super::ComputeHold(context);
}

Vector3 Basketball::ModifyDropVelocity(Vector3 velocity) const {
    // Normalizing after the bias keeps the push at throwForce: a level aim rises about 11 degrees
    // with a bias of 0.2, without gaining speed.
    return velocity + (lastAimDirection + Vector3::Up() * upwardBias).Normalized() * throwForce;
}
