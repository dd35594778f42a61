// Says what an object is made of when it strikes or is struck. On a body it also reports its own contacts.
#pragma once

#include "engine/effects/ImpactMaterial.h"
#include "engine/objects/Component.h"
#include "engine/physics/Listeners.h"

class Collider;

class ImpactObject : public Component, public ContactListener {
    COMPONENT(ImpactObject, Component);

public:
    std::shared_ptr<ImpactMaterial> surface;
    float minSpeed = 0.7f;    // for a contact to be worth an effect
    float minInterval = 0.1f; // minimum seconds between them

    static ImpactObject* Of(const Collider* collider); // the nearest, on it or its parents; can be null

    void OnContactBegin(const Contact& contact) override;

private:
    double _lastTime = -1;
};
