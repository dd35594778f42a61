// A spike that shores up the flesh around it. There are none yet; healing already spares those that will be.
#pragma once

#include "engine/net/NetworkComponent.h"

class TerrainSpike : public NetworkComponent {
    COMPONENT(TerrainSpike, NetworkComponent);

public:
    bool IsEmbedded() const { return false; }
    Vector4 ProtectSphere() const; // centre and radius in the world
    void ServerTickAnchor();       // comes loose when its anchor was dug out
};
