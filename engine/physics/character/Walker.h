// A simple walker for the motor's tests and benchmarks: goes in a given direction, falls, and jumps when
// told.
#pragma once

#include "engine/physics/Testing.h"
#include "engine/physics/character/CharacterMotor.h"
#include "engine/physics/character/Mover.h"

class Walker : public Component, public MotorController {
    COMPONENT(Walker, Component);

public:
    CharacterMotor& motor = *gameObject.Get<CharacterMotor>();
    Vector3 wanted; // speed
    float jump = 0;
    Collider* passes = nullptr;
    std::vector<std::string> calls;
    int airborne = 0; // steps without ground

    static Walker& Create(Vector3 feet) {
        GameObject& object = GameObject::Create("Walker");
        object.transform.SetPosition(feet);
        object.SetLayer(7);
        object.Add<CharacterMotor>().SetCapsule(0.3f, 1.8f, 0.9f);
        return object.Add<Walker>();
    }

    void BeforeCharacterUpdate(float) override { calls = {"before"}; }
    void PostGroundingUpdate(float) override { calls.push_back("grounding"); }
    void UpdateRotation(Quaternion&, float) override { calls.push_back("rotation"); }
    void UpdateVelocity(Vector3& velocity, float deltaTime) override {
        calls.push_back("velocity");
        const Grounding& ground = motor.Ground();
        if (ground.isStable)
            velocity = motor.DirectionTangentToSurface(wanted, ground.normal) * wanted.Length();
        else
            velocity.y -= 9.81f * deltaTime, ++airborne;
        if (jump > 0) {
            motor.ForceUnground();
            velocity.y = jump;
            jump = 0;
        }
    }
    void AfterCharacterUpdate(float) override { calls.push_back("after"); }
    void OnMovementHit(const CharacterHit&) override { calls.push_back("hit"); }
    bool IsColliderValidForCollisions(Collider& collider) override { return &collider != passes; }

protected:
    void Awake() override { motor.controller = this; }
};
