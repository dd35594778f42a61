#include "engine/physics/joints/Joint.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/References.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/bullet/BulletWorld.h"

DESCRIBE_ENUM(JointMotion, Locked, Limited, Free)
DESCRIBE_RECORD(JointDrive, spring, damper, maxForce)

COMPONENT_CLASS(Joint) {
    FIELDS(connected, anchor, axis, secondaryAxis, collide, findsConnectedAnchor, connectedAnchor);
    PRIVATE_FIELDS(atRest, rest); // so that a copy of a bent arm can be stretched
    type.Requires<Rigidbody>();
}

Joint::Joint() = default;

Joint::~Joint() = default;

void Joint::OnEnable() { Simulation::Current().bodies.joints.push_back(this); }

void Joint::OnDisable() {
    Unlink();
    std::erase(Simulation::Current().bodies.joints, this);
}

void Joint::OnDestroying() { OnDisable(); }

Quaternion Joint::Turn() const {
    if (!_atRest) return {};
    Quaternion other = connected ? connected->Rotation() : Quaternion();
    return Turn(gameObject.Get<Rigidbody>()->Rotation(), other);
}

void Joint::TakeRest() {
    if (_atRest) return;
    const Transform* other = connected ? &connected->transform : nullptr;
    if (findsConnectedAnchor) {
        connectedAnchor = transform.ToWorldPoint(anchor);
        if (other) connectedAnchor = other->ToLocalPoint(connectedAnchor);
        findsConnectedAnchor = false;
    }
    _rest = (other ? other->Rotation().Inverse() : Quaternion()) * transform.Rotation();
    _atRest = true;
}

// Before each step: follows changes to the rules, and to the bodies that it joins.
void Joint::BeforeStep() {
    auto* own = gameObject.Get<Rigidbody>();
    Rigidbody* other = connected.Get();
    bool lost = _other && !other;
    bool possible = !lost && own && own->_active && (!other || (other->_active && other != own));
    if (_constraint && (!possible || other != _other)) Unlink();
    if (!possible) return;

    TakeRest();
    JointRules rules = Rules();
    if (!_constraint) {
        _other = other;
        Simulation& simulation = Simulation::Current();
        _constraint = std::make_unique<JointConstraint>(*this, *own, other, simulation.world->nowhere);
        simulation.world->addConstraint(_constraint.get(), !collide);
    } else if (rules == _constraint->rules) {
        return;
    }
    _constraint->rules = rules;
    own->WakeUp();
    if (other) other->WakeUp();
}

void Joint::Unlink() {
    if (!_constraint) return;
    Simulation::Current().world->removeConstraint(_constraint.get());
    _constraint.reset();
    if (auto* own = gameObject.Get<Rigidbody>()) own->WakeUp();
    if (_other && _other->IsAlive()) _other->WakeUp();
}
