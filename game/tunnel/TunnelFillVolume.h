// A box of earth in the tunnels, around its object and rotated with it
#pragma once

#include "engine/math/Matrix.h"
#include "engine/objects/Component.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/terrain/TerrainType.h"

class TunnelFillVolume : public Component {
    COMPONENT(TunnelFillVolume, Component);

public:
    Vector3 size{3, 3, 3};
    std::shared_ptr<TerrainType> type;
    std::vector<std::shared_ptr<TerrainDepositType>> deposits; // the ones that can be buried in it

    static float SignedDistance(Vector3 local, Vector3 size); // negative inside
};
