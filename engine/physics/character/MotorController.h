// What a CharacterMotor asks the component that decides where its character goes. In each physics step it
// calls, in this order: BeforeCharacterUpdate; PostGroundingUpdate, once it knows the ground; UpdateRotation;
// UpdateVelocity; then it moves, with the calls about colliders and hits; AfterCharacterUpdate.
#pragma once

#include "engine/math/Quaternion.h"

class Collider;

struct CharacterHit {
    Collider* collider = nullptr;
    Vector3 point, normal;
    bool isStable = false; // a character could stand there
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
    virtual void ProcessHitStabilityReport(CharacterHit&) {} // can change what is stable
    virtual void OnGroundHit(const CharacterHit&) {}
    virtual void OnMovementHit(const CharacterHit&) {}
    virtual void OnDiscreteCollisionDetected(Collider&) {
    } // it overlapped the character, which hadn't moved into it
};
