// Waves of light around the egg while it is a magnet: they run inward, and burst outward when it lets go.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class EggMeshGenerator;
class Material;
class Mesh;
class MeshRenderer;

class MagneticFieldRipple : public Component {
    COMPONENT(MagneticFieldRipple, Component);

public:
    void Begin();
    void Release();
    void Stop(); // at once

protected:
    void Awake() override;
    void Start() override;
    void Update() override;

private:
    std::shared_ptr<Mesh> BuildEggHull() const;
    void SetIntensity(float intensity);

    // Set in the scene
    Ref<EggMeshGenerator> egg;
    std::shared_ptr<Material> rippleMaterial;
    float outerLevel = 3; // its size relative to the egg
    int resolution = 8;   // cells along an edge of each face of the cube that it is made from
    float pullSpeed = 1.2f, releaseSpeed = 5;
    float releaseRampSeconds = 0.12f, fadeInSeconds = 0.6f, fadeOutSeconds = 1.2f;

    Ref<MeshRenderer> _renderer;
    float _intensity = 0, _target = 0;
    float _speed = 0, _targetSpeed = 0;
    float _phase = 0;
};
