// Soft spots of light where deposits are, brighter for richer ones. Belongs in the local space of the egg, or of a
// model of it.
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Component.h"

class ParticleSystem;
class TerrainDepositManager;

class DepositHeatmap : public Component {
    COMPONENT(DepositHeatmap, Component);

public:
    bool fogOfWar = true;    // only shows what scans have revealed
    float valueForFull = 25; // units for full strength
    Curve alphaByValue = Curve::Linear({0, 0.35f}, {1, 1});
    float maxAlpha = 0.85f;
    float minSize = 0.4f, maxSize = 0.9f;

protected:
    void Awake() override;
    void Update() override;

private:
    Ref<ParticleSystem> _spots;
    Ref<TerrainDepositManager> _deposits;
};
