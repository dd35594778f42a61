// Soft spots of light where the egg has been agitated, brighter for more. Belongs in the local space of the egg, or of
// a model of it.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Gradient.h"
#include "engine/objects/Component.h"

class EggMeshGenerator;
class ParticleSystem;

class DangerHeatmap : public Component {
    COMPONENT(DangerHeatmap, Component);

public:
    float minDanger = 0.03f; // below this, nothing is shown
    int maxParticles = 8000;
    Curve alphaByDanger = Curve::Linear({0, 0}, {1, 1});
    float maxAlpha = 0.6f;
    Gradient dangerColor{{{0, {1, 0.15f, 0.1f}}}, {}};
    float maxSize = 0.9f, minSizeFraction = 0.8f;

protected:
    void Awake() override;
    void Update() override;

private:
    void Redraw();

    Ref<EggMeshGenerator> eggMesh; // by default the scene's
    Ref<ParticleSystem> _spots;
    Ref<class AgitationManager> _egg;
};
