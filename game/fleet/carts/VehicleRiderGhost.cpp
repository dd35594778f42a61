#include "game/fleet/carts/VehicleRiderGhost.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/character/Mover.h"

#include <algorithm>

COMPONENT_CLASS(VehicleRiderGhost) {
    FIELDS(vehicle);
    type.Requires<Mover>();
}

void VehicleRiderGhost::Awake() {
    _mover = gameObject.Get<Mover>();
    _mover->controller = this;
    _vehicleBody = vehicle ? vehicle->GetInParents<Rigidbody>(true) : nullptr;
}

void VehicleRiderGhost::Start() {
    if (vehicle) TakeShape();
    transform.SetParent(nullptr);
}

void VehicleRiderGhost::TakeShape() {
    int solid = Layers::Number("Vehicle"), ghost = Layers::Number("VehicleGhost");
    for (const BoxCollider* box : vehicle->GetAllInChildren<BoxCollider>(true)) {
        if (box->IsTrigger() || box->gameObject.Layer() != solid) continue;
        GameObject& part = GameObject::Create("Solid", &transform);
        part.SetLayer(ghost);
        part.transform.SetPose(box->transform.Position(), box->transform.Rotation());
        part.Add<BoxCollider>().SetBox(box->Center(), box->Size());
    }
}

void VehicleRiderGhost::LateUpdate() {
    if (!vehicle || !vehicle->IsActive()) return Destroy(gameObject);
    Sample now{vehicle->transform.Position(), vehicle->transform.Rotation(), Time::Now()};
    _samples[0] = _sampleCount == 0 ? now : _samples[1];
    _samples[1] = now;
    _sampleCount = _sampleCount == 0 ? 1 : 2;
}

// Movers go first in a physics step, and are drawn part of the way through it. So the ghost moves to where the vehicle
// will be at the end of the step; otherwise riders would trail behind.

VehicleRiderGhost::Sample VehicleRiderGhost::Simulated() const {
    const Transform& place = vehicle->transform;
    Vector3 turn = _vehicleBody->AngularVelocity() * Time::FixedDelta; // radians
    return {place.Position() + _vehicleBody->VelocityAt(place.Position()) * Time::FixedDelta,
            Quaternion::AngleAxis(turn.Length() * RadToDeg, turn.Normalized()) * place.Rotation()};
}

// Where the network moves the vehicle, the last two frames show how it will continue.
VehicleRiderGhost::Sample VehicleRiderGhost::Followed() const {
    constexpr double MaxExtrapolation = 0.1;
    const auto& [before, last] = _samples;
    double span = last.time - before.time;
    if (span <= 0) return last;
    double now = Time::Fixed() + double(Time::FixedDelta);
    float ahead = float(std::clamp(now - last.time, -MaxExtrapolation, MaxExtrapolation) / span);
    return {last.position + (last.position - before.position) * ahead,
            SlerpUnclamped(before.rotation, last.rotation, 1 + ahead)};
}

void VehicleRiderGhost::UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float) {
    if (!vehicle || !vehicle->IsActive()) return;
    bool isSimulated = _vehicleBody && !_vehicleBody->IsKinematic();
    Sample goal = isSimulated         ? Simulated()
                  : _sampleCount == 2 ? Followed()
                                      : Sample{vehicle->transform.Position(), vehicle->transform.Rotation()};
    goalPosition = goal.position;
    goalRotation = goal.rotation;

    constexpr float FarthestRide = 2; // metres in one step: a vehicle that jumps farther takes nobody along
    if (Distance(_mover->Position(), goalPosition) > FarthestRide) _mover->Place(goalPosition, goalRotation);
}
