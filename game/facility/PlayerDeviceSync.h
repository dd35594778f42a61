// A player's actions on the facility's devices. The player's own peer sends its requests to the server here; the
// other peers see the badge fly.
#pragma once

#include "engine/net/NetworkComponent.h"

class BadgeReader;
class IdBadge;
class Lever;
class PushButton;

class PlayerDeviceSync : public NetworkComponent {
    COMPONENT(PlayerDeviceSync, NetworkComponent);

public:
    // On the player's own peer.
    void RequestBadgeInsert(BadgeReader& reader);
    void RequestBadgeRetrieve(BadgeReader& reader);
    void RequestButtonPress(PushButton& button);
    void RequestLeverPull(Lever& lever);
    void RequestSleepInBed(); // in their own bed

    void ServerEvictBadge(BadgeReader& reader); // an earlier press took the slot

private:
    void CmdBadgeInsert(Ref<BadgeReader> reader, double requestTime);
    void CmdBadgeRetrieve(Ref<BadgeReader> reader);
    void CmdButtonPress(Ref<PushButton> button);
    void CmdLeverPull(Ref<Lever> lever);
    void CmdRequestSleepInBed();

    void RpcBadgeInsert(Ref<BadgeReader> reader);
    void RpcBadgeRetrieve();
    void RpcEvictBadge(Ref<BadgeReader> reader);
    void TargetRejectBadgeInsert(Connection& client, Ref<BadgeReader> reader);

    void TakeBadgeBack(BadgeReader* reader);
    IdBadge* Badge() const;
};
