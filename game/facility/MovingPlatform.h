// Something that players ride: back and forth, from point to point, or turning in place. Each peer moves its
// own.
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Component.h"
#include "engine/physics/character/MoverController.h"

enum class PlatformMovementType : int32_t { Oscillate, Waypoints, Rotate };
ENUM(PlatformMovementType);

class MovingPlatform : public Component, public MoverController {
    COMPONENT(MovingPlatform, Component);

public:
    PlatformMovementType movementType = PlatformMovementType::Oscillate;

    Vector3 oscillateDirection{0, 1, 0}; // in the world
    float oscillateDistance = 2;         // to each side
    float oscillateSpeed = 1;            // ways a second
    Curve oscillateCurve = Curve::EaseInOut({0, 0}, {1, 1});

    std::vector<Ref<GameObject>> waypoints;
    float waypointSpeed = 2, waypointPauseTime = 0.5f;
    bool loopWaypoints = true; // else back the same way

    Vector3 rotateAxis{0, 1, 0}; // its own
    float rotateSpeed = 45;      // degrees a second

    void UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float deltaTime) override;

protected:
    void Awake() override;

private:
    Vector3 OscillatingPosition() const;
    Vector3 NextOnPath(Vector3 from, float deltaTime);
    void ChooseNextWaypoint();

    Vector3 startPosition;
    Quaternion startRotation;
    float time = 0; // of physics steps
    int currentWaypointIndex = 0, waypointDirection = 1;
    float waypointPauseTimer = 0;
};
