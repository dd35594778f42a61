// What physics tells components that derive from one of these. Disabled components are told too.
#pragma once

#include "engine/math/Vector.h"

#include <span>

class Collider;

// For components on a trigger's object. Each collider inside counts separately: those of bodies, including
// sleeping and kinematic ones, and of characters; and all colliders if the trigger itself is part of a body.
class TriggerListener {
public:
    virtual ~TriggerListener() = default;
    virtual void OnTriggerEnter(Collider& /*other*/) {
    } // even if it was so fast that it passed through between two steps
    virtual void OnTriggerStay(Collider& /*other*/) {} // on every further step
    virtual void OnTriggerExit(Collider& /*other*/) {} // but not if it was destroyed inside
};

struct ContactPoint {
    Vector3 point;
    Vector3 normal; // towards the notified body
};

struct Contact {
    Collider& own;
    Collider& other;
    Vector3 relativeVelocity; // the other's, relative to the notified body, before they met
    std::span<const ContactPoint> points;
};

// For components on the object of a body, or of a collider that doesn't move.
class ContactListener {
public:
    virtual ~ContactListener() = default;
    virtual void OnContactBegin(const Contact&) {}
    virtual void OnContactStay(const Contact&) {} // on every further step while either of the two is awake
};
