// Carries whoever stands on a vehicle. Characters don't touch the vehicle itself, which the simulation or the
// network moves, but this image of it, which a Mover takes along with them.
//
// It comes with the vehicle as a child, takes over the shape of its boxes on the layer "Vehicle", and leaves it:
// from then on only its Mover moves it. It ends when the vehicle does.
#pragma once

#include "engine/objects/Component.h"
#include "engine/physics/character/MoverController.h"

class Mover;
class Rigidbody;

class VehicleRiderGhost : public Component, public MoverController {
    COMPONENT(VehicleRiderGhost, Component);

public:
    GameObject* Vehicle() const { return vehicle.Get(); }
    void UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float deltaTime) override;

protected:
    void Awake() override;
    void Start() override;
    void LateUpdate() override;

private:
    struct Sample {
        Vector3 position;
        Quaternion rotation;
        double time = 0;
    };
    void TakeShape();
    Sample Simulated() const;
    Sample Followed() const;

    Ref<GameObject> vehicle;
    Ref<Rigidbody> _vehicleBody;
    Ref<Mover> _mover;
    Sample _samples[2]; // where the vehicle was drawn last, and before
    int _sampleCount = 0;
};
