#include "game/facility/ConveyorBelt.h"

#include "engine/base/OrderedSet.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/motor/PlayerCharacter.h"

COMPONENT_CLASS(ConveyorBelt) { FIELDS(beltSpeed, beltAcceleration, beltDirection); }

namespace {
// Bodies that touch a belt twice, or two belts, are only pushed once per step.
struct PushedBodies {
    double step = -1;
    OrderedSet<int32_t> bodies;
};
PeerLocal<PushedBodies> s_pushed;
}

Vector3 ConveyorBelt::GetBeltVelocity() const {
    return transform.ToWorldDirection(beltDirection).Normalized() * beltSpeed;
}

void ConveyorBelt::Push(Collider& other) {
    Rigidbody* body = other.Body();
    if (!body || body->IsKinematic() || body->gameObject.Get<PlayerCharacter>()) return;
    if (std::exchange(s_pushed->step, Time::Fixed()) != Time::Fixed()) s_pushed->bodies.Clear();
    if (!s_pushed->bodies.Add(body->InstanceId())) return;
    Vector3 way = transform.ToWorldDirection(beltDirection).Normalized();
    if (Dot(body->Velocity(), way) < beltSpeed)
        body->AddForce(way * beltAcceleration, ForceMode::Acceleration);
}
