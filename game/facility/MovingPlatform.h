// Something that players can ride: it moves back and forth, from point to point, or turns in place. Each peer moves
// its own.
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

    Vector3 oscillateDirection{0, 1, 0}; // in world space
    float oscillateDistance = 2;         // to each side
    float oscillateSpeed = 1;            // trips per second
    Curve oscillateCurve = Curve::EaseInOut({0, 0}, {1, 1});

    std::vector<Ref<GameObject>> waypoints;
    float waypointSpeed = 2, waypointPauseTime = 0.5f;
    bool loopWaypoints = true; // otherwise it returns the same way

    Vector3 rotateAxis{0, 1, 0}; // in its own space
    float rotateSpeed = 45;      // degrees per second

    void UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float deltaTime) override;

protected:
    void Awake() override;

private:
    Vector3 OscillatingPosition() const;
    Vector3 NextOnPath(Vector3 from, float deltaTime);
    void ChooseNextWaypoint();

    Vector3 startPosition;
    Quaternion startRotation;
    float time = 0; // counted in physics steps
    int currentWaypointIndex = 0, waypointDirection = 1;
    float waypointPauseTimer = 0;
};
