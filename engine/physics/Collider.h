// The base of all colliders. A collider on an object with a Rigidbody, or on one of its children, is part of
// that body's shape; elsewhere it doesn't move. The scale of all parents applies.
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

    // The surface, which the next contact uses. Of two surfaces' `combine` rules, the higher one applies.
    enum class Combine : int32_t { Average, Minimum, Multiply, Maximum };
    float friction = 0.6f, bounciness = 0;
    Combine frictionCombine = Combine::Average, bounceCombine = Combine::Average;

    bool IsTrigger() const { return _isTrigger; }
    void SetTrigger(bool trigger); // a trigger stops nothing, but reports what is in it: see TriggerListener

    Rigidbody* Body() const;                   // null if it doesn't move
    Bounds GetBounds() const;                  // in world space, even if it is disabled
    Vector3 ClosestPoint(Vector3 point) const; // for a point inside, the point itself

    // Puts every object from here down that has a collider into the layer.
    static void SetLayers(GameObject& object, int layer);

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
    bool Moves() const { return _body || _character; }

    bool _isTrigger = false;
    bool _character = false; // bodies feel its movement, and triggers notice it
    bool _driven = false;    // by a character motor, not by its transform

    // The simulation's own data while the collider is active.
    Shape _shape;
    btDbvtNode* _leaf = nullptr;
    Rigidbody* _body = nullptr;
    btCollisionObject* _standing = nullptr; // if it has no body
    Vector3 _localPosition;                 // relative to the body
    Quaternion _localRotation;
    Vector3 _scale;
    int _layer = 0;
    std::vector<Collider*> _ignored;

    // And data for its notices: where it was after the last step, and whether anyone hears of its contacts.
    Vector3 _seenAt;
    bool _seen = false, _hearsContacts = false;
};
ENUM(Collider::Combine);
