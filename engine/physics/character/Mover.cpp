#include "engine/physics/character/Mover.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/character/Characters.h"

COMPONENT_CLASS(Mover) { type.Requires<Rigidbody>(); }

void Mover::Awake() {
    _body = gameObject.Get<Rigidbody>();
    _body->SetKinematic(true);
    _body->interpolate = true;
    _startPosition = transform.Position();
    _startRotation = transform.Rotation();
}

void Mover::OnEnable() { Characters::Current().movers.push_back(this); }

void Mover::OnDisable() {
    std::erase(Characters::Current().movers, this);
    _body->SetDriven(false);
}

Vector3 Mover::Position() const { return _body->Position(); }

Quaternion Mover::Rotation() const { return _body->Rotation(); }

void Mover::Place(Vector3 position, Quaternion rotation) {
    _body->Teleport(position, rotation);
    _startPosition = position;
    _startRotation = rotation;
}

Vector3 Mover::Carry(Vector3 point) const {
    return Position() + Rotation() * (_startRotation.Inverse() * (point - _startPosition));
}

void Mover::Step(float deltaTime) {
    _startPosition = Position();
    _startRotation = Rotation();
    _body->SetDriven(true);
    Vector3 position = _startPosition;
    Quaternion rotation = _startRotation;
    bool knows = controller && Peer::Current().Run("UpdateMovement", this, [&] {
        controller->UpdateMovement(position, rotation, deltaTime);
    });
    if (knows && IsFinite(position) && IsFinite(rotation)) _body->MoveNow(position, rotation);
}
