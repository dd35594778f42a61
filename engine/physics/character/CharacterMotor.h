// Moves a character, an upright capsule, through the world: over steps and slopes, along walls, on movers.
// Its controller decides where it wants to go, see MotorController.
//
// The motor owns the pose: the transform shows it during physics steps, and is on its way there in between.
// While the motor is disabled, the capsule follows the transform.
#pragma once

#include "engine/objects/Component.h"
#include "engine/physics/Physics.h"
#include "engine/physics/character/MotorController.h"
#include "engine/physics/character/Surroundings.h"

#include <span>

class CapsuleCollider;
class Mover;

// What the character is standing on or touching below it.
struct Grounding {
    bool isStable = false; // it is standing
    bool foundAny = false; // it is standing, or touching a slope too steep to stand on
    Vector3 normal{0, 1, 0}, point;
    Ref<Collider> collider;
};

class CharacterMotor : public Component {
    COMPONENT(CharacterMotor, Component);

public:
    Ref<MotorController> controller;

    float maxSlope = 60;     // the steepest slope that it can stand on, in degrees
    float stepHeight = 0.4f; // up or down without a jump
    float mass = 80;         // for pushing bodies that are in the way

    bool solvesMovement = true;         // off: it passes through everything
    bool solvesGround = true;           // off: it never stands
    void SetCapsuleCollisions(bool on); // off: others pass through the capsule
    uint32_t collidableLayers = 0;      // initially those that can touch the object's layer

    // The pose in the current step, or after the last one.
    Vector3 Position() const { return _position; }
    Quaternion Rotation() const { return _rotation; }
    Vector3 Up() const { return _rotation.Up(); }
    void Place(Vector3 position) { Place(position, _rotation); }
    void Place(Vector3 position, Quaternion rotation); // at once, without a transition

    Vector3 baseVelocity;                                                // its own
    Vector3 Velocity() const { return baseVelocity + _carriedVelocity; } // with that of what it is riding
    const Grounding& Ground() const { return _ground; }
    void ForceUnground(float seconds = 0.1f);

    // The unit vector along a surface that leads in the same direction when seen from above; zero if there is
    // none.
    Vector3 DirectionTangentToSurface(Vector3 direction, Vector3 normal) const;

    CapsuleCollider& Capsule() const { return *_capsule; }
    void SetCapsule(float radius, float height, float offset); // `offset`: of its middle above the position
    // What the capsule would touch in a pose, apart from itself; a negative inflation shrinks it.
    size_t CharacterOverlap(Vector3 position, Quaternion rotation, std::span<Collider*> found,
                            uint32_t layers, Physics::Triggers triggers, float inflation = 0) const;

    bool Minds(Collider& collider) const; // whether the collider is in its way

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    friend class Characters;

    template <class Call>
    void Ask(const char* what, Call&& call) const;
    void Step(float deltaTime);
    void Draw(float way);
    Convex CapsuleAt(Vector3 position) const;

    void LookAround(Vector3 way);
    void Ride(float deltaTime);
    void LeaveOverlaps();
    void ProbeGround();
    bool FindSurface(const Surroundings::Hit& contact, float offset, float depth, Vector3& normal) const;
    bool StandsOn(Surroundings::Hit& hit, Vector3 position);
    void Move(Vector3 way);
    void AddTouchedWalls(Vector3& way, Vector3 wish, std::span<Vector3> walls, size_t& count) const;
    bool ClimbStep(Vector3& way, Vector3 wall);
    bool CanPush(const Collider& thing) const;
    float HeightOf(const Collider& thing) const;
    float PushBody(const Surroundings::Hit& hit);
    CharacterHit Report(const Surroundings::Hit& hit);
    bool IsWalkable(Vector3 normal) const;
    void ShowPose(Vector3 position, Quaternion rotation);

    CapsuleCollider* _capsule = nullptr;
    Surroundings _around;
    Vector3 _position, _lastPosition;
    Quaternion _rotation, _lastRotation;
    Grounding _ground;
    float _ungrounded = 0; // seconds for which it can't stand
    Ref<Mover> _ride;
    Vector3 _carriedVelocity;
};
