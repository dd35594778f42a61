// Pushes loose bodies inside its trigger until they are as fast as the belt.
#pragma once

#include "engine/objects/Component.h"
#include "engine/physics/Listeners.h"

class ConveyorBelt : public Component, public TriggerListener {
    COMPONENT(ConveyorBelt, Component);

public:
    float beltSpeed = 5, beltAcceleration = 10;
    Vector3 beltDirection{1, 0, 0}; // in its own space

    Vector3 GetBeltVelocity() const;

protected:
    void OnTriggerEnter(Collider& other) override { Push(other); }
    void OnTriggerStay(Collider& other) override { Push(other); }

private:
    void Push(Collider& other);
};
