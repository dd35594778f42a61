// What components can hear of physics, by also being one of these. A component that is switched off hears it
// too.
#pragma once

#include "engine/math/Vector.h"

#include <span>

class Collider;

// For components on the object of a trigger. Each collider inside counts by itself: those of bodies, sleeping
// and kinematic ones too, and of characters; and all of them if the trigger itself is part of a body.
class TriggerListener {
public:
    virtual ~TriggerListener() = default;
    virtual void OnTriggerEnter(Collider& /*other*/) {
    } // also of what was so fast that it passed in between two steps
    virtual void OnTriggerStay(Collider& /*other*/) {} // on every further step
    virtual void OnTriggerExit(Collider& /*other*/) {} // not of what was destroyed inside
};

struct ContactPoint {
    Vector3 point;
    Vector3 normal; // toward the notified body
};

struct Contact {
    Collider& own;
    Collider& other;
    Vector3 relativeVelocity; // of the other, seen from the notified body, before they met
    std::span<const ContactPoint> points;
};

// For components on the object of a body, or of a collider that stands still.
class ContactListener {
public:
    virtual ~ContactListener() = default;
    virtual void OnContactBegin(const Contact&) {}
    virtual void OnContactStay(const Contact&) {} // on every further step in which one of the two is awake
};
