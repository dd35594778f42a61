// Digs with the right mouse button where the mouse points, or fills while the left Shift key is held. For developers.
#pragma once

#include "engine/objects/Component.h"

class Camera;
class EggTerrain;
class EggTerrainSync;

class EggTerrainHitTest : public Component {
    COMPONENT(EggTerrainHitTest, Component);

protected:
    void Awake() override;
    void Update() override;

private:
    Ref<Camera> _camera; // if null, the main one
    Ref<EggTerrain> _eggTerrain;
    Ref<EggTerrainSync> _sync;
    float _digRadius = 1.5f, _digSpeed = 1;
};
