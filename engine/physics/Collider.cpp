/*
 * Ties a collider to the simulation: enabling adds it, disabling or destroying removes it, and a
 * changed shape is passed on only while it has a leaf there. With a leaf, questions about its body
 * or shape sync the simulation first and read the stored data; without one, they are answered from
 * the transform and the objects around it.
 */
#include "engine/physics/Collider.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Simulation.h"

DESCRIBE_ENUM(Collider::Combine, Average, Minimum, Multiply, Maximum)

COMPONENT_CLASS(Collider) {
    FIELDS(friction, bounciness, frictionCombine, bounceCombine);
    PRIVATE_FIELDS(isTrigger);
}

Collider::~Collider() {
    // Ignored pairs are listed on both sides, so each partner has to drop its pointer before this
    // one dies.
    for (Collider* other : _ignored) std::erase(other->_ignored, this);
}

void Collider::SetTrigger(bool trigger) {
    if (trigger == _isTrigger) return;
    _isTrigger = trigger;
    ShapeChanged();
}

Rigidbody* Collider::Body() const {
    if (_leaf) Simulation::Current().Sync();
    return _leaf ? _body : Simulation::FindBody(*this);
}

Shape Collider::CurrentShape() const {
    if (!_leaf) return ShapeAt(transform.Position(), transform.Rotation(), transform.WorldScale());
    Simulation::Current().Sync();
    return _shape;
}

Bounds Collider::GetBounds() const { return CurrentShape().bounds; }

Vector3 Collider::ClosestPoint(Vector3 point) const { return ::ClosestPoint(CurrentShape(), point); }

void Collider::SetLayers(GameObject& object, int layer) {
    for (Collider* collider : object.GetAllInChildren<Collider>(true)) collider->gameObject.SetLayer(layer);
}

void Collider::OnEnable() { Simulation::Current().Add(*this); }

void Collider::OnDisable() { Simulation::Current().Remove(*this); }

void Collider::OnDestroying() { Simulation::Current().Remove(*this); }

void Collider::ShapeChanged() {
    if (_leaf) Simulation::Current().Reshape(*this);
}
