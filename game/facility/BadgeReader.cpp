#include "game/facility/BadgeReader.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/player/Player.h"
#include "game/session/GameManager.h"

COMPONENT_CLASS(BadgeReader) {}

Player* BadgeReader::SignedInPlayer() const {
    NetworkIdentity* identity = GameManager::GetIdentityFromNetId(_signedInPlayerNetId);
    return identity ? identity->gameObject.Get<Player>() : nullptr;
}

void BadgeReader::Update() {
    // Who leaves takes the badge along.
    if (IsServer() && HasBadgeAuthoritative() && !SignedInPlayer()) ServerRemoveBadge(true);
}

void BadgeReader::ServerInsertBadge(Player& player, double /*requestTime*/) {
    SERVER_ONLY();
    NOT_BUILT("badges that players put into readers");
    _signedInPlayerNetId = player.NetId();
}

void BadgeReader::ServerRemoveBadge(bool /*playSound*/) {
    SERVER_ONLY();
    _clearMessage.Stop();
    _tempMessage = "";
    _tempResult = BadgeAccessResult::None;
    _signedInPlayerNetId = 0;
}

void BadgeReader::ServerShowTemporaryMessage(std::string message, float duration, BadgeAccessResult result) {
    SERVER_ONLY();
    _clearMessage.Stop();
    _tempResult = result;
    _tempMessage = std::move(message);
    if (duration > 0) _clearMessage = StartRoutine(ClearMessage(duration));
}

Routine BadgeReader::ClearMessage(float delay) {
    co_await Seconds{double(delay)};
    _tempMessage = "";
    _tempResult = BadgeAccessResult::None;
}

void BadgeReader::UpdateDisplay() {
    OnDisplayStateChanged.Raise(!_tempMessage->empty() || HasBadgeAuthoritative());
}
