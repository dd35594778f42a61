// What a CharacterMotor asks of the component that decides where its character goes. Each physics step it
// calls, in this order: BeforeCharacterUpdate; PostGroundingUpdate, when it knows the ground; UpdateRotation;
// UpdateVelocity; then it moves, with the calls about colliders and hits; AfterCharacterUpdate.
#pragma once

#include "engine/math/Quaternion.h"

class Collider;

struct CharacterHit {
    Collider* collider = nullptr;
    Vector3 point, normal;
    bool isStable = false; // one could stand there
};

class MotorController {
public:
    virtual ~MotorController() = default;
    virtual void BeforeCharacterUpdate(float /*deltaTime*/) {}
    virtual void PostGroundingUpdate(float /*deltaTime*/) {}
    virtual void UpdateRotation(Quaternion& /*currentRotation*/, float /*deltaTime*/) {}
    virtual void UpdateVelocity(Vector3& /*currentVelocity*/, float /*deltaTime*/) {}
    virtual void AfterCharacterUpdate(float /*deltaTime*/) {}

    virtual bool IsColliderValidForCollisions(Collider&) {
        return true;
    }                                                        // false: the character passes through
    virtual void ProcessHitStabilityReport(CharacterHit&) {} // may change what is stable
    virtual void OnGroundHit(const CharacterHit&) {}
    virtual void OnMovementHit(const CharacterHit&) {}
    virtual void OnDiscreteCollisionDetected(Collider&) {
    } // it stood in the character, without a move of its own
};
