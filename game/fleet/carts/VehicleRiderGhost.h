// Carries whoever is standing on a vehicle. Characters don't touch the vehicle itself, which the simulation or the
// network moves, but this copy of its shape, whose Mover takes them along.
//
// It comes as a child of the vehicle, copies the boxes on the vehicle's "Vehicle" layer, and detaches: from then on
// only its Mover moves it. It is destroyed with the vehicle.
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
    Sample _samples[2]; // where the vehicle was drawn last, and the time before
    int _sampleCount = 0;
};
