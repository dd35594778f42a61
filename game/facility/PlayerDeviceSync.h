// What a player does to the facility's devices. The own peer asks the server here; the other peers see the badge
// fly.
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
    void RequestSleepInBed(); // the own one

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
