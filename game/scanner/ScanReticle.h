// What a scan would cover, drawn on a model of the egg: a ring on the surface, and one at the depth that it reaches.
#pragma once

#include "engine/objects/Component.h"
#include "engine/render/Material.h"

class EggMeshGenerator;
class Mesh;

class ScanReticle : public Component {
    COMPONENT(ScanReticle, Component);

public:
    void Show(Vector3 direction, float radiusDegrees, float depthShare, Color color);

protected:
    void Awake() override;

private:
    int segments = 28, coneSpokes = 8;

    Ref<EggMeshGenerator> _egg;
    std::shared_ptr<Mesh> _mesh;
};
