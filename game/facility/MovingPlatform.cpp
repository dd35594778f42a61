#include "game/facility/MovingPlatform.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/character/Mover.h"

DESCRIBE_ENUM(PlatformMovementType, Oscillate, Waypoints, Rotate)

COMPONENT_CLASS(MovingPlatform) {
    FIELDS(movementType, oscillateDirection, oscillateDistance, oscillateSpeed, oscillateCurve, waypoints,
           waypointSpeed, waypointPauseTime, loopWaypoints, rotateAxis, rotateSpeed);
    type.Requires<Mover>();
}

void MovingPlatform::Awake() {
    gameObject.Get<Mover>()->controller = this;
    startPosition = transform.Position();
    startRotation = transform.Rotation();
}

void MovingPlatform::UpdateMovement(Vector3& goalPosition, Quaternion& goalRotation, float deltaTime) {
    const Mover& mover = *gameObject.Get<Mover>();
    time += deltaTime;
    goalPosition = startPosition;
    goalRotation = startRotation;
    if (movementType == PlatformMovementType::Oscillate)
        goalPosition = OscillatingPosition();
    else if (movementType == PlatformMovementType::Waypoints)
        goalPosition = NextOnPath(mover.Position(), deltaTime);
    else
        goalRotation =
            mover.Rotation() * Quaternion::AngleAxis(rotateSpeed * deltaTime, rotateAxis.Normalized());
}

Vector3 MovingPlatform::OscillatingPosition() const {
    float way = oscillateCurve.Evaluate(PingPong(time * oscillateSpeed, 1));
    return startPosition + oscillateDirection.Normalized() * (oscillateDistance * (2 * way - 1));
}

Vector3 MovingPlatform::NextOnPath(Vector3 from, float deltaTime) {
    if (waypoints.empty()) return from;
    if (waypointPauseTimer > 0) {
        waypointPauseTimer -= deltaTime;
        return from;
    }
    const auto& waypoint = waypoints[size_t(currentWaypointIndex)];
    Vector3 target = waypoint ? waypoint->transform.Position() : from;
    if (Distance(from, target) >= 0.01f) return MoveTowards(from, target, waypointSpeed * deltaTime);
    waypointPauseTimer = waypointPauseTime;
    ChooseNextWaypoint();
    return from;
}

void MovingPlatform::ChooseNextWaypoint() {
    int count = int(waypoints.size());
    if (count < 2) return;
    int next = currentWaypointIndex + waypointDirection;
    if (loopWaypoints) {
        next = (currentWaypointIndex + 1) % count;
    } else if (next < 0 || next >= count) {
        waypointDirection = -waypointDirection;
        next = currentWaypointIndex + waypointDirection;
    }
    currentWaypointIndex = next;
}
