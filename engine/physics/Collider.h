// The base of all colliders. A collider on or below an object with a Rigidbody is part of that body's shape;
// elsewhere it stands still. The scale of all parents counts.
#pragma once

#include "engine/objects/Component.h"
#include "engine/physics/shapes/Shape.h"

class Rigidbody;
class btCollisionObject;
class btCollisionShape;
struct btDbvtNode;

class Collider : public Component {
    COMPONENT(Collider, Component);

public:
    ~Collider() override;

    // The surface, as the next contact finds it. Of two surfaces, the higher of their `combine` rules counts.
    enum class Combine : int32_t { Average, Minimum, Multiply, Maximum };
    float friction = 0.6f, bounciness = 0;
    Combine frictionCombine = Combine::Average, bounceCombine = Combine::Average;

    bool IsTrigger() const { return _isTrigger; }
    void SetTrigger(bool trigger); // a trigger stops nothing, but tells what is in it: see TriggerListener

    Rigidbody* Body() const;                   // none for one that stands still
    Bounds GetBounds() const;                  // in the world, also of one that is switched off
    Vector3 ClosestPoint(Vector3 point) const; // a point inside is its own

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroying() override;

    virtual Shape ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const = 0;
    void ShapeChanged();

private:
    friend class Bodies;
    friend class Simulation;
    friend class Rigidbody;
    friend class CharacterMotor;
    friend class Notices;

    Shape CurrentShape() const;

    bool _isTrigger = false;
    bool _character = false; // bodies feel it move, and triggers notice it
    bool _driven = false;    // by a character motor, not by its transform

    // What the simulation keeps here while the collider is active.
    Shape _shape;
    btDbvtNode* _leaf = nullptr;
    Rigidbody* _body = nullptr;
    btCollisionObject* _standing = nullptr; // of one without a body
    Vector3 _localPosition;                 // under the body
    Quaternion _localRotation;
    Vector3 _scale;
    std::vector<Collider*> _ignored;

    // And what its notices need: where it was after the last step, and whether someone listens to this
    // trigger.
    Vector3 _seenAt;
    bool _seen = false, _listens = false, _hearsContacts = false;
};
ENUM(Collider::Combine);
