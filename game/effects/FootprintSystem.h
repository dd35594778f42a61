// Keeps the prints of soles: flat particles on anything that has a FootprintSurface.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Singleton.h"
#include "engine/physics/Physics.h"

class ParticleSystem;

class FootprintSystem : public Component, public Singleton<FootprintSystem> {
    COMPONENT(FootprintSystem, Component);

public:
    Ref<ParticleSystem> particles;
    float surfaceOffset = 0.01f;
    float maxCameraDistance = 30; // farther away, no prints are made

    void Stamp(const RaycastHit& ground, Vector3 facing);

protected:
    void Awake() override;
    void OnDestroy() override;
};

// Marks its collider's object as soft or dusty enough for footprints.
class FootprintSurface : public Component {
    COMPONENT(FootprintSurface, Component);
};
