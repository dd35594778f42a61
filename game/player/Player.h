// A crew member in the world, owned by the client that plays it.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"

class Player : public NetworkComponent {
    COMPONENT(Player, NetworkComponent);

public:
    void SetPlayerControllerNetId(uint32_t netId) { _playerControllerNetId = netId; }
    void ServerTeleport(Vector3 position, Quaternion rotation);

private:
    Sync<uint32_t> _playerControllerNetId{this};
};
